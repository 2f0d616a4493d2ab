#include "game/battle/shots/mounts.h"

#include "game/battle/looks.h"
#include "game/battle/shots/firing.h"
#include "game/core/clock.h"
#include "game/library/maths.h"
#include "game/library/rotations.h"
#include "game/race/car_look/models.h"
#include "game/race/car_look/objects.h"
#include "game/race/car_look/parts.h"
#include "game/race/car_look/shadows.h"
#include "game/race/upwards.h"
#include "game/scene/model_handles.h"
#include "game/scene/models.h"

namespace game::battle {

namespace {

// A core, and four tongues that are turned and stretched by chance.
struct Flash {
    NodeWord nodes[flash_parts];
    NodeTransform transforms[flash_parts];
};

struct GunFlash {
    Flash flash;
    s32 burns;
    f32 seconds;
};
static_assert(sizeof(GunFlash) == 268);

struct CannonFlash {
    Flash flash;
    NodeWord smoke;
    NodeTransform smoke_transform;
    Small<s8> smoke_step, smoke_image;
    Small<s16> burns;
    f32 smoke_scale, smoke_seconds_left;
    f32 seconds;
};
static_assert(sizeof(CannonFlash) == 328);

}

constexpr Global<s8[most_fighters]> shown_weapons{0x80399118};
constexpr Global<GunFlash[most_fighters]> gun_flashes{0x80399120};
constexpr Global<CannonFlash[most_fighters]> cannon_flashes{0x80399550};

constexpr s8 nothing_shown = weapon::count, no_smoke = -1;

extern Routine<UpdateObject> car_process;
extern Routine<void(s16 car)> free_kind0_flash_nodes, free_kind1_flash_nodes;

static Ptr<Vec3> place_of(s32 kind, s32 car) { return address_of(weapon_places[kind][cars[car].type]); }

// The body may lean, so this follows its node and not the player's record.
static NodeTransform on_weapon(s32 car, const Vec3& from_weapon)
{
    const auto& [axes, position] = *node_get_transform(car_models[car].body);
    const Vec3 offset = *place_of(players[car].weapon, car) + from_weapon;
    return {axes, position + axes.right * offset.x + axes.up * offset.y + axes.forward * offset.z};
}

static void show(Node node, const PlayerRecord& player)
{
    node_clear_flags(node, ClearFlags::Node, all_views);
    if (player.view >= 0 && is_seen_from_inside(player)) node_set_flags(node, SetFlags::Node, 1u << player.view);
}

static void hide(Node node) { node_set_flags(node, SetFlags::Subtree, all_views); }

static bool has_just_fired(const PlayerRecord& player) { return player.flash_frames >= frames_of_flash - 1; }

static Node build_part(s32 model, NodeTransform& transform, const NodeTransform& place, u32 colour)
{
    transform = place;
    const Node node = node_alloc_short(effect_models[model], address_of(transform), {}, loose_node | node_coloured);
    node_set_word3c(node, colour);
    hide(node);
    return node;
}

static void build_flash(Flash& flash, const NodeTransform& place, u32 colour)
{
    for (s32 part = 0; part < flash_parts; ++part) flash.nodes[part] = build_part(part, flash.transforms[part], place, colour);
}

static void burn_down(auto& record, f32 most_seconds)
{
    if (!record.burns || (record.seconds += clock_frame_seconds) < most_seconds) return;
    record.burns = false;
    for (const Node part : record.flash.nodes) hide(part);
}

static void light(auto& record, const PlayerRecord& player)
{
    record.burns = true;
    record.seconds = 0;
    show(record.flash.nodes[0], player);
}

static void show_tongue(Flash& flash, s32 part, f32 turn, f32 scale, const PlayerRecord& player)
{
    Mat3& axes = flash.transforms[part].rotation;
    mat3_rotate_z(turn, axes);
    mat3_scale(axes, axes, scale);
    show(flash.nodes[part], player);
}

static void update_gun(s32 car)
{
    constexpr s32 tongues = flash_parts - 1;
    constexpr f32 turn_range = 0.5f, scale_range = 0.75f;
    GunFlash& gun = gun_flashes[car];
    const PlayerRecord& player = players[car];
    std::ranges::fill(gun.flash.transforms, on_weapon(car, flash_rules->gun_place));
    burn_down(gun, flash_rules->gun_seconds);
    if (!has_just_fired(player)) return;

    light(gun, player);
    s32 tongue = truncate(random_float(tongues));
    const f32 turn = random_float(turn_range);
    for (const f32 least_scale : flash_rules->least_gun_scales)
        show_tongue(gun.flash, 1 + tongue++ % tongues, turn, least_scale + random_float(scale_range), player);
}

static f32 some_smoke_scale() { return 1.5f + random_float(1.5f); }

static void show_smoke_image(const CannonFlash& cannon, s32 image)
{
    node_set_param(cannon.smoke, image_header(smoke_images[image]), all_slots);
}

static void step_smoke(CannonFlash& cannon)
{
    if (cannon.smoke_step == no_smoke || (cannon.smoke_seconds_left -= clock_frame_seconds) > 0) return;
    cannon.smoke_seconds_left = flash_rules->smoke_step_seconds;
    cannon.smoke_step += 1;
    if (cannon.smoke_step < smoke_steps) {
        cannon.smoke_image = (cannon.smoke_image + 1) % smoke_steps;
        show_smoke_image(cannon, cannon.smoke_image);
    } else {
        hide(cannon.smoke);
        cannon.smoke_step = no_smoke;
    }
}

static void fire_cannon(CannonFlash& cannon, const PlayerRecord& player)
{
    constexpr f32 turn_range = 1.25f, least_turn = -0.5f, scale_range = 0.25f;
    cannon.smoke_scale = some_smoke_scale();
    cannon.smoke_seconds_left = flash_rules->first_smoke_seconds;
    cannon.smoke_step = 0;
    cannon.smoke_image = truncate(random_float(smoke_steps));
    show_smoke_image(cannon, 0);
    show(cannon.smoke, player);

    light(cannon, player);
    for (s32 part = 1; part < flash_parts; ++part) {
        const f32 turn = random_float(turn_range) + least_turn;
        show_tongue(cannon.flash, part, turn, flash_rules->least_cannon_scale + random_float(scale_range), player);
    }
}

static void update_cannon(s32 car)
{
    CannonFlash& cannon = cannon_flashes[car];
    cannon.smoke_transform = on_weapon(car, flash_rules->cannon_place);
    std::ranges::fill(cannon.flash.transforms, cannon.smoke_transform);
    step_smoke(cannon);
    burn_down(cannon, flash_rules->cannon_seconds);
    if (has_just_fired(players[car])) fire_cannon(cannon, players[car]);
    mat3_scale(cannon.smoke_transform.rotation, cannon.smoke_transform.rotation, cannon.smoke_scale);
}

static void build_cannon(s32 car)
{
    CannonFlash& cannon = cannon_flashes[car];
    const NodeTransform place = on_weapon(car, flash_rules->first_cannon_place);
    build_flash(cannon.flash, place, flash_colour);
    cannon.smoke = build_part(smoke_model, cannon.smoke_transform, place, flash_colour);
    cannon.smoke_step = no_smoke;
    cannon.smoke_seconds_left = 0;
    cannon.smoke_scale = some_smoke_scale();
}

static void build_gun(s32 car)
{
    constexpr u32 yellow = 0xFFFF2B00;
    build_flash(gun_flashes[car].flash, on_weapon(car, flash_rules->first_gun_place), with_alpha(yellow, u8(flash_colour)));
}

GAME_ROUTINE(0x8038A95C, void, free_kind0_flash_nodes, s4)(s16 car)
{
    CannonFlash& cannon = cannon_flashes[car];
    for (NodeWord& part : cannon.flash.nodes) remove_node(part);
    remove_node(cannon.smoke);
    cannon.smoke_step = no_smoke;
}

GAME_ROUTINE(0x8038AA14, void, free_kind1_flash_nodes)(s16 car)
{
    for (NodeWord& part : gun_flashes[car].flash.nodes) remove_node(part);
}

void clear_mount(s32 car)
{
    if (shown_weapons[car] == weapon::cannon) free_kind0_flash_nodes(car);
    if (shown_weapons[car] == weapon::machine_gun) free_kind1_flash_nodes(car);
}

void forget_mount(s32 car) { shown_weapons[car] = nothing_shown; }

static void mount(s32 kind, s32 car)
{
    clear_mount(car);
    shown_weapons[car] = kind;
    if (kind == weapon::pistol) return;
    if (kind == weapon::cannon) build_cannon(car);
    if (kind == weapon::machine_gun) build_gun(car);
    node_set_model(car_models[car].weapon, model_handles[model::weapons + kind]);
    node_set_transform(car_models[car].weapon, place_of(kind, car), nullptr);
}

GAME_ROUTINE(0x8038AA8C, void, car_process)(GameObject& object, s16 goes_on)
{
    const s32 car = object.car;
    if (!goes_on || cars[car].wrecked) {
        clear_mount(car);
        drop_weapon(car);
        return node_set_flags(object.node, SetFlags::Disable, all_views);
    }
    const PlayerRecord& player = players[car];
    node_set_word3c(car_models[car].weapon, as_faint_as(player, player.colour));
    if (player.weapon == weapon::pistol) node_set_flags(object.node, SetFlags::Node, all_views);
    else show(object.node, player);

    if (player.weapon != shown_weapons[car]) mount(player.weapon, car);
    if (player.weapon == weapon::machine_gun) update_gun(car);
    if (player.weapon == weapon::cannon) update_cannon(car);
}

GAME_ROUTINE(0x8038C910, void, start_car_process)(s16 car)
{
    if (players[car].objects[WeaponObject].node) return;
    GameObject& object = give_object(car, WeaponObject, car_process);
    object.detail = 0;
    object.time = clock_timer_seconds;

    constexpr s32 first_kind = weapon::machine_gun;
    CarModelRecord& model = car_models[car];
    object.node = node_alloc_with_transform(model_handles[model::weapons + first_kind], all_views, model.body, node_coloured,
                                            car, shared_transform, true);
    model.weapon = object.node;
    node_set_transform(object.node, place_of(first_kind, car), nullptr);
}

}
