/*
 * Puts the camera at an offset from its target, blended with its last place, and turns it towards
 * the target. Each camera mode sets a smoothing base for its view, which is scaled down for slow
 * frames before the blend. On request the car's model is placed in the same call.
 */
#include "game/race/cameras/follow.h"

#include "game/core/clock.h"
#include "game/core/extras.h"

namespace game {

constexpr Global<f32> smoothing_scale{0x801244C0};
constexpr Global<f32[]> model_heights{0x801106C4};  // factors, by level, from 1

void stretch_upwards(Mat3& axes, s32 level)
{
    if (level == 0) return;
    // Stretches only the vertical part of each axis, so the model grows along the world's height
    // however the car is tilted.
    for (Vec3* const axis : {&axes.right, &axes.up, &axes.forward}) axis->y *= model_heights[level - 1];
}

GAME_ROUTINE(0x800E8CB8, void, place_car_model_node)(PlayerRecord& player, const Vec3& position, const Mat3& rotation)
{
    // A negative node means that the car has no model to place.
    if (player.node < 0) return;
    const Local<NodeTransform> place;
    *place = {rotation, position};
    stretch_upwards(place->rotation, car_height);
    node_set_transform(Node{s16(player.node)}, address_of(place->position), address_of(place->rotation));
}

// Long frames are smoothed less, or the camera would fall behind.
static f32 smoothing_for(const PlayerRecord& player)
{
    // Without smoothing the camera stands exactly at its offset from a car that follows a script.
    if (cars[player.car].scripted_step >= 0) return 0;
    const f32 smoothing = smoothing_scale * view_smoothing_base[player.view];
    switch (clock_frame_ticks) {
    case 3: return smoothing * 0.75f;
    case 4: return smoothing * smoothing_scale;
    case 5: return smoothing * 0.5f;
    default: return smoothing;
    }
}

GAME_ROUTINE(0x800E8D50, void, camera_follow)(PlayerRecord& player, const Vec3& target, Ptr<Mat3> rotation, const Vec3& offset)
{
    if (rotation) place_car_model_node(player, target, *rotation);
    const f32 kept = view_smoothing[player.view] = smoothing_for(player);
    NodeTransform& camera = desired_camera(player);
    // Were 0.8 kept, the camera would go a fifth of the way to its new place in this frame.
    camera.position = (target + offset) * (1 - kept) + camera.position * kept;
    mat3_from_direction(target - camera.position, camera.rotation);
}

void camera_jump(PlayerRecord& player, const Vec3& target, Mat3& rotation, const Vec3& offset)
{
    // The base stays 0 for this view until a mode sets it again.
    view_smoothing_base[player.view] = 0;
    camera_follow(player, target, address_of(rotation), offset);
}

}
