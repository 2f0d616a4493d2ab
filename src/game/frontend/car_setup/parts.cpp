/*
 * Puts models of the chosen parts on a single player's car and takes them off again.
 * update_part_display either hides them or hangs them below a root node that shares the body's
 * transform, where show_part loads, places and lights each one. Hidden parts keep their nodes and
 * models until remove_parts frees them.
 */
#include "game/frontend/car_setup/parts.h"

#include "game/frontend/car_setup/options.h"
#include "game/library/format.h"
#include "game/library/rotations.h"
#include "game/race/car_look/models.h"
#include "game/race/course/hierarchy.h"
#include "game/text/text_style.h"

namespace game::frontend::car_setup {

constexpr s32 none = -1;

// Of the parts between the second and the last, in turn.
constexpr s32 first_on_wheel = 2;
constexpr s32 wheels_of_parts[]{FrontLeft, FrontRight, RearRight, RearLeft};

static const CarModelRecord& car_of(s32 player) { return car_models[car_types * player + chosen_cars[player]]; }
static Node root() { return Node{s16(part_root)}; }

bool shows_parts(s32 player) { return !is_ready[player] && is_part(chosen_option(player)); }

GAME_ROUTINE(0x8039ED20, void, set_car_model_tint)(s32 around_parts)
{
    const CarModelRecord& car = car_of(0);
    if (!car.body.number) return;
    for (const Node node : {car.body, car.bonnet, car.skin, car.wheels[0], car.wheels[1], car.wheels[2], car.wheels[3]})
        node_set_word3c(node, around_parts == 1 ? colour_around_parts : colour_without_parts);
}

static void free_part(Part& part)
{
    if (part.node) node_free(part.node);
    part.node = Node();
    // With no model noted, the next show_part is bound to load one, since the numbers it compares
    // start at 0.
    part.model = none;
}

static void take_model(Part& part, s32 kind, s32 model)
{
    free_part(part);
    const Local<u8> name(32);
    game_sprintf(name, part_name_formats[kind], model + 1);
    // The node starts hidden in all views; show_part then clears the flag for the player's own.
    part.node = node_alloc_short(find_model(name), address_of(part.transform), {}, node_hidden_in(all_views));
    part.model = model;
}

static void place_part(s32 number, const CarModelRecord& car, f32 scale)
{
    NodeTransform& transform = parts[number].transform;
    const bool on_wheel = number >= first_on_wheel && number < part_count - 1;
    // Parts 2 to 9 go round the four wheels twice: part 7 gives (7 - 2) % 4 = 1, the front right.
    const s32 wheel = on_wheel ? wheels_of_parts[(number - first_on_wheel) % 4] : none;
    // The transform is built anew in each call, so the scaling below does not pile up.
    transform = on_wheel ? *node_get_transform(car.wheels[wheel]) : NodeTransform{initial_rotation, {0, part_throb, 0}};
    mat3_scale(transform.rotation, transform.rotation, scale);
    if (wheel == FrontLeft || wheel == RearLeft) mat3_rotate_y(left_part_turns[wheel == RearLeft], transform.rotation);
}

static void show_part(s32 player, s32 number)
{
    Part& part = parts[number];
    const s32 kind = kinds_of_parts[number];
    // As an unsigned number a negative kind becomes huge, so one comparison refuses it along with
    // those past the table.
    if (u32(kind) >= std::size(part_kinds)) return free_part(part);
    const auto [option, models] = part_kinds[kind];
    // Several values share a model: engine 7 of nine shows 7 % 5 = 2. The model is exchanged just
    // when that number changes, not with every value.
    if (const s32 model = value_of(player, option) % models; model != part.model) take_model(part, kind, model);

    const bool chosen = option == chosen_option(player);
    place_part(number, car_of(player), chosen ? 1 + text_pulse * part_throb : 1);
    node_reparent(part.node, root());
    node_clear_flags(part.node, ClearFlags::Node, 1u << player);
    node_set_lights(part.node, 1, address_of(part_lights[chosen]));
}

// The light stays where it is while the car turns.
static void aim_lights(const Mat3& car)
{
    part_lights[1].ambient[0] = truncate(text_pulse * 255);
    // The direction is turned into the car's axes, then cut to whole tenths for the light, so 0.57
    // becomes 5.
    const Vec3 direction = into_axes(light_direction, car);
    for (PartLight& light : part_lights)
        for (s32 i = 0; const f32 length : {direction.x, direction.y, direction.z})
            light.direction[i++] = truncate(length * 10);
}

GAME_ROUTINE(0x8039E444, void, update_part_display)(s32 player)
{
    if (!has_whole_screen()) return;
    const CarModelRecord& car = car_of(player);
    if (!shows_parts(player) || !car.body.number) {
        for (const Part& part : parts) {
            node_set_flags(part.node, SetFlags::Node, all_views);
            node_reparent(part.node, {});
        }
        return;
    }
    const Ptr<NodeTransform> transform = node_get_transform(car.body);
    if (!root()) part_root = node_alloc_in_views(find_model(part_root_model), transform, all_views, {}, 0).number;
    node_set_flags(root(), SetFlags::Node, all_views);
    // The root uses the body's own transform, so the parts follow the car. It is set again in each
    // call, as another car may have been chosen.
    root()->transform = transform;
    aim_lights(transform->rotation);
    for (s32 number = 0; number < part_count; ++number) show_part(player, number);
}

void remove_parts()
{
    // The parts go before the root that they hang from. Once part_root is back at none, the next
    // display allocates a new one.
    for (Part& part : parts) free_part(part);
    if (root()) node_free(root());
    part_root = none;
}

}
