#include "game/race/start.h"

#include "game/core/devices/rumble.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/core/settings.h"
#include "game/library/memory.h"
#include "game/race/cameras/fly_in.h"
#include "game/race/car_look/models.h"
#include "game/race/car_look/objects.h"
#include "game/race/course/fog.h"
#include "game/race/course/loading.h"
#include "game/race/course/textures.h"
#include "game/race/ending.h"
#include "game/race/entrants.h"
#include "game/race/rules.h"
#include "game/race/standings.h"
#include "game/race/tricks/detection.h"
#include "game/race/upwards.h"
#include "game/saves/records.h"
#include "game/scene/upwards.h"
#include "game/scene/viewports.h"
#include "game/scene/views.h"
#include "game/sound/commands.h"
#include "game/sound/effects.h"
#include "game/sound/listeners.h"
#include "game/vehicle/placement.h"
#include "game/vehicle/progress.h"
#include "game/vehicle/slots.h"
#include "game/vehicle/upwards.h"

#include <algorithm>

namespace game {

constexpr Global<s8> race_start_in_progress{0x801146F4};
constexpr Global<u8[most_cars]> car_is_shown{0x801439F8};
constexpr Global<f32[most_cars]> first_car_scales{0x80151510}, second_car_scales{0x801515D8};
constexpr Global<s16> mirrored_steering_option{0x801164AA};

constexpr Global<f32> start_fade_seconds{0x801247EC};
constexpr Global<f32> gravity_after_race{0x801247F0}, standard_gravity{0x801247F4};
constexpr Global<f32[]> gravity_factors{0x801202F8};  // by the drivers' level
constexpr Global<f32> no_lap_time{0x80124618};

constexpr f32 race_projection_angle = 90;

extern Routine<void(s32 enabled)> set_race_sound_mode;
extern Routine<void()> reset_lap_state, reset_car_scale_factors, reset_race_player_tables;

// A race that has sounds begins in silence.
GAME_ROUTINE(0x800FB234, void, set_race_sound_mode)(s32 enabled)
{
    race_sounds_enabled = enabled;
    sound_post_volume_fade(enabled ? 0 : f32(setting(Setting::EffectVolume)) / 10, start_fade_seconds, 0, 1);
}

GAME_ROUTINE(0x800FAF50, void, reset_lap_state)()
{
    laps_left = race_laps;
    all_cars_coast = 0;
}

GAME_ROUTINE(0x800FAEE4, void, reset_car_scale_factors)()
{
    std::ranges::fill(first_car_scales, 1.0f);
    std::ranges::fill(second_car_scales, 1.0f);
}

GAME_ROUTINE(0x800F7EB0, void, reset_race_player_tables)()
{
    for (s32 player = 0; player < player_count; ++player) {
        result_laps[player] = 0;
        best_lap_times[player] = no_lap_time;
    }
    for (auto& list : record_setters) std::ranges::fill(list, -1);
}

static void take_player_off(s32 index)
{
    CarRecord& car = cars[index];
    car_slots[index].control = Control::Computer;
    players[index].input = nullptr;
    car.driver = Driver::Computer;
    car.drone = car.automatic = 1;
    car.clutch_pedal = 0;  // a standing player's is down, and the computer never moves it
}

static void let_computer_drive_on(s32 number)
{
    const s32 index = number < player_count ? s32(player_inputs[number].car) : number;
    if (number < player_count) take_player_off(index);
    PlayerRecord& player = players[index];
    player.race_state = RaceState::Races;
    player.finished = 0;
    player.state = cars[index].state = 0;
    set_car_body_kind(number, cars[index].type, true);
    computer_car_list[number] = drone_list[number] = number;
    computer_car_count = drone_count = number + 1;
}

// The scene and the cars of the race that has ended stay.
static void start_again_without_players()
{
    drone_count = computer_car_count = player_car_count = 0;
    for (s32 i = 0; i < std::max<s32>(player_count, active_car_count); ++i) let_computer_drive_on(i);
    drone_row = next_drone_row = drone_count;
    drone_column = -1;
    next_drone = 0;

    assign_car_slots();
    reset_lap_state();
    reset_car_scale_factors();
    race_finished = race_end_request = 0;
    gravity = gravity_after_race;
    for (s32 i = 0; i < active_car_count; ++i) car_track_step(Placement::Start, cars[i].index);
    setup_race_hud();
}

static void clear_the_way()
{
    projection_angle = race_projection_angle;
    if (!is_demo_race()) sound_post_unload_group();
    if (race_restart_flag) {
        scene_reset();
        init_hud_element_pool();
    } else if (!is_demo_race()) {
        unload_scene();
    }
    build_car_lists();
    load_race_data();
    reset_race_player_tables();
}

static void lay_out_views()
{
    projection_angle = race_projection_angle;
    reset_projection();
    view_count = players_at_screen();
    setup_race_viewports(view_count);
    for (s32 view = 0; view < view_count; ++view) views[view].player = player_inputs[view].car;  // a ghost may have had it
}

static void colour_views()
{
    const auto& colour = backdrop_colours[backdrop_row];
    for (s32 view = 0; view < view_count; ++view) {
        set_viewport_params(1000, 999, colour[0], colour[1], colour[2], 255, view);
        update_view_ranges(view, views[view].camera.position);
    }
}

static void line_up_cars()
{
    reset_lap_state();
    init_car_records();
    std::ranges::fill(car_is_shown, 0);
    reset_car_scale_factors();
    race_finished = race_end_request = race_was_cut_short = 0;
    gravity = gravity_factors[driver_level] * standard_gravity;
    for (s32 i = 0; i < active_car_count; ++i)
        if (is_driven(cars[i].index)) car_track_step(Placement::Start, cars[i].index);
}

static void refresh_player(s32 number)
{
    PlayerRecord& player = players[number];
    player_inputs[number].resets = 0;
    player.health = full_health;
    player.score = 0;
    player.cooldown = 0;
    if (race_mode == RaceMode::Battle) battle::reset_player_mode_fields(number);
}

static void start_battle()
{
    for (auto& row : score_matrix) std::ranges::fill(row, 0);
    std::ranges::fill(team_scores, 0);
    battle::start_mode6_race();
}

static void complete_start(bool with_hud)
{
    resolve_track_texture_tables();
    race_restart_flag = 0;
    colour_views();
    if (!is_demo_race()) sound_post_stop_all();

    line_up_cars();
    install_race_callbacks();
    setup_view_cameras();
    if (with_hud) setup_race_hud();

    for (s32 player = 0; player < player_count; ++player) refresh_player(player);
    std::ranges::fill(last_point_announced, 0);
    if (!is_demo_race()) reset_player_inputs();
    restore_player_listeners();
    if (race_mode == RaceMode::Battle) start_battle();
    if (race_mode == RaceMode::Tricks) clear_player_race_states();
    if (!is_demo_race()) enable_rumble();
    steering_mirrored = mirrored_steering_option;
}

static bool go_on_starting(bool with_hud)
{
    if (!race_start_in_progress) {
        race_start_in_progress = 1;
        setup_players();
        set_race_sound_mode(!(state_flags & (state_demo_race | state_results)));
        if (state_flags & state_results) {
            start_again_without_players();
            return true;
        }
        clear_the_way();
    }
    if (backdrop_row < track_count) backdrop_row = selected_track;
    if (!is_demo_race()) lay_out_views();
    if (race_restart_flag) rebuild_race_scene();
    else if (!load_race_scene(selected_track, true, false)) return false;
    complete_start(with_hud);
    return true;
}

GAME_ROUTINE(0x800FB2C8, s32, start_race)(s32 with_hud, s32 cancel)
{
    const bool stands = !cancel && go_on_starting(with_hud);
    if (stands || cancel) race_start_in_progress = 0;
    return stands;
}

GAME_ROUTINE(0x800F8D9C, void, start_active_cars)()
{
    for (s32 i = 0; i < active_car_count; ++i) {
        const s32 index = cars[i].index;
        if (!cars[index].takes_part) continue;
        if (!car_is_shown[index]) set_car_body_kind(index, cars[index].type, true);
        car_is_shown[index] = 1;
        dispatch_car_updates(index);
    }
}

}
