/*
 * Loads, builds, paints and unloads the cars of the front end, driven by one call to
 * show_frontend_car for a place in each frame. A car goes through stages over several calls: its
 * model is requested, then awaited, then turned into nodes, and from then on posed and repainted.
 * An alpha of 0 takes it back again, first by hiding the nodes and in a later call by freeing
 * them. A place stands for a view and a type together, and `place % car_types` gives the type.
 * shown_cars holds the stage of each place, while loaded_models limits how many models can be held
 * at once.
 */
#include "game/frontend/car_setup/shown_cars.h"

#include "game/core/extras.h"
#include "game/core/race_rules.h"
#include "game/race/cameras/follow.h"
#include "game/race/car_look/choice.h"
#include "game/race/car_look/models.h"
#include "game/race/car_look/paint.h"
#include "game/race/car_look/shadows.h"
#include "game/race/car_look/stand_in/body.h"
#include "game/race/upwards.h"
#include "game/vehicle/slots.h"

#include <algorithm>

namespace game::frontend {

namespace {

struct LoadedModel {
    s32 resource;
    Small<u8> is_loaded;
    Small<s8> place;  // -1 while the entry is free
    GAP(0x06, 0x0C)
};

// What has been done for a car so far, and how it looks.
struct ShownCar {
    // A call does the next stage whose mark is missing, so forget has to clear these together.
    Small<u8> has_nodes, is_hidden, has_handles, has_resource;
    s32 resource;
    Small<u8> paints[paints_of_a_car];
    GAP(0x0B, 0x0C)
    s32 rims;
    f32 front_wheel_size, rear_wheel_size;
};
static_assert(sizeof(ShownCar) == 24);

}

constexpr Global<LoadedModel[16]> loaded_models{0x803BA230};
constexpr Global<ShownCar[car_places]> shown_cars{0x803BA2F0};

constexpr s32 none = -1;
constexpr f32 hub_above_mount = 1.25f;
constexpr u32 racing_body_options = 0x30;  // which only the cartridge's own drawing knows

extern Routine<bool(s32 place, s16 type, s32& resource)> acquire_car_model_resource;
extern Routine<void(s16 place)> release_car_model_resource;
extern Routine<void(s16 place, s32 view)> place_car_wheels;

// The assignment runs from right to left through place, which is signed and so passes on -1
// unchanged.
static void forget(LoadedModel& model) { model.resource = model.place = none, model.is_loaded = 0; }

static void forget(ShownCar& car)
{
    car.has_nodes = car.has_handles = car.has_resource = 0;
    car.is_hidden = 1;
    car.resource = car.rims = none;
    // In a u8 this is 255, so the first comparison with paints numbered below that fails and the
    // palette gets loaded. The -1 in rims and wheel sizes makes fit_wheels act the first time in
    // the same way.
    std::ranges::fill(car.paints, none);
    car.front_wheel_size = car.rear_wheel_size = none;
}

GAME_ROUTINE(0x80391470, void, reset_frontend_car_slots)()
{
    // This forgets without freeing, so nodes and models that are still held here would lose their
    // only record in this table.
    for (ShownCar& car : shown_cars) forget(car);
    std::ranges::fill(car_painted, 0);
}

GAME_ROUTINE(0x8039156C, void, reset_car_model_cache)()
{
    for (s32 type = 0; type < car_types; ++type) car_slots[type].type = type;
    for (LoadedModel& model : loaded_models) forget(model);
}

static LoadedModel* model_of(s32 place)
{
    const auto found = std::ranges::find_if(loaded_models, [=](const LoadedModel& model) { return model.place == place; });
    return found == loaded_models.end() ? nullptr : &*found;
}

GAME_ROUTINE(0x80390BC0, bool, acquire_car_model_resource)(s32 place, s16 type, s32& resource)
{
    // A free entry has none as its place, so the same search finds one. If the table is full the
    // result is false, and show_frontend_car asks again in the next frame.
    LoadedModel* const model = model_of(place) ? model_of(place) : model_of(none);
    if (!model) return false;
    if (!model->is_loaded) {
        model->place = place;
        car_resources[place] = resource_load(file::car_model + type, true, true, Storage::Fixed, nullptr);
        model->resource = Resource(car_resources[place]).number;
        // This tells that the load was requested, not that it has finished; has_arrived tests for
        // that.
        model->is_loaded = 1;
        init_car_palette_slot(place, type, nullptr);
    }
    resource = model->resource;
    return true;
}

GAME_ROUTINE(0x80390D2C, void, release_car_model_resource)(s16 place)
{
    LoadedModel* const model = model_of(place);
    if (!model) return;
    resource_unload(Resource{s16(model->resource)});
    free_car_palette_block(place);
    forget(*model);
}

GAME_ROUTINE(0x80390A28, void, place_car_wheels, a0, s3)(s16 place, s32 view)
{
    const s32 type = place % car_types;
    for (s32 wheel = 0; wheel < 4; ++wheel) {
        NodeTransform& transform = *node_get_transform(car_models[place].wheels[wheel]);
        transform.position = car_physics_params[type]->mount[wheel];
        // The hub sits 1.25 above the mount that the physics use: a mount at y = 2 puts the wheel
        // at 3.25.
        transform.position.y += hub_above_mount;
        const auto& sizes = wheel <= FrontRight ? front_wheel_sizes : rear_wheel_sizes;
        // The size tables are read one row further on than the view's number, so view 0 uses row
        // 1.
        mat3_scale(initial_rotation, transform.rotation, sizes[view + 1][type]);
    }
}

static bool has_arrived(const ShownCar& car) { return car.resource != none && resource_is_ready(Resource{s16(car.resource)}); }

// Also one that was passed over before it could be seen, or such cars would take the room of all others.
static void drop(s32 place)
{
    CarModelRecord& model = car_models[place];
    release_car_model_resource(place);
    if (shown_cars[place].has_nodes) node_free_tree(model.body, true);
    model.body = model.bonnet = model.skin = NodeWord{0};
    std::ranges::fill(model.moving_parts, NodeWord{0});
    std::ranges::fill(model.wheels, NodeWord{0});
    forget(shown_cars[place]);
}

static void hide(s32 place, s32 view)
{
    ShownCar& car = shown_cars[place];
    // The first call with an alpha of 0 disables the nodes, and the next one drops the car. A car
    // that is still loading is left alone until it has arrived, so the calls must go on while it
    // is hidden.
    if (!std::exchange<u8>(car.is_hidden, 1)) node_set_flags(car_models[place].body, SetFlags::Disable, 1u << view);
    else if (has_arrived(car)) drop(place);
}

static void build(s32 place, s32 view, s32 decal)
{
    ShownCar& car = shown_cars[place];
    const CarModelRecord& model = car_models[place];
    if (!car.has_handles) lookup_car_models(place, place % car_types, Resource(car_resources[place]).number);
    car.has_handles = car.has_nodes = 1;
    car.is_hidden = 0;
    setup_car_model(place, 1 << view, false);
    node_clear_flags(model.body, ClearFlags::Subtree, 1u << view);
    node_set_flags(model.bonnet, SetFlags::Node, 1u << view);
    place_car_wheels(place, view);
    set_object_part_image(place % car_types, view, decal);
}

static void fit_wheels(s32 place, s32 view)
{
    ShownCar& car = shown_cars[place];
    const s32 type = place % car_types, rims = car_rims[view + 1][type];
    const f32 front = front_wheel_sizes[view + 1][type], rear = rear_wheel_sizes[view + 1][type];
    // The rims go to the node of the first wheel alone, and only when they differ from those set
    // last.
    if (std::exchange(car.rims, rims) != rims) node_set_param(car_models[place].wheels[0], image_of_rims(rims), all_slots);
    if (car.front_wheel_size == front && car.rear_wheel_size == rear) return;
    car.front_wheel_size = front, car.rear_wheel_size = rear;
    place_car_wheels(place, view);
}

static void place_body(Node body, const Vec3& position, const Mat3& rotation)
{
    const Local<NodeTransform> transform;
    *transform = {rotation, position};
    // The stretching works on a copy, because the caller goes on to derive the reflection from the
    // same pose and that is stretched by its own call.
    stretch_upwards(transform->rotation, car_height);
    node_set_transform(body, address_of(transform->position), address_of(transform->rotation));
    body->box = 0;
    body->flags &= ~racing_body_options;
}

GAME_ROUTINE(0x80390DCC, void, show_frontend_car)
(s16 place, s16 given_view, u8 first_paint, u8 second_paint, u8 third_paint, s16 decal, const Vec3& position,
 const Mat3& rotation, u8 alpha)
{
    // With one or two views, the given views 2 and 3 are reflections that belong to views 0 and 1:
    // 3 % 2 = 1. The place still keeps car and reflection apart.
    const s32 view = view_count < 3 ? given_view % 2 : given_view, type = place % car_types;
    ShownCar& car = shown_cars[place];
    if (!alpha) return hide(place, view);
    // Nothing can be drawn in the frame of the request. If it fails, has_resource stays 0 and the
    // request is repeated.
    if (!car.has_resource) return void(car.has_resource = acquire_car_model_resource(place, type, car.resource));
    if (!has_arrived(car)) return;

    if (!car.has_nodes) build(place, view, decal);
    const Node body = car_models[place].body;
    if (std::exchange<u8>(car.is_hidden, 0)) node_clear_flags(body, ClearFlags::Node, 1u << view);
    if (const u8 wanted[]{first_paint, second_paint, third_paint}; !std::ranges::equal(wanted, car.paints)) {
        load_car_palette(place, type, first_paint, second_paint, third_paint);
        std::ranges::copy(wanted, car.paints);
    }
    node_chain_set_word3c(place, with_alpha(shown_car_colour, alpha));
    place_body(body, position, rotation);
    fit_wheels(place, view);
}

}
