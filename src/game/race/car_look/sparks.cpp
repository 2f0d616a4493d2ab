/*
 * Shows sparks at the four wheels and behind the car while it scrapes. setup_car_node_slots gives
 * a car one object per place, each with its own callback. The callback decides whether its place
 * scrapes and where it lies, and car_effect_node_update does the rest for all of them. An object's
 * detail carries the image number from one call to the next, which is how sparks grow, flicker and
 * die down.
 */
#include "game/race/car_look/sparks.h"

#include "game/core/game_state.h"
#include "game/library/maths.h"
#include "game/race/car_look/models.h"
#include "game/race/car_look/objects.h"

namespace game {

constexpr Global<f32> front_left_offset{0x80123894}, front_right_offset{0x8012389C};
constexpr Global<f32> rear_left_offset{0x80123890}, rear_right_offset{0x80123898};

constexpr s32 slowest_at_wheels = 21, slowest_behind = 13, speed_of_full_size = 100;

// Their images: the first let them grow and die down, those from the third on flicker.
constexpr s32 no_sparks = -1, first_flicker = 2, flickers = 4, first_dying = 3;

extern Routine<void(s16 active, s32 scrapes, GameObject& sparks, s32 model, f32 x, f32 y, f32 z)> car_effect_node_update;
extern Routine<void(GameObject& sparks, s16 active)> wheel_effect_callback_0, wheel_effect_callback_1, wheel_effect_callback_2,
    wheel_effect_callback_3, car_center_effect_callback;

// A scrape that starts from nothing runs through images 0 and 1 to 2, then picks from 2 to 5 at
// random. When it ends, the image is brought down to 3 at most, so from 5 it goes 3, 2, 1, 0 and
// then -1, which is none.
static s32 next_image(s32 image, bool scrapes)
{
    if (!scrapes) return std::clamp(image - 1, no_sparks, first_dying);
    if (image < first_flicker) return std::max(image + 1, 0);
    return std::min(truncate(random_float(flickers) + first_flicker), first_flicker + flickers - 1);
}

// Turns the sparks along the car's velocity. Below a speed of 100 they shrink in proportion: at 50
// they have half their size.
static void place_sparks(const GameObject& sparks, const Vec3& place)
{
    const Vec3& heading = players[sparks.car].own_velocity;
    node_orient_to_direction(sparks.node, heading.x, heading.y, heading.z, place.x, place.y, place.z);
    Mat3& rotation = sparks.node->transform->rotation;
    const s32 speed = truncate(cars[sparks.car].speed);
    if (speed < speed_of_full_size) mat3_scale(rotation, rotation, f32(speed) / speed_of_full_size);
}

GAME_ROUTINE(0x8008B69C, void, car_effect_node_update, a0, a1, s1, s2, f20, f22, f24)
(s16 active, s32 scrapes, GameObject& sparks, s32 model, f32 x, f32 y, f32 z)
{
    const s32 image = active && !(state_flags & state_demo_race) ? next_image(sparks.detail, scrapes) : no_sparks;
    sparks.detail = image;
    // Despite the name, true is passed when there is something to show. Hidden sparks must leave
    // here, as -1 is no index into effect_images.
    if (!object_set_node_hidden(sparks, image != no_sparks)) return;
    // Sparks that die down keep the place, direction and size of the last scrape.
    if (scrapes) place_sparks(sparks, {x, y, z});
    model_set_entry_value(model_handles[model], 0, effect_images[image]);
}

static void spark_at_wheel(GameObject& sparks, s16 active, Wheel wheel, f32 offset)
{
    const CarRecord& car = cars[sparks.car];
    const PlayerRecord& player = players[sparks.car];
    const bool scrapes = truncate(car.speed) >= slowest_at_wheels && player.state & car_scrapes[wheel];
    const Vec3& mount = player.mount[wheel];
    car_effect_node_update(active, scrapes, sparks, model::sparks, mount.x + offset, mount.y + 2 * car.wheel[wheel].radius,
                           mount.z);
}

GAME_ROUTINE(0x8008BB8C, void, wheel_effect_callback_0)(GameObject& sparks, s16 active)
{
    spark_at_wheel(sparks, active, FrontLeft, front_left_offset);
}

GAME_ROUTINE(0x8008BD9C, void, wheel_effect_callback_1)(GameObject& sparks, s16 active)
{
    spark_at_wheel(sparks, active, FrontRight, -front_right_offset);
}

GAME_ROUTINE(0x8008BA84, void, wheel_effect_callback_2)(GameObject& sparks, s16 active)
{
    spark_at_wheel(sparks, active, RearLeft, rear_left_offset);
}

GAME_ROUTINE(0x8008BC94, void, wheel_effect_callback_3)(GameObject& sparks, s16 active)
{
    spark_at_wheel(sparks, active, RearRight, -rear_right_offset);
}

// A car that rolls over sparks at roof height whether or not it bottoms out. Otherwise the height
// is the rear right wheel's radius. Across the car the place is its middle, x = 0.
GAME_ROUTINE(0x8008B964, void, car_center_effect_callback)(GameObject& sparks, s16 active)
{
    constexpr f32 roof_height = 2, behind_axle = 2;
    const CarRecord& car = cars[sparks.car];
    const PlayerRecord& player = players[sparks.car];
    const bool scrapes = truncate(car.speed) >= slowest_behind && (car.rolls_over || player.state & car_bottoms_out);
    const Vec3& axle = player.mount[RearRight];
    const f32 height = car.rolls_over ? roof_height : car.wheel[RearRight].radius;
    car_effect_node_update(active, scrapes, sparks, model::sparks, 0, axle.y + height, axle.z - behind_axle);
}

GAME_ROUTINE(0x800AC8D4, void, setup_car_node_slots)(s16 car)
{
    if (state_flags & state_demo_race) return;
    // The order must match the nodes in CarModelRecord::sparks, since one index picks routine,
    // object and node: front right, rear right, front left, rear left, centre.
    const Ptr<UpdateObject> routines[spark_places] = {wheel_effect_callback_1, wheel_effect_callback_3, wheel_effect_callback_0,
                                                      wheel_effect_callback_2, car_center_effect_callback};
    for (s32 i = 0; i < spark_places; ++i) {
        GameObject& sparks = give_object(car, SparkObjects + i, routines[i]);
        sparks.detail = no_sparks;
        sparks.node = car_models[car].sparks[i];
    }
}

}
