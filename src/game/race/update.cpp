#include "game/race/update.h"

#include "game/core/clock.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/race/cameras/choice.h"
#include "game/race/cameras/on_board.h"
#include "game/race/car_look/bursts.h"
#include "game/race/car_look/objects.h"
#include "game/race/car_look/stand_in/trails.h"
#include "game/race/course/sight_lines.h"
#include "game/race/course/triggers.h"
#include "game/race/route_tracking.h"
#include "game/race/tricks/detection.h"
#include "game/race/upwards.h"
#include "game/scene/views.h"
#include "game/sound/positions.h"
#include "game/track/sections.h"
#include "game/vehicle/car_sounds.h"
#include "game/vehicle/car_update.h"
#include "game/vehicle/drivers/pace.h"
#include "game/vehicle/progress.h"
#include "game/vehicle/slots.h"
#include "game/vehicle/upwards.h"

namespace game {

// Of the last frame, by car.
constexpr Global<Vec3[most_cars]> last_positions{0x80152218};
constexpr Global<f32[most_cars]> last_gate_distances{0x801527E8};

constexpr Global<f32> lead_announced_at{0x80152018};  // 0 when that is long ago
constexpr Global<s8> player_leads{0x80152031};
constexpr f32 lead_pause_seconds = 3;

extern Routine<void()> default_race_update;

GAME_ROUTINE(0x800FBE60, void, record_start_positions)()
{
    lead_announced_at = 0;
    player_leads = 0;
    for (s32 i = 0; i < active_car_count; ++i) {
        last_positions[i] = players[i].position;
        players[i].trip_distance = 0;
    }
}

static bool lies_in(const TrackSection& gate, const Vec3& offset)
{
    return offset.x * offset.x + offset.z * offset.z < f32(gate.capture_radius_sq);
}

// The moment of passing lies between this frame and the last, so that times don't depend on the frame rate.
static void watch_gate(CarRecord& car, const PlayerRecord& player, const Vec3& step, f32& last_distance)
{
    const TrackSection& gate = track_sections->sections[car.next_section];
    const Vec3 offset = player.position - gate.position;
    const f32 distance = dot(offset, gate.direction);
    const s32 side = distance >= 0 ? 1 : -1;
    if (side != car.gate_side) {
        car.gate_side = side;
        const f32 share = distance / (distance - last_distance);  // of the step, behind the gate
        // After a long frame the car is far behind the gate by now. One that was put back on the road hasn't driven this step.
        const bool has_driven_through = side > 0 && lies_in(gate, offset - step * share);
        if (has_driven_through || lies_in(gate, offset))
            car_pass_section_gate(car, pacing->race_time - scheduler->race_step * share);
    }
    last_distance = distance;
}

static void announce_lead()
{
    if (lead_announced_at != 0 && clock_timer_seconds - lead_announced_at > lead_pause_seconds) lead_announced_at = 0;
    const s32 car = player_inputs[0].car;
    const bool leads = player_car_count == 1 && players[car].race_position == 0 && !is_demo_race();
    if (leads && !player_leads && lead_announced_at == 0) {
        lead_announced_at = clock_timer_seconds;
        if (race_sounds_enabled) start_sound(lead_sound, car, 1, 1);
    }
    player_leads = leads;
}

GAME_ROUTINE(0x800F8EC8, void, default_race_update)()
{
    for (s32 i = 0; i < car_count; ++i) {
        PlayerRecord& player = players[i];
        const Vec3 step = player.position - last_positions[i];
        player.trip_distance += vec3_length(step);
        last_positions[i] = player.position;
        if (is_driven(i) && player.wreck_state == WreckState::None && cars[i].scripted_step == -1)
            watch_gate(cars[i], player, step, last_gate_distances[i]);
    }
    if (race_mode == RaceMode::Practice) return;
    update_car_route_tracking();
    compute_race_positions();
    announce_lead();
}

static void update_by_mode()
{
    if (race_mode == RaceMode::Battle) {
        battle::update_mode6_race();
        battle::update_mode6_pickups();
    } else if (race_mode == RaceMode::Tricks) {
        update_trick_detection();
    } else {
        if (race_mode == RaceMode::Obstacles) setup_race_mode5();
        else update_computer_car_pace();
        default_race_update();
    }
}

static void sound_wreck(const CarRecord& car)
{
    if (!race_sounds_enabled) return;
    if (car.driver != Driver::Player)
        sound3d_start_at_position(car.world_position, zero_vector, usual_falloff, 0, 1, 0, large_burst_sound, car.index, 0,
                                  distant_priority);
    else if (is_heard(car)) start_sound(large_burst_sound, car.index, 1, 1);
}

static void begin_reset(CarRecord& car, PlayerRecord& player)
{
    if (!is_demo_race() && car.index < player_count) player_inputs[car.index].resets += 1;
    if (player.view >= 0) {
        if (player.camera_mode != CameraMode::Reset) player.camera_mode_after_reset = player.camera_mode;
        player.camera_mode = CameraMode::Reset;
        views[player.view].desired.position = views[player.view].camera.position;
    }
    spawn_burst_effect(address_of(car.index), true, 1, false);
    stop_car_sounds(car);
    sound_wreck(car);
    if (race_mode == RaceMode::Tricks) reset_trick_state(car.index);
}

static void end_reset(const CarRecord& car, PlayerRecord& player)
{
    car_effect_flags[car.index] &= ~wreck_smokes;
    if (player.camera_mode == CameraMode::Reset) player.camera_mode = player.camera_mode_after_reset;
    if (player.view >= 0) clear_view_aux_vector(player.view);
}

static void follow_car(CarRecord& car, PlayerRecord& player)
{
    const ResetEvent event = player.reset_event;
    player.reset_event = ResetEvent::None;
    if (event < ResetEvent::None) begin_reset(car, player);
    if (event > ResetEvent::None) end_reset(car, player);
    dispatch_car_updates(car.index);
    if (is_driven(car.index) && (race_mode != RaceMode::Ghost || car.index == 0)) dispatch_object_updates(car.index);
}

GAME_ROUTINE(0x800FA9B4, void, race_mode_update)()
{
    update_cars_and_views();
    update_by_mode();
    car_model_update();
    update_player_line_of_sight();
    for (s32 i = 0; i < active_car_count; ++i) follow_car(cars[i], players[i]);
    update_course();
    update_cars_track_progress();
    if (!race_restart_flag) setup_race_hud();
}

}
