/*
 * Builds the nodes of a car and later swaps the models they show. setup_car_model allocates the
 * body first, hangs the other parts on it and keeps their numbers in car_models. set_car_body_kind
 * then works on those same nodes, changing handles and visibility without allocating, when a car
 * is wrecked or mended. So the setup has to come first.
 */
#include "game/race/car_look/models.h"

#include "game/core/race_rules.h"
#include "game/race/car_look/paint.h"
#include "game/race/car_look/parts.h"
#include "game/race/car_look/stand_in/body.h"
#include "game/race/upwards.h"
#include "game/vehicle/simulation.h"
#include "game/vehicle/slots.h"

namespace game {

constexpr Global<u32> plain_colour{0x8011AE58};

// Options that only the cartridge's own drawing knows.
constexpr u32 body_options = 0x18, skin_options = 0x280000, front_end_options = 0x40004, split_screen_wheel_options = 0x5;

// Among a car's transforms in the front end.
constexpr s16 body_transform = 0, wheel_transforms = 3;

// The transform is chosen in this order, and `fresh` wins: in a race even nodes asked for with
// shared_transform get a slot of their own. In the front end car / car_types is the view, which
// picks the row.
GAME_ROUTINE(0x800AF5E0, Node, node_alloc_with_transform)
(s16 model, s16 views, Node parent, u32 flags, s16 car, s16 transform, s32 fresh)
{
    // `views` are those that show the node, while the flags name those that don't, so the bits are
    // flipped within all_views.
    flags |= node_hidden_in(u32(views) ^ all_views);
    if (fresh) return node_alloc(model, transform_slot_alloc(), parent, flags);
    if (transform != shared_transform)
        return node_alloc(model, frontend::car_transforms[car / car_types][transform], parent, flags);
    return node_alloc(model, address_of(initial_rotation).as<NodeTransform>(), parent, flags | node_in_parents_place);
}

static void set_rims(const CarModelRecord& model, s32 rims) { node_set_param(model.wheels[0], image_of_rims(rims), all_slots); }

// As the game does: the column is the car's number, which is its type only in the front end. In a race the wheels' own routine
// soon gives them the right ones.
static s32 first_rims(s32 car)
{
    // Row 0 serves cars that no player controls. A player's car in slot 2 reads row 3, column 2.
    const s32 slot = car % car_types;
    return car_rims[car_slots[slot].control == Control::Player ? slot + 1 : 0][slot];
}

static void give_sheen(Node skin, const Sheen& sheen)
{
    node_set_param(skin, image_header(effect_images[sheen_image]), all_slots);
    skin->colour = sheen.fade;
    skin->skin_colour = sheen.colour;
}

static void paint_for_race(s16 car)
{
    PlayerRecord& player = players[car];
    player.alpha = 255;
    player.colour = player.track_colour = *track_lights[selected_track];
    const auto& colours = cars[car].colours;
    // The nodes must exist by now, since this also writes the palette into the body and the
    // bonnet.
    load_car_palette(car, car_slots[car].type, colours[0], colours[1], colours[2]);
}

GAME_ROUTINE(0x800B15B4, void, setup_car_model)(s16 car, s16 views, s32 in_race)
{
    CarModelRecord& model = car_models[car];
    const u32 options = node_coloured | (in_race ? 0 : front_end_options);
    const auto add = [&](s16 handle, u32 flags, s32 transform) {
        return node_alloc_with_transform(handle, views, model.body, flags, car, transform, in_race);
    };

    // `add` takes model.body as the parent. It is emptied first so that the body has no parent,
    // rather than a number left from before; what is added after the next line becomes the body's
    // child.
    model.body = Node();
    model.body = add(car_model_handle(car, CarPiece::Body), options | body_options, body_transform);
    model.bonnet = add(car_model_handle(car, CarPiece::Bonnet), options | node_in_parents_place, shared_transform);
    model.skin = add(car_model_handle(car, CarPiece::Skin), options | node_in_parents_place | node_is_skin | skin_options,
                     shared_transform);
    give_sheen(model.skin, in_race ? track_sheens[selected_track] : Sheen{plain_colour, plain_colour});

    const u32 wheel_options = options | (in_race && players_at_screen() != 1 ? split_screen_wheel_options : 0);
    for (s32 i = 0; i < 4; ++i) model.wheels[i] = add(model_handles[model::wheel], wheel_options, wheel_transforms + i);
    set_rims(model, first_rims(car));

    // Sparks start hidden in every view. The front end has none, and the empty node overwrites any
    // old number.
    for (NodeWord& sparks : model.sparks)
        sparks = in_race ? add(model_handles[model::sparks], node_hidden_in(all_views), 0) : Node();
    if (in_race) paint_for_race(car);
    node_chain_set_word3c(car, plain_colour);
}

// The simulation reads both words, and must never find one changed without the other.
static void change_state(s32 car, u32 clear, u32 set)
{
    with_simulation_stopped([&] {
        cars[car].state = (cars[car].state & ~clear) | set;
        players[car].state = (players[car].state & ~clear) | set;
    });
}

// Who has chosen to drive a wreck keeps it.
static u32 mended_state(s32 car)
{
    // The result is the bits to clear, not a new state. Option 0, which also stands for cars
    // without a player, ends the wreck; 2 only puts out the fire; any other clears nothing.
    const u8 option = car_slots[car].control == Control::Player ? u8(car_start_options[car]) : 0;
    return option == 0 ? car_is_wreck : option == 2 ? car_burns : 0;
}

static void hide(std::span<const NodeWord> parts)
{
    for (const Node part : parts) node_set_flags(part, SetFlags::Node, all_views);
}

GAME_ROUTINE(0x800B200C, void, set_car_body_kind)(s16 car, u8 kind, s32 apply)
{
    PlayerRecord& player = players[car];
    const CarModelRecord& model = car_models[car];
    // Without `apply` even the wreck's kind leaves the state alone, and the wheels are not hidden.
    const bool wrecks = apply && kind == wreck_kind;
    if (apply && !wrecks && player.state & car_is_wreck) change_state(car, mended_state(car), 0);

    Node(model.body)->model_handle = car_body_model_handle(car, kind);
    player.node = model.body.number;
    Node(model.bonnet)->model_handle = car_model_handle(car, CarPiece::Bonnet);
    for (const Node wheel : model.wheels) wheel->model_handle = model_handles[model::wheel];
    set_rims(model, cars[car].rims);

    // Shows the whole subtree, bonnet and sparks included, so whatever has to stay hidden must be
    // hidden after this. The bonnet stays only for a cockpit camera in a car that is not being
    // wrecked.
    node_clear_flags(model.body, ClearFlags::Subtree, all_views);
    if (wrecks || player.camera_mode != CameraMode::Cockpit) hide({&model.bonnet, 1});
    if (apply) hide(model.sparks);
    if (wrecks || (apply && is_seen_from_inside(player))) hide(model.wheels);
    if (wrecks) change_state(car, 0, car_is_wreck);
}

}
