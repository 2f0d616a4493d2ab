#include "game/race/cameras/choice.h"

#include "game/core/clock.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/library/maths.h"
#include "game/race/cameras/chase.h"
#include "game/race/cameras/fly_in.h"
#include "game/race/cameras/follow.h"
#include "game/race/cameras/on_board.h"
#include "game/race/cameras/onlookers.h"
#include "game/race/snapshot.h"
#include "game/saves/profiles/profile_choices.h"
#include "game/vehicle/physics/contact.h"

namespace game {

constexpr Global<f32[4]> camera_shot_start{0x801106A4};
constexpr f32 shortest_shot = 2.5f, trackside_shot = 3;
constexpr f32 last_shot = 3;  // of the demonstration race

constexpr Vec3 model_lift{0, 0.25f, 0};

// On the second controller, to watch a ghost.
constexpr u32 spectator_holds = 0x2, spectator_presses = 0x4;

extern Routine<void()> race_views_update;

// Returns the point from which no wall may hide the camera, if there is one.
static std::optional<Vec3> wish_for_camera(PlayerRecord& player, Vec3& target)
{
    Mat3& body = player.body_orientation;
    switch (player.camera_mode) {
    case CameraMode::Reset: camera_high_chase(player, target, body); return player.position;
    case CameraMode::Orbit: camera_orbit(player, target, body); return {};
    case CameraMode::Trackside: camera_fixed_anchor(CameraStep::GoOn, player, target, body); return {};
    case CameraMode::FlyIn: camera_mode7_shot(CameraStep::GoOn, player, target, body); return {};
    case CameraMode::WorldFollow: camera_close_chase(player, target, body, target); return {};
    case CameraMode::TrackTravel: camera_track_travel(CameraStep::GoOn, player, target, body); return {};
    case CameraMode::Front: camera_close_chase(player, target, body, target); return target;
    default: camera_chase(player, target); return cars[player.car].scripted_step < 0 ? std::optional(target) : std::nullopt;
    }
}

GAME_ROUTINE(0x800EB028, void, place_view_camera)(PlayerRecord& player)
{
    NodeTransform& camera = views[player.view].camera;
    camera.position = player.position + model_lift;
    const CameraMode mode = player.camera_mode;
    if (mode == CameraMode::Bumper) return place_on_bumper(player, camera);
    if (mode == CameraMode::Cockpit) return place_in_cockpit(player, camera);
    if (u8(mode) > u8(CameraMode::Front)) return;

    const std::optional<Vec3> in_sight = wish_for_camera(player, camera.position);
    camera = desired_camera(player);
    if (in_sight) nudge_point_toward(camera.position, *in_sight);
}

static void watch_next_car()
{
    s32 car = views[0].player;
    players[car].view = -1;
    for (s32 tries = 0; tries < car_count; ++tries) {
        car = (car + 1) % car_count;
        if (cars[car].in_race || players[car].view >= 0) break;
    }
    players[car].view = 0;
    views[0].player = car;
}

static CameraMode chosen_by_player(PlayerRecord& player, PlayerInputRecord& input)
{
    if (car_orbit_state[input.car] != Orbit::None) return CameraMode::Orbit;
    const CameraMode last = player.camera_mode;
    if (!(input.input.pressed & input.change_camera)) return last;

    const CameraMode mode = u8(last) < u8(CameraMode::ChaseNear) ? CameraMode(u8(last) + 1) : CameraMode::Bumper;
    if (const ProfileReference profile = profile_of(input); block_of(profile)) set_class_byte3(profile, u8(mode));
    if (mode == CameraMode::Cockpit) clear_view_aux_vector(player.view);
    if (mode >= CameraMode::Chase) set_chase_camera(player);
    if (mode == CameraMode::Chase) desired_camera(player).position = player.position + Vec3{0, 1, 0};
    return mode;
}

static CameraMode chosen_by_lot(PlayerRecord& player)
{
    const CameraMode last = player.camera_mode;
    f32 &start = camera_shot_start[player.view], &length = camera_shot_length[player.view];
    if ((start <= race_clock && race_clock - start <= length) || game_clock_remaining() <= last_shot) return last;

    start = race_clock;
    length = random_float(1) + shortest_shot;
    switch (truncate(random_float(11))) {
    case 0: return CameraMode::Bumper;
    case 1: clear_view_aux_vector(player.view); return CameraMode::Cockpit;
    case 2: return last == CameraMode::ChaseNear ? last : CameraMode::Chase;  // these two are too much alike for a cut
    case 3: return last == CameraMode::Chase ? last : CameraMode::ChaseNear;
    case 4: set_chase_camera(player); return CameraMode::Front;
    default:
        camera_pick_anchor(player);
        length = trackside_shot;
        return CameraMode::Trackside;
    }
}

static void update_view(s32 view)
{
    const s32 car = views[view].player;
    PlayerRecord& player = players[car];
    if (player.camera_mode != CameraMode::Reset) {
        const CameraMode mode = is_demo_race() ? chosen_by_lot(player) : chosen_by_player(player, player_inputs[view]);
        if (mode != player.camera_mode) set_camera_mode(player, mode);
    }
    place_view_camera(player);
    measure_ground(cars[car], player.view);
}

GAME_ROUTINE(0x800EB90C, void, race_views_update)()
{
    if (race_mode == RaceMode::Ghost && frame_held[1] & spectator_holds && frame_pressed[1] & spectator_presses)
        watch_next_car();
    for (s32 view = 0; view < view_count; ++view) update_view(view);
    cars_update_state_counters();

    for (s32 i = 0; i < most_cars; ++i) {
        const PlayerRecord& player = players[i];
        if (cars[i].in_race && player.node >= 0 && cars[i].driver != Driver::Player && !cars[i].hidden)
            *node_get_transform(Node{s16(player.node)}) = {player.body_orientation, player.position + model_lift};
    }
}

GAME_ROUTINE(0x800EC0DC, void, update_cars_and_views)()
{
    sync_car_render_states();
    // A camera places the car that it follows, which need not be the player's.
    if (race_mode == RaceMode::Ghost)
        for (s32 i = 0; i < player_count; ++i) {
            PlayerRecord& player = players[i];
            node_set_transform(Node{s16(player.node)}, address_of(player.position), address_of(player.body_orientation));
        }
    race_views_update();
}

}
