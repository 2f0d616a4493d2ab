/*
 * Lays a dark quad under each car, with a corner below each wheel. give_shadow allocates it
 * hidden; sprite_effect_callback then places, stretches and shades it, or hides it where the
 * ground is too uneven. All cars share the one word car_shadow_colour, so its alpha has to be set
 * right before each quad is updated.
 */
#include "game/race/car_look/shadows.h"

#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/race/car_look/models.h"
#include "game/race/car_look/objects.h"
#include "game/race/car_look/parts.h"

#include <cmath>

namespace game {

constexpr Global<f32> lift_per_height{0x80123938};
constexpr f32 steepest_step = 20;  // of the ground between two wheels

// Goes round the car, so neighbours in the list share a side. stretch relies on this: corners 0
// and 1 are the front, 3 and 2 the rear.
constexpr Wheel corner_wheels[4] = {FrontLeft, FrontRight, RearRight, RearLeft};

extern Routine<void(GameObject& shadow, s16 active)> sprite_effect_callback;

u16 ground_quad_views() { return state_flags & state_car_setup ? 1 : all_views; }

void give_quad(GameObject& object, Ptr<SpriteQuad> quad)
{
    // The number kept in `node` is here the quad's index in sprite_quads, not that of a node.
    object.node = quad ? Node{s16(&*quad - sprite_quads.begin())} : Node();
    if (!quad) object.update = nullptr;
}

void give_shadow(s16 car)
{
    GameObject& shadow = give_object(car, ShadowObject, sprite_effect_callback);
    shadow.time = race_clock;
    car_shadow_colour = with_alpha(car_shadow_colour, darkest_shadow);
    const u32 flags = ground_quad_views() | quad_hidden | shadow_options;
    give_quad(shadow,
              sprite_quad_alloc(4, marker_corners, effect_images[shadow_image], address_of(car_shadow_colour), flags, true));
}

static bool throws_shadow(const CarRecord& car, const PlayerRecord& player)
{
    for (s32 i = 0; i < 4; ++i) {
        const f32 step = car.shown_height[corner_wheels[i]] - car.shown_height[corner_wheels[(i + 1) % 4]];
        // The negated comparison also refuses a height that is not a number.
        if (!(std::abs(step) <= steepest_step)) return false;
    }
    return !player.hidden && !car.hidden && car.scripted_step < 0 && !blinks(player);
}

// Heights are measured once in a tick. Between two of them a wheel follows the ground, or falls when it hangs.
static f32 height_in_picture(const CarRecord& car, const PlayerRecord& player, s32 wheel)
{
    // A wheel under load has no fall. A hanging one measured at 12 and now drawn at 11 has fallen
    // 1, so a height of 3 becomes 2.
    const f32 fall = car.compression[wheel] > 0 ? 0 : car.world_mount[wheel].y - player.world_mount[wheel].y;
    return car.shown_height[wheel] - fall;
}

// The higher the car, the less is known about the ground, and the more room the shadow leaves it.
static Vec3 point_below(const Vec3& wheel, f32 height)
{
    height = std::max(height, 0.0f);
    // On the ground the lift is 1, which keeps the quad above the surface; over a height of 10 it
    // is a flat 2. A wheel below the ground counts as being on it.
    const f32 lift = height > 10 ? 2.0f : height * lift_per_height + 1;
    return {wheel.x, (wheel.y - height) + lift, wheel.z};
}

static void move_apart(Vec3& one, Vec3& other, f32 share_of_one, f32 share_of_other)
{
    // Taken before either point moves. Shares of 0.1 each turn a width of 10 into 12.
    const Vec3 between = one - other;
    one += between * share_of_one;
    other -= between * share_of_other;
}

static void stretch(Ptr<Vec3> corners, const ShadowShape& shape)
{
    move_apart(corners[0], corners[1], shape.front_width, shape.front_width);
    move_apart(corners[3], corners[2], shape.rear_width, shape.rear_width);
    move_apart(corners[0], corners[3], shape.front, shape.rear);
    move_apart(corners[1], corners[2], shape.front, shape.rear);
}

static u8 darkness(const CarRecord& car)
{
    const auto& heights = car.shown_height;
    const f32 height = (heights[0] + heights[1] + heights[2] + heights[3]) * 0.25f;
    // A mean height of 5 gives 255 - 40 = 215 before the cap, and from about 32 upwards the alpha
    // is 0. The clamp keeps the byte from wrapping.
    return u8(std::min<s32>(truncate(255 - std::clamp(height * 8, 20.0f, 255.0f)), darkest_shadow));
}

GAME_ROUTINE(0x8008D120, void, sprite_effect_callback)(GameObject& shadow, s16 active)
{
    if (!active) {
        // The quad is freed first, because give_quad then forgets its number and clears the
        // routine.
        if (shadow.node) sprite_quad_free(quad_of(shadow));
        return give_quad(shadow, nullptr);
    }

    const CarRecord& car = cars[shadow.car];
    const PlayerRecord& player = players[shadow.car];
    SpriteQuad& quad = quad_of(shadow);
    if (!throws_shadow(car, player)) return sprite_quad_hide(quad);

    const Local<Vec3> corners(4);
    for (s32 i = 0; i < 4; ++i) {
        const s32 wheel = corner_wheels[i];
        corners[i] = point_below(player.world_mount[wheel], height_in_picture(car, player, wheel));
    }
    stretch(corners, shadow_shapes[player.state & car_is_wreck ? wreck_kind : car.type]);
    car_shadow_colour = with_alpha(car_shadow_colour, darkness(car));

    quad.flags &= ~quad_hidden;
    // A driver looking from inside does not get the shadow of the own car; the bits of the other
    // views stay as they are.
    if (player.view >= 0 && is_seen_from_inside(player)) quad.flags &= ~(1 << player.view);
    else quad.flags |= all_views;
    sprite_quad_update(quad, 4, corners, 0, address_of(car_shadow_colour), 0, false);
}

}
