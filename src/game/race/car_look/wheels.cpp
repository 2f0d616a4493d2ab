/*
 * Places, turns and scales each wheel of a car, and shakes the cockpit view. wheel_node_callback
 * runs for one wheel at a time, and its object keeps the angle and the time of the last turn
 * between calls. The front left wheel also does what is needed only once per car: the shake and
 * the choice of rim image.
 */
#include "game/race/car_look/wheels.h"

#include "game/core/data/heap.h"
#include "game/core/devices/scheduler.h"
#include "game/core/race_rules.h"
#include "game/library/maths.h"
#include "game/race/car_look/models.h"
#include "game/race/car_look/parts.h"
#include "game/scene/views.h"

namespace game {

constexpr Global<f32> highest_bump{0x8012393C}, bump_per_speed{0x80123940}, shake_per_speed{0x80123944};
constexpr f32 highest_lift = 0.5f;

// Faster than this a wheel would seem to stand still or turn back, so it gets a blurred image and a step that shows.
constexpr f32 blurring_spin = 64;
constexpr Global<f32> blurred_step{0x80123948};
constexpr Global<u8[rim_images.size() - blurred_rims]> blurred_rim_of{0x80123264};

// The product of the turns about z, x and y, in that order. With z at 0 the first row is {cy, 0,
// sy}: a wheel's spin about x leaves it alone, and only steering moves it.
GAME_ROUTINE(0x8008D764, void, mat3_from_euler)(Mat3& matrix, const Vec3& angles)
{
    const f32 sx = game_sinf(angles.x), sy = game_sinf(angles.y), sz = game_sinf(angles.z);
    const f32 cx = game_cosf(angles.x), cy = game_cosf(angles.y), cz = game_cosf(angles.z);
    matrix = {
        {cy * cz - sx * sy * sz, -cx * sz, cy * sx * sz + sy * cz},
        {cy * sz + sx * sy * cz, cx * cz, sy * sz - cy * sx * cz},
        {-cx * sy, sx, cx * cy},
    };
}

// The shift drops the remainder: 100 gives 6, and anything from 0 to 15 gives 0, so a slow car
// does not rattle.
static f32 rattling_speed(const PlayerRecord& player) { return f32(player.speed >> 4); }

static Vec3 place_hub(const CarRecord& car, const PlayerRecord& player, s32 wheel)
{
    f32 lift = car.compression[wheel];
    if (car.ground_look[wheel] == ground_rough)
        lift += random_float(std::min<f32>(highest_bump, bump_per_speed * rattling_speed(player)));

    const CarPhysicsParams& build = *car_physics_params[car.type];
    Vec3 hub = build.mount[wheel];
    hub.y = hub.y + *build.hub_height[wheel] + std::clamp(lift, 0.0f, highest_lift);
    // The bump is added before the clamp, so even on rough ground the hub rises by 0.5 at most.
    return hub;
}

// The view must exist, as it is used as an index. Each call keeps three quarters of the old shake,
// so without new jolts 1 falls to 0.75, then 0.56.
static void shake_cockpit(const PlayerRecord& player, s16 ground)
{
    f32 jolt = 0;
    if (ground != ground_none) jolt = (random_float(2) - 1) * (shake_per_speed * rattling_speed(player));
    if (ground != ground_rough) jolt *= 0.25f;
    f32& shake = views[player.view].shake;
    shake = shake * 0.75f + jolt;
}

// Row 0 serves all cars not driven by a player. A player's car has its own row, one past its
// index.
static f32 wheel_size(const CarRecord& car, bool in_front)
{
    return (in_front ? front_wheel_sizes : rear_wheel_sizes)[car.driver == Driver::Player ? car.index + 1 : 0][car.type];
}

static Ptr<TextureHeader> image_of_blurred_rims(s32 rims)
{
    return rim_images[track_leaves_room() ? s32(blurred_rim_of[rims]) : 0];
}

GAME_ROUTINE(0x8008D93C, void, wheel_node_callback)(GameObject& object, s16 active)
{
    if (!active) return retire_car_part(object, SetFlags::Node);
    if (!show_car_part(object)) return;

    const CarRecord& car = cars[object.car];
    const PlayerRecord& player = players[object.car];
    const s32 wheel = object.detail;
    NodeTransform& transform = *object.node->transform;
    transform.position = place_hub(car, player, wheel);

    const f32 spin = car.wheel[wheel].spin;
    const bool blurred = spin > blurring_spin;
    // The data field holds the bits of a float. Below the limit the step is time times spin, so
    // 0.05 seconds at 40 add 2 radians; above it the step is the same in each call.
    const f32 angle = std::bit_cast<f32>(object.data) + (blurred ? blurred_step : (pacing->race_time - object.time) * spin);
    object.data = std::bit_cast<u32>(angle);
    object.time = pacing->race_time;

    const bool in_front = wheel <= FrontRight;
    mat3_from_euler(transform.rotation, {-angle, in_front ? -car.steer_angle : 0.0f, 0});
    // Must follow mat3_from_euler, which overwrites the whole matrix.
    mat3_scale(transform.rotation, transform.rotation, wheel_size(car, in_front));

    // The first wheel speaks for all.
    if (wheel != FrontLeft) return;
    if (player.view >= 0 && player.camera_mode == CameraMode::Cockpit) shake_cockpit(player, car.ground_look[wheel]);
    node_set_param(object.node, blurred ? image_of_blurred_rims(car.rims) : image_of_rims(car.rims), all_slots);
}

}
