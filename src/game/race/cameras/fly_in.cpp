/*
 * Flies each view's camera from a place ahead of its car to the chase camera's place, then gives
 * the view its racing camera. The setup puts every view into the fly-in mode and begins its shot.
 * After that camera_mode7_shot is a small state machine kept by view: a phase, the time spent in
 * it, and the place where it started. Each call moves the camera along a straight line and passes
 * to the next phase when the time is up. The call after the last phase hands over and moves
 * nothing along the line.
 */
#include "game/race/cameras/fly_in.h"

#include "game/core/clock.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/race/cameras/chase.h"
#include "game/race/cameras/choice.h"
#include "game/race/cameras/follow.h"
#include "game/race/cameras/on_board.h"
#include "game/saves/profiles/profile_choices.h"

#include <algorithm>

namespace game {

enum FlightPhase : s16 { PassesCar, ClosesIn, HasArrived };

constexpr Global<FlightPhase[4]> view_fly_phase{0x8012E6C8};
constexpr Global<Vec3[4]> view_fly_start{0x8012E690};  // of its phase
constexpr Global<f32[4]> view_fly_timer{0x8012E6E8};
constexpr Global<f32[HasArrived]> fly_in_phase_length{0x801108C8};

constexpr f32 flight_height = 5, flight_lift = 4;
constexpr f32 start_ahead = 80, start_aside = 20, turn_behind = 40;

extern Routine<void(PlayerRecord& player)> aim_intro_camera;

// The height comes from the car's position alone, so a car that stands on a slope does not tilt
// the place up or down.
static Vec3 beside(const PlayerRecord& player, f32 ahead, f32 aside)
{
    Vec3 place = player.position + player.orientation.forward * ahead + player.orientation.right * aside;
    place.y = player.position.y + flight_height;
    return place;
}

GAME_ROUTINE(0x800FAD50, void, aim_intro_camera)(PlayerRecord& player)
{
    // Needs a variable of its own, because the shot turns the point it is given into a direction.
    Vec3 start = beside(player, start_ahead, start_aside);
    Mat3 unused{};
    camera_mode7_shot(CameraStep::Begin, player, start, unused);
}

GAME_ROUTINE(0x800FADE0, void, setup_view_cameras)()
{
    for (s32 view = 0; view < view_count; ++view) {
        PlayerRecord& player = players[views[view].player];
        // Comes before the shot begins, which finds both the camera and the phase by the player's
        // view.
        player.view = view;
        set_chase_camera(player);
        // Sets only the present mode. The mode after a reset is left alone, so a reset does not
        // bring the flight back.
        player.camera_mode = CameraMode::FlyIn;
        aim_intro_camera(player);
        camera_shot_length[view] = 0;
    }
    std::ranges::fill(car_orbit_state, Orbit::None);
}

static void begin_phase(s32 view, FlightPhase phase)
{
    view_fly_phase[view] = phase;
    view_fly_timer[view] = 0;
    // Reads the camera's place as it is now, so the camera must be put in place before a phase
    // begins.
    view_fly_start[view] = views[view].desired.position;
}

static void hand_over(PlayerRecord& player)
{
    set_chase_camera(player);
    // The demonstration race and players without an input have no profile, and keep the chase
    // camera set above.
    const ProfileReference profile = is_demo_race() || !player.input ? nullptr : profile_of(*player.input);
    // A pak can hold any number, also that of a camera which no player can choose.
    if (block_of(profile) && get_class_byte3(profile) <= s32(CameraMode::ChaseNear))
        set_camera_mode(player, CameraMode(get_class_byte3(profile)));
    if (player.camera_mode == CameraMode::Cockpit) clear_view_aux_vector(player.view);
}

// Moves the camera along the line from the phase's start to its end. Were a phase 2 seconds long,
// the camera would be a quarter of the way at 0.5 seconds. The end is worked out anew in each
// call, since the car may move. Only phases before HasArrived may come here, as the table of
// lengths ends there.
static void fly(PlayerRecord& player, const Vec3& target, Mat3& rotation)
{
    const s32 view = player.view;
    const FlightPhase phase = view_fly_phase[view];
    Vec3 end = beside(player, -turn_behind, 0);
    if (phase == ClosesIn) {
        chase_camera_offset(player, end, view_chase_distance[view], view_chase_height[view]);
        // The chase camera's place is an offset from the target, but the line is drawn between
        // places in the world.
        end += target;
    }
    const Vec3& start = view_fly_start[view];
    const f32 length = fly_in_phase_length[phase];
    camera_jump(player, target, rotation, start + (end - start) * (view_fly_timer[view] / length) - target);
    // Comes after the camera has been aimed, so the lift does not change where it looks.
    desired_camera(player).position.y += flight_lift;

    view_fly_timer[view] += clock_frame_seconds;
    if (view_fly_timer[view] >= length) begin_phase(view, FlightPhase(phase + 1));
}

GAME_ROUTINE(0x800E95DC, void, camera_mode7_shot)(CameraStep step, PlayerRecord& player, Vec3& target, Mat3& rotation)
{
    if (step == CameraStep::Begin) {
        NodeTransform& camera = desired_camera(player);
        camera.position = target;
        target -= player.position;
        mat3_from_direction(target, camera.rotation);
        begin_phase(player.view, PassesCar);
    } else if (view_fly_phase[player.view] < HasArrived) {
        fly(player, target, rotation);
    } else if (view_fly_phase[player.view] == HasArrived) {
        hand_over(player);
    }
}

}
