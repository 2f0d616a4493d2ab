// Their twins rely on the nodes in CarModelRecord, on the objects' places, and on the player's view, camera and colour.

#include "game/race/car_look/stand_in/body.h"

#include "game/race/car_look/models.h"
#include "game/race/car_look/objects.h"
#include "game/race/car_look/parts.h"
#include "game/race/car_look/shadows.h"

namespace game {

constexpr u8 ghost_alpha = 128;

// All wrecks share one model. For every other kind the number is ignored and the car alone
// decides.
GAME_STAND_IN(0x80092B80, s16, car_body_model_handle)(s16 car, u8 kind)
{
    return kind == wreck_kind ? s16(model_handles[model::wreck]) : car_model_handle(car, CarPiece::Body);
}

// Reaches the body and its direct children, but nothing deeper.
GAME_STAND_IN(0x80092FE0, void, node_chain_set_word3c)(s16 car, const u32& colour)
{
    const Node body = car_models[car].body;
    body->colour = colour;
    for (Node child = body->first_child; child; child = child->next_sibling) child->colour = colour;
}

// A set flag hides the node in its view. All are cleared first, or a view hidden in an earlier
// frame would stay so.
static void show_in(u32 views, Node node)
{
    node_clear_flags(node, ClearFlags::Node, all_views);
    node_set_flags(node, SetFlags::Node, all_views & ~views);
}

// Only the alpha byte is replaced. In ghost mode car 0 keeps its own colour, and the others get
// half alpha before any battle flag is looked at.
static u32 colour_of(s32 car)
{
    const PlayerRecord& player = players[car];
    if (race_mode == RaceMode::Ghost && car > 0) return with_alpha(player.colour, ghost_alpha);
    return player.battle_flags & battle_translucent ? with_alpha(player.colour, player.translucent_alpha) : player.colour;
}

GAME_STAND_IN(0x80093B20, void, car_body_callback)(GameObject& body, s16 active)
{
    if (!active) return retire_car_part(body, SetFlags::Subtree);

    const PlayerRecord& player = players[body.car];
    const CarModelRecord& model = car_models[body.car];
    const bool is_wreck = player.state & car_is_wreck;
    body.node->model_handle = car_body_model_handle(body.car, is_wreck ? wreck_kind : u8(cars[body.car].type));
    // The bit of the view that looks out of this car, or 0 if there is none. For view 1 it is 2,
    // and ~inside then shows the body in every view but that one.
    const u32 inside = player.view >= 0 && is_seen_from_inside(player) ? 1u << player.view : 0;
    show_in(~inside, model.body);
    show_in(player.camera_mode == CameraMode::Cockpit && !is_wreck ? inside : 0, model.bonnet);
    show_in(cars_have_skins() && !is_wreck ? ~inside : 0, model.skin);

    // It takes the beat from a wheel, or the two could take turns and the wheels would never be seen.
    const bool blinks_off = blinks(player) && Node(model.wheels[FrontLeft])->flags & node_disabled;
    if (player.hidden || blinks_off) node_set_flags(model.body, SetFlags::Disable, 0);
    node_chain_set_word3c(body.car, colour_of(body.car));
}

GAME_STAND_IN(0x80091874, void, car_part_child_callback)(GameObject& carried, s16 active)
{
    if (!active) return retire_car_part(carried, SetFlags::Node);
    const Node wing = players[carried.car].objects[WingObjects + carried.data].node;
    // The wing's hiding flags start at bit 8, so inverted and shifted they are the views that show
    // it. With bit 9 set, the carried part is hidden in view 1 too. Without a wing it is hidden
    // everywhere.
    show_in(wing ? ~wing->flags >> 8 : 0, carried.node);
}

}
