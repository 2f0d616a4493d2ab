/*
 * Places the camera and the car's model together for the two views from on board. Both functions
 * expect the camera in the car's middle, place the model from there and only then move the camera
 * to its seat. The cockpit also keeps a sway for each view, fed by the forces that the simulation
 * has gathered on the car and by the view's shake.
 */
#include "game/race/cameras/on_board.h"

#include "game/race/cameras/follow.h"
#include "game/vehicle/simulation.h"

#include <algorithm>

namespace game {

constexpr Global<f32> bumper_height{0x80110688}, bumper_distance{0x8011068C};
constexpr Global<f32> resting_compression{0x80124518};

constexpr Global<Vec3> cockpit_place{0x80110690};
constexpr Global<Vec3[4]> view_cockpit_sway{0x801526A8};
constexpr Global<f32> sway_kept{0x8011069C}, bounce_kept{0x801106A0};  // from frame to frame
constexpr Global<f32> sway_per_force{0x80124548}, least_force{0x8012454C}, most_force{0x80124550};
constexpr Global<f32> cockpit_lift{0x80124554};  // of a car whose driver hangs below its middle

extern Routine<f32(const CarRecord& car)> bumper_camera_lift;

GAME_ROUTINE(0x800F8E90, void, clear_view_aux_vector)(s32 view) { view_cockpit_sway[view] = {}; }

// Keeps the camera above the road when the nose dives.
GAME_ROUTINE(0x800EAFDC, f32, bumper_camera_lift)(const CarRecord& car)
{
    // Only the front wheels count. Were they compressed by 0.3 and 0.5 with 0.25 at rest, the
    // camera would rise by 0.15.
    const f32 compression = (car.shown_compression[FrontLeft] + car.shown_compression[FrontRight]) * 0.5f;
    return compression > resting_compression ? compression - resting_compression : 0;
}

void place_on_bumper(PlayerRecord& player, NodeTransform& camera)
{
    // The model follows the body, while the camera takes the player's orientation below. This must
    // come before the camera leaves the car's middle.
    place_car_model_node(player, camera.position, player.body_orientation);
    camera.rotation = player.orientation;
    const f32 height = bumper_height + bumper_camera_lift(cars[player.car]);
    camera.position += out_of_axes({0, height, bumper_distance}, camera.rotation);
}

// What has hit the car along an axis since the last frame.
static f32 take_blows(CarRecord& car, f32 Vec3::* axis)
{
    // Reading a force also sets it to 0, so that no blow counts twice. The limits cap the largest
    // and the smallest force apart, before they are scaled.
    const auto most = [=](Vec3& force) { return std::min<f32>(std::exchange(force.*axis, 0), most_force) * sway_per_force; };
    const auto least = [=](Vec3& force) { return std::max<f32>(std::exchange(force.*axis, 0), least_force) * sway_per_force; };
    return most(car.most_external_force) + least(car.least_external_force) + most(car.most_collision_force) +
           least(car.least_collision_force);
}

void place_in_cockpit(PlayerRecord& player, NodeTransform& camera)
{
    Vec3& sway = view_cockpit_sway[player.view];
    // The forces are read and cleared in one go, so the simulation must not add to them in
    // between.
    with_simulation_stopped([&] {
        // Blends old sway with new blows. Were 0.9 kept, a blow of 2 would move a resting head by
        // 0.2, and the sway would then fade by a tenth each frame.
        for (f32 Vec3::* const axis : {&Vec3::x, &Vec3::z})
            sway.*axis = sway_kept * sway.*axis + (1 - sway_kept) * take_blows(cars[player.car], axis);
    });
    sway.y = bounce_kept * sway.y - views[player.view].shake;

    camera.rotation = player.body_orientation;
    const Vec3 offset = out_of_axes(Vec3(cockpit_place) - sway, camera.rotation);
    // An offset that points down means that the seat is below the car's middle. The car is raised
    // before its model is placed, so model and camera rise together. With an offset of -2 and a
    // lift of 0.5 both go up by 1.
    if (offset.y < 0) camera.position.y -= offset.y * cockpit_lift;
    place_car_model_node(player, camera.position, camera.rotation);
    camera.position += offset;
}

}
