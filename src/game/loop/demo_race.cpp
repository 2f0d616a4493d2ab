#include "game/loop/demo_race.h"

#include "game/core/clock.h"
#include "game/core/data/heap.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/hud/hints.h"
#include "game/hud/setup.h"
#include "game/race/cameras/choice.h"
#include "game/race/car_look/objects.h"
#include "game/race/course/loading.h"
#include "game/race/feedback.h"
#include "game/race/start.h"
#include "game/race/update.h"
#include "game/scene/game_objects.h"
#include "game/scene/views.h"
#include "game/sound/listeners.h"
#include "game/vehicle/car_sounds.h"
#include "game/vehicle/slots.h"
#include "game/vehicle/upwards.h"

namespace game {

constexpr Global<u8> demo_state_started{0x8011414C}, demo_setup_done{0x8011415C}, demo_race_ready{0x80114154};
constexpr Global<ElementGroup> demo_overlay_group{0x80114150};
constexpr Global<s16> demo_cycle_count{0x80114158};  // which is also its track
constexpr Global<s16> demo_car_counter{0x801163F4};  // the one that is watched

constexpr f32 demo_seconds = 30;
constexpr s32 last_demo_track = 5;
constexpr s32 demo_damage_level = 2;

extern Routine<void(u8 track)> setup_demo_race_cars;
extern Routine<void(s32 runs)> demo_race_start_stop;

GAME_ROUTINE(0x800EC190, void, setup_demo_race_cars)(u8 track)
{
    selected_track = track;
    car_count = most_cars;
    for (s32 i = 0; i < most_cars; ++i) {
        CarSlot& slot = car_slots[i];
        slot.track = track;
        slot.grid_place = i;
        slot.flags = slot_taken;
        slot.control = Control::Computer;
    }
    demo_car_counter = demo_car_counter + 1 < most_cars ? demo_car_counter + 1 : 0;
    player_inputs[0].car = views[0].player = demo_car_counter;
    race_damage_level = demo_damage_level;
}

static void run_race()
{
    if (!demo_setup_done) {
        demo_setup_done = 1;
        view_count = 1;
        if (!(state_flags & state_results)) {
            race_mode = RaceMode::Single;
            setup_demo_race_cars(demo_cycle_count);
        }
    }
    if (demo_race_ready) return race_mode_update();
    if (!start_race(is_demo_race(), false)) return;
    start_active_cars();
    update_cars_and_views();
    record_start_positions();
    demo_race_ready = 1;
}

static void clear_away_cars()
{
    for (s32 i = 0; i < active_car_count; ++i) reset_car_feedback_state(cars[i].index);
    pause_race_feedback();
    free_player_sound_slots();
    close_race_panels();
    game_objects_clear();
    for (s32 i = 0; i < active_car_count; ++i) retire_car_objects(i);
}

// While the race still loads, the cars' records are those of an earlier one.
static void close_race()
{
    if (demo_race_ready) clear_away_cars();
    else start_race(false, true);
    demo_setup_done = demo_race_ready = 0;
    for (u32 i = 0; i < player_inputs.size(); ++i) player_inputs[i].car = i;
    if (!(state_flags & state_results)) release_race_resources();
}

GAME_ROUTINE(0x800FCDF8, void, demo_race_start_stop)(s32 runs) { runs ? run_race() : close_race(); }

static void begin()
{
    open_group(demo_overlay_group, demo_overlay);
    game_clock_start_timer(demo_seconds);
    demo_cycle_count += 1;
    demo_hints_enabled = demo_cycle_count > last_demo_track - !expansion_memory_flag;
    if (demo_hints_enabled) demo_cycle_count = 0;
    demo_state_started = 1;
    reset_player_inputs();
}

void end_demo_race()
{
    if (!demo_state_started) return;
    close_group(demo_overlay_group);
    demo_race_start_stop(false);
    demo_state_started = 0;
}

static void leave(u32 next_state)
{
    end_demo_race();
    requested_state_flags = next_state;
}

GAME_ROUTINE(0x800FD024, void, run_demo_race_state)()
{
    if (!demo_state_started) begin();
    demo_race_start_stop(true);
    if (front_end_aborted && demo_race_ready) return leave(state_start_screen);

    const u32 pressed = menu_input_pressed;
    const bool is_over = game_clock_timer_expired();
    if (is_over && demo_cycle_count == last_demo_track) return leave(state_boot_screen);
    if (!is_over && !(demo_race_ready && pressed & (button_a | button_start | button_b))) return;
    leave(state_start_screen);
    if (pressed & button_start) target_screen_flags = state_main_menu;
}

}
