#include "game/vehicle/physics/pushes.h"

#include "game/core/extras.h"
#include "game/core/race_rules.h"
#include "game/library/maths.h"
#include "game/vehicle/player.h"

#include <algorithm>
#include <cmath>

namespace game {

namespace {

// Along one axis of the box: against the speed of a car, and against its depth in the upper side and in the lower one.
struct Stiffness {
    f32 speed, upper, lower;
};

}

constexpr Global<f32> push_force{0x801247FC}, wreck_push_force{0x80124800}, least_squared_direction{0x80124804};
constexpr Global<Stiffness> stiffness_z{0x80124808}, stiffness_x{0x80124814};
constexpr Global<f32> wrecking_share{0x80124820};  // of what a crash takes

constexpr f32 least_response = 4000, vertical_stiffness = 100;

GAME_ROUTINE(0x800FD8DC, void, add_local_push)(CarRecord& car, const Vec3& direction)
{
    const f32 force = car.wrecked ? wreck_push_force : push_force, squared = dot(direction, direction);
    const Vec3 push = least_squared_direction > squared ? Vec3{force, 0, 0} : direction * (force / game_sqrtf(squared));
    car.external_force += into_axes(push, car.shown_orientation);
}

// A car that is beside the box gets no push along it. One that faces a side is also pushed by its depth in it.
static f32 response(const Stiffness& stiffness, f32 speed, f32 contact, f32 lower, f32 upper, bool beside, bool facing)
{
    if (beside && !facing) return 0;
    const f32 force = stiffness.speed * speed;
    const auto by_depth = [](f32 depth, f32 factor) { return std::abs(depth) * factor * depth; };
    if (contact > 0) return std::min({force, -least_response, facing ? by_depth(contact - upper, stiffness.upper) : force});
    if (contact < 0) return std::max({force, least_response, facing ? by_depth(contact - lower, stiffness.lower) : force});
    return force;
}

GAME_ROUTINE(0x800FD9F8, void, push_car_from_box)
(u32, CarRecord& car, const PushingObject& object, const Vec3& direction, const Vec3& contact)
{
    const PushingBox& box = *object.box;
    const Vec3 place = into_axes(car.shown_position - object.position, object.orientation);
    const bool within_x = box.left < place.x && place.x < box.right, within_z = box.back < place.z && place.z < box.front;
    if (within_x && within_z && car.wrecked) return add_local_push(car, direction);

    const Vec3 speed = into_axes(car.shown_velocity - object.velocity, object.orientation);
    const Vec3 push{response(stiffness_x, speed.x, contact.x, box.left, box.right, within_x, within_z),
                    vertical_stiffness * speed.y,
                    response(stiffness_z, speed.z, contact.z, box.back, box.front, within_z, within_x)};
    const f32 share = box.mass / ((car.collision_mass + box.mass) * 0.5f);
    const Vec3 force = into_axes(out_of_axes(push, object.orientation), car.shown_orientation) * share;
    car.external_force -= force;

    const u8 rule = extras_change_driving() ? u8(box_wreck_rule) : u8(WrecksByForce);
    const bool wrecks = rule == WrecksEverybody || (rule == WrecksPlayers && car.driver == Driver::Player) ||
                        vec3_length(force) > wrecking_share * car.crash_force;
    if (wrecks && race_mode != RaceMode::Battle && players[car.index].race_state != RaceState::OutOfRace && !car.wrecked)
        car.wrecked = 1;
}

}
