/*
 * Moves the cars and pedestals of all views once a frame and decides how visible each car is.
 * Every type in a player's list has a stand whose fade rises while its car is chosen and falls
 * otherwise, and show_frontend_car loads or hides the model by the resulting alpha. The angle
 * follows the player's state: a steady turn, a turn to the side for the rims, or a turn to rest
 * before the race. build_turntable must run before the first update, since it sets the angles and
 * gives the pedestal nodes the transforms that the update rewrites.
 */
#include "game/frontend/car_setup/turntables.h"

#include "game/core/clock.h"
#include "game/frontend/car_setup/ghosts.h"
#include "game/frontend/car_setup/options.h"
#include "game/frontend/car_setup/parts.h"
#include "game/frontend/car_setup/shown_cars.h"
#include "game/library/rotations.h"
#include "game/scene/models.h"

#include <algorithm>
#include <cmath>

namespace game::frontend::car_setup {

namespace {

// There is one for each car of a view's list.
struct Stand {
    f32 fade, angle;
    Small<s8> distance;  // in the list, from the car that was chosen first
    Small<s8> place;     // of `car_models`
    GAP(0x0A, 0x0C)
};

}

constexpr Global<Stand[4][car_types]> stands{0x803B9BC8};
constexpr Global<NodeTransform[4][2]> pedestal_transforms{0x803B9E40};

constexpr u32 turning_pedestal_flags = 1 << 18;
constexpr s32 tall_car = 10, opaque = 255;
constexpr f32 fades_per_second = 5, car_scale = 2.5, car_depth = 40.5;
constexpr f32 pedestal_scale = 1.3f, pedestal_depth = 45, reflection_scale = 1.2f;

// Each view has its own run of car_types places, which lets the code behind show_frontend_car get
// the type back as a remainder.
static s32 place_of(s32 view, s32 type) { return car_types * view + type; }

void build_turntable(s32 player)
{
    for (s32 i = 0; i < 2; ++i) {
        NodeTransform& transform = pedestal_transforms[player][i] = {initial_rotation, {0, 2, 15}};
        const Node node =
            node_alloc_short(find_model(pedestal_models[i]), address_of(transform), {}, i == 0 ? turning_pedestal_flags : 0);
        pedestals[player][i] = node.number;
        // The pedestal is first disabled everywhere and then enabled for its player's view. In a
        // ghost race there is one player, whose pedestal serves all views.
        node_set_flags(node, SetFlags::Node, all_views);
        node_clear_flags(node, ClearFlags::Node, race_mode == RaceMode::Ghost ? all_views : 1u << player);
    }
    for (s32 position = 0; position < car_types; ++position) {
        Stand& stand = stands[player][position];
        stand.fade = 0;
        stand.angle = first_angle;
        // If position 3 is chosen, position 5 gets 2 and position 2 gets car_types - 1. Adding
        // car_types keeps the sum from going negative.
        stand.distance = (position + car_types - car_positions[player]) % car_types;
        stand.place = place_of(player, car_lists[player][position]);
    }
}

void remove_turntable(s32 player)
{
    for (s32& node : pedestals[player]) node_free(Node{s16(std::exchange(node, -1))});
}

// Brings an angle into the range above least_angle and up to most_angle. It corrects by one turn
// at most, so the angle may lie no further outside than that.
static f32 within_turn(f32 angle)
{
    const TurntableMotion& motion = turntable_motion;
    return angle <= motion.least_angle ? angle + motion.full_turn
           : angle > motion.most_angle ? angle - motion.full_turn
                                       : angle;
}

static f32 turned_to_side(f32 old)
{
    const TurntableMotion& motion = turntable_motion;
    // Rates are for a quarter of a second, so they are scaled by 4 times the frame's length. At 60
    // frames a second, a step of 1.5 moves the car by 4 / 60 * 1.5 = 0.1 radians.
    const f32 angle = within_turn(old - motion.before_side), quarters = 4 * clock_frame_seconds;
    const auto towards = [&](f32 aim, const TurnRate& rate) {
        const f32 way = aim - angle;
        // Within reach the whole way is taken, so the car lands on its aim and does not swing
        // around it.
        return angle + (std::abs(way) <= quarters * rate.reach ? way : std::copysign(quarters * rate.step, way)) +
               motion.after_side;
    };
    if (angle > motion.forwards_above) return towards(motion.most_angle, motion.forwards);
    if (angle < motion.backwards_below) return towards(-motion.most_angle, motion.backwards);
    return towards(0, angle > 0 ? motion.down : motion.up);
}

static f32 turned(s32 player, f32 angle)
{
    const TurntableMotion& motion = turntable_motion;
    if (!is_ready[player])
        return chosen_option(player) == Rims ? turned_to_side(angle) : within_turn(angle + clock_frame_seconds * motion.speed);
    // The cars turn before the frame counts up, so the first frame after becoming ready has 10 - 0
    // - 1 = 9 turns left.
    const s32 turns_left = frames_until_race - ready_frames - 1;
    if (turns_left < 1) return motion.rest;
    const f32 way = within_turn(angle - motion.before_rest);
    // Taking a ninth of the way, then an eighth of the rest and so on gives equal steps: 8/9, 7/9
    // and down to 0 in the last one.
    return way - way / f32(turns_left) + motion.after_rest;
}

static NodeTransform pose(f32 scale, f32 tilt, f32 angle, const Vec3& position)
{
    NodeTransform transform{{}, position};
    mat3_scale(initial_rotation, transform.rotation, scale);
    mat3_rotate_x(tilt, transform.rotation);
    mat3_rotate_y(angle, transform.rotation);
    return transform;
}

static NodeTransform car_pose(s32 type, f32 angle)
{
    const TurntableMotion& motion = turntable_motion;
    const f32 y = (type == tall_car ? motion.tall_car_heights : motion.heights)[view_count > 1];
    return pose(car_scale, motion.tilt, angle, {0, y, car_depth});
}

static NodeTransform reflected(NodeTransform car, s32 type)
{
    // This comes on top of the car's own scale, so the reflection has a size of 2.5 * 1.2 = 3.
    mat3_scale(car.rotation, car.rotation, reflection_scale);
    mat3_rotate_z(turntable_motion->reflection_turn, car.rotation);
    car.position = car.position * turntable_motion->reflection_distance;
    // The drop follows the multiplication, or it would be scaled by the distance as well.
    car.position.y -= type == tall_car ? 4 : 2.5f;
    return car;
}

static void show(Stand& stand, s32 view, s32 type, const Paints& paints, s32 decal, const NodeTransform& at, s32 alpha)
{
    stand.place = place_of(view, type);
    show_frontend_car(stand.place, view, paints[0], paints[1], paints[2], decal, at.position, at.rotation, alpha);
}

// The reflections of one or two players take the places of the third and the fourth.
static void turn_car(s32 player, s32 position)
{
    Stand& stand = stands[player][position];
    const f32 fading = fades_per_second * clock_frame_seconds;
    // A full fade takes 0.2 seconds, or 12 frames at 60 a second. The old car's falls while the
    // new one's rises, so both are shown meanwhile.
    stand.fade = std::clamp(stand.fade + (position == car_positions[player] ? fading : -fading), 0.0f, 1.0f);
    // All stands of a player start at one angle and go through the same turn, so the car that
    // fades in faces the same way as the one that fades out.
    stand.angle = turned(player, stand.angle);

    const s32 type = car_lists[player][position], alpha = truncate(stand.fade * opaque);
    const Paints paints = paints_of(player, type);
    const NodeTransform car = car_pose(type, stand.angle);
    show(stand, player, type, paints, decals[player], car, alpha);
    if (player_count > 2 || race_mode == RaceMode::Ghost) return;
    show(stands[player + 2][position], player + 2, type, paints, decals[player], reflected(car, type), alpha);
}

// All other types are hidden in each frame, or those of earlier ghosts would stay loaded.
static void show_ghost(s32 view, f32 angle)
{
    const Ghost ghost = car_ghosts[view];
    // Without a ghost there is no stream, and each type gets an alpha of 0, which empties the
    // view.
    const InputStream* const stream = ghost ? &**(*ghost)->stream : nullptr;
    Paints paints{};
    if (stream) {
        last_cars[view] = stream->car_type;
        std::ranges::copy(stream->setup.colours, paints.begin());
        dress_as(view, *stream);
    }
    for (s32 type = 0; type < car_types; ++type)
        show(stands[view][type], view, type, paints, 0, car_pose(type, angle), stream && type == stream->car_type ? opaque : 0);
}

GAME_ROUTINE(0x8039EF08, void, update_car_turntables)()
{
    const TurntableMotion& motion = turntable_motion;
    for (s32 player = 0; player < player_count; ++player) {
        for (s32 position = 0; position < car_types; ++position) turn_car(player, position);
        const f32 angle = stands[player][car_positions[player]].angle;
        const Vec3 foot{0, motion.pedestal_heights[view_count > 1], pedestal_depth};
        // The first pedestal takes the angle of the chosen car, so the cars must have been turned
        // already. The second keeps an angle of 0.
        for (s32 i = 0; i < 2; ++i)
            pedestal_transforms[player][i] = pose(pedestal_scale, motion.pedestal_tilts[i], i ? 0 : angle, foot);
        for (s32 view = 1; race_mode == RaceMode::Ghost && view <= ghost_count; ++view) show_ghost(view, angle);
    }
    if (!has_whole_screen()) return;
    set_car_model_tint(shows_parts(0));
    update_part_display(0);
}

}
