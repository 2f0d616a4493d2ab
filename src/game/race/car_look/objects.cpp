/*
 * Sets up the objects of each racing car and runs them. install_race_callbacks builds the cars;
 * dispatch_car_updates then calls each object that has an update routine with true, and
 * retire_car_objects calls it with false. An empty routine marks a place with nothing to run.
 * Nodes have to be built before the objects, which take their node numbers from car_models.
 */
#include "game/race/car_look/objects.h"

#include "game/core/clock.h"
#include "game/core/devices/scheduler.h"
#include "game/core/race_rules.h"
#include "game/race/car_look/markers.h"
#include "game/race/car_look/models.h"
#include "game/race/car_look/paint.h"
#include "game/race/car_look/parts.h"
#include "game/race/car_look/shadows.h"
#include "game/race/car_look/skid_marks.h"
#include "game/race/car_look/sparks.h"
#include "game/race/car_look/stand_in/body.h"
#include "game/race/car_look/stand_in/trails.h"
#include "game/race/car_look/wheels.h"
#include "game/race/car_look/wings.h"
#include "game/race/small_memory.h"
#include "game/race/upwards.h"

namespace game {

// What a picture may take, in microseconds.
constexpr Global<f32> limit_at_50_hertz{0x80123C10}, limit_for_several{0x80123C14}, limit_for_one{0x80123C18};

// By the wheel's number, which is not the order of the bits: wheel 0 has 0x40000, wheel 2 has
// 0x10000.
constexpr u32 wheel_smokes[4] = {0x40000, 0x80000, 0x10000, 0x20000};  // in a car's state

constexpr u8 type_with_moving_parts = 2;

extern Routine<void(s16 car)> setup_car_race_nodes, setup_car_race_objects;

static void add_moving_parts(s16 car)
{
    constexpr u32 options = 0x40000 | node_coloured;
    constexpr f32 first_motion[] = {0.25f, 0.25f, 0.5f};
    for (const s32 part : {1, 2, 0}) {
        const s16 handle = model_handles[model::moving_parts + part];
        car_models[car].moving_parts[part] =
            node_alloc_with_transform(handle, all_views, {}, options, car, shared_transform, true);
        players[car].extra_part_motion[part] = first_motion[part];
    }
}

GAME_ROUTINE(0x800AF690, void, setup_car_race_nodes)(s16 car)
{
    const CarModelRecord& model = car_models[car];
    give_object(car, BodyObject, car_body_callback).node = model.body;
    // Only the body's own node is cleared. Clearing the subtree would bring out the sparks, which
    // start hidden.
    node_clear_flags(model.body, ClearFlags::Node, all_views);
    if (cars[car].type == type_with_moving_parts) add_moving_parts(car);
    if (!cars_have_skins()) node_set_flags(model.skin, SetFlags::Node, all_views);
}

GAME_ROUTINE(0x800B0C48, void, setup_car_race_objects)(s16 car)
{
    setup_car_race_nodes(car);
    setup_car_node_slots(car);
    if (course_has_objects()) {
        for (const Side side : {Left, Right}) setup_car_effect_slots(car, side);
        for (const Side side : {Left, Right}) setup_car_effect_child_slots(car, side);
    }
    if (race_mode == RaceMode::Battle) battle::start_car_process(car);

    // The headlights are written just this once; the routine given next rewrites only the tail
    // lights.
    switch_lights_on_at_night(car);
    give_object(car, LightsObject, car_light_colour_callback);
    for (s32 i = 0; i < 4; ++i) {
        GameObject& wheel = give_object(car, WheelObjects + i, wheel_node_callback);
        wheel.detail = i;
        wheel.node = car_models[car].wheels[i];
        wheel.data = 0;
        wheel.time = race_clock;
    }
}

GAME_ROUTINE(0x800B1B48, void, install_race_callbacks)()
{
    for (s16 car = 0; car < most_cars; ++car) {
        if (!cars[car].in_race) continue;
        setup_car_model(car, all_views, true);
        setup_car_race_objects(car);
    }
    // A second pass, so that every racing car has its nodes before the first quad is handed out.
    for (s16 car = 0; car < most_cars; ++car) {
        if (!cars[car].in_race) continue;
        give_shadow(car);
        give_markers(car);
    }
}

GAME_ROUTINE(0x800B1F30, void, retire_car_objects)(s16 car)
{
    if (players[car].node < 0) return;
    node_set_flags(car_models[car].body, SetFlags::Subtree, all_views);
    for (GameObject& object : players[car].objects) {
        // Objects with a routine see to their own end: the shadow's frees its quad and clears
        // `update`. The rest have their node hidden and forgotten here.
        if (object.update) object.update(object, false);
        else retire_car_part(object, SetFlags::Node);
    }
}

static void measure_picture_time()
{
    // Widened first, because times 64 a count of 67108864 would no longer fit into 32 bits. A
    // count of 750000 gives 16000 microseconds.
    const f32 microseconds = f32(u64(last_graphics_time) * 64 / 3000);
    // The 50 hertz limit goes before the number of players, so one player and several have the
    // same there.
    const f32 limit = ticks_per_second == 50 ? limit_at_50_hertz : players_at_screen() > 1 ? limit_for_several : limit_for_one;
    gfx_time_under_limit = microseconds < limit;
}

GAME_ROUTINE(0x800B0180, void, dispatch_car_updates)(s16 car)
{
    measure_picture_time();
    PlayerRecord& player = players[car];
    if (player.state & car_burns) car_state_step(car, WreckTrail, false, nullptr);
    for (s32 wheel = 0; wheel < 4; ++wheel) {
        const bool dusty = cars[car].ground_look[wheel] == ground_dusty;
        // A wheel that is both dusty and smoking takes a single step, with `dusty` true.
        if (dusty || player.state & wheel_smokes[wheel]) car_state_step(car, WheelTrails + wheel, dusty, nullptr);
    }
    for (GameObject& object : player.objects)
        if (object.update) object.update(object, true);
    // Comes after the objects, so the wheels' routines have already run for this frame.
    update_skid_marks(car);
}

}
