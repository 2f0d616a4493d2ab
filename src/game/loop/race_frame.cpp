#include "game/loop/race_frame.h"

#include "game/core/clock.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/hud/setup.h"
#include "game/race/cameras/choice.h"
#include "game/race/car_look/objects.h"
#include "game/race/car_look/wings.h"
#include "game/race/course/fog.h"
#include "game/race/course/triggers.h"
#include "game/race/ending.h"
#include "game/race/feedback.h"
#include "game/race/recordings.h"
#include "game/race/rules.h"
#include "game/race/start.h"
#include "game/race/update.h"
#include "game/results/race_menu.h"
#include "game/results/results.h"
#include "game/saves/paks/pak_scan.h"
#include "game/saves/paks/paks.h"
#include "game/scene/views.h"
#include "game/sound/effects.h"
#include "game/sound/listeners.h"
#include "game/vehicle/car_sounds.h"
#include "game/vehicle/simulation.h"
#include "game/vehicle/slots.h"
#include "game/vehicle/upwards.h"

#include <algorithm>

namespace game {

constexpr Global<u8> countdown_pending{0x801146F0};
constexpr Global<f32> countdown_rounding{0x801247F8};
constexpr f32 countdown_seconds = 3.5f;

constexpr Global<f32> last_pak_scan_time{0x8014401C};
constexpr f32 pak_scan_seconds = 3;
constexpr f32 results_seconds = 4;

extern Routine<void()> update_start_countdown;
extern Routine<s32()> player_count_at_least_one;  // nobody needs its result

GAME_ROUTINE(0x800FBE30, s32, player_count_at_least_one)() { return std::max<s32>(player_count, 1); }

GAME_ROUTINE(0x800FBF2C, void, update_start_countdown)()
{
    start_countdown_value = truncate(countdown_rounding + game_clock_remaining());
    if (start_countdown_value <= 0) requested_state_flags = state_green_light;
}

static void count_down()
{
    if (race_restart_flag) return;
    start_active_cars();
    update_cars_and_views();
    update_course();
    dispatch_object_updates(cars[0].index);
    if (countdown_pending) {
        game_clock_start_timer(countdown_seconds);
        reset_race_clock(truncate(ticks_per_second * countdown_seconds));
        countdown_pending = 0;
    }
    update_start_countdown();
    pak_scan_game_notes(0, true);
}

static void start()
{
    if (!start_race(true, false)) return pak_scan_game_notes(0, true);
    countdown_pending = 1;
    requested_state_flags = state_countdown;
    reset_player_inputs();
    count_down();
}

static void load()
{
    target_screen_flags = state_start;
    setup_players();
    assign_car_slots();
    race_damage_level = damage_level;
    requested_state_flags = state_race_start;
    start();
}

static void give_green_light()
{
    game_clock_start_timer(seconds_for_race());
    start_sound_if_enabled(green_light_sound, 0, 1, 0);
    start_race_music(false);
    record_start_positions();
    requested_state_flags = state_race_runs;
    last_pak_scan_time = race_clock;
}

static void race()
{
    if (race_restart_flag) return;
    if (race_clock > last_pak_scan_time + pak_scan_seconds) {
        pak_scan_game_notes(0, true);
        last_pak_scan_time = race_clock;
    }
    race_mode_update();
    if (!watch_for_end()) return;
    requested_state_flags = state_race_end;
    finish_mode2_recordings();
    close_race_panels();
}

static void end()
{
    for (s32 i = 0; i < active_car_count; ++i) {
        reset_car_feedback_state(cars[i].index);
        players[i].state &= ~car_blinks;
        dispatch_car_updates(players[i].car);
        stop_wing_motor(cars[i]);  // nobody moves the wings any more
    }
    pause_race_feedback();
    free_player_sound_slots();
    game_clock_start_timer(results_seconds);
    requested_state_flags = state_results;
}

// The first one whose bit is set runs.
constexpr std::pair<u32, void (*)()> stages[] = {
    {state_race_load, load},
    {state_race_start, start},
    {state_countdown, count_down},
    {state_green_light, give_green_light},
    {state_race_runs, race},
    {state_race_end, end},
    {state_results, [] { update_results(); }},
    {state_race_menu, [] { run_race_menu_state(); }},
};

GAME_ROUTINE(0x800FBF88, void, race_frame)()
{
    const auto stage = std::ranges::find_if(stages, [](const auto& stage) { return state_flags & stage.first; });
    if (stage != std::end(stages)) stage->second();
    if (!(state_flags & (state_countdown | state_race_runs))) return;
    for (s32 view = 0; view < view_count; ++view) update_view_ranges(view, views[view].camera.position);
}

}
