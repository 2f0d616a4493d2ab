// Coins, weapons and mines. Their twins are some thirty routines, which the cartridge's own table of types names; they share
// with these only the records of objects and what a battle reads of a player.

#include "game/race/stand_in/course_objects.h"

#include "game/core/clock.h"
#include "game/core/race_rules.h"
#include "game/library/rotations.h"
#include "game/race/car_look/bursts.h"
#include "game/race/course/object_sounds.h"
#include "game/race/course/textures.h"
#include "game/race/small_memory.h"
#include "game/race/upwards.h"
#include "game/saves/coins.h"
#include "game/vehicle/progress.h"
#include "game/vehicle/stand_in/car_build.h"
#include "game/vehicle/upwards.h"
#include "game/vehicle/weapons.h"

namespace game {

constexpr f32 turns_a_second = 3;      // in radians
constexpr f32 seconds_to_return = 15;  // of a weapon
constexpr f32 seconds_to_charge = 20;  // of a mine, which then turns faster and destroys
constexpr u32 coin_bits = 15;

static bool is_coin(const SceneObject& object) { return object.type().kind == kind_coin; }
static bool is_mine(const SceneObject& object) { return !is_coin(object) && object.item < first_item; }
static bool is_charged(const SceneObject& mine) { return mine.timer <= 0; }

// Only players take things, and a mine spares its owner's team.
GAME_STAND_IN(0x8010C02C, s32, object_touches_car)(Ptr<void> index, Ptr<void> position, Ptr<void>, u32)
{
    const s32 car = *index.as<s16>();
    const SceneObject& object = *Ptr<SceneObject>(position.address - u32(offsetof(SceneObject, world_position)));
    const Vec3 way = players[car].position - object.world_position;
    if (dot(way, way) > object.size * object.size || !players[car].input || !car_is_in_play(car) || cars[car].wrecked)
        return false;
    return !is_mine(object) || car_teams[car] != car_teams[object.slot];
}

static void put_away(SceneObject& object)
{
    object.state &= ~SceneObject::armed;
    node_set_flags(object.node(), SetFlags::Disable, 0);
}

static bool all_have_coin(u32 bit)
{
    for (s32 player = 0; player < player_count; ++player)
        if (!profile_item_bit_test(player, bit)) return false;
    return true;
}

static void remove_mine(SceneObject& mine)
{
    spawn_burst_effect(address_of(mine.world_position), false, 0.5f, true);
    node_free(mine.node());
    pool_release_entry(scene_objects, address_of(mine));
}

// A mine that finds no place on the list would never go off, so the oldest keeps one free.
static void make_room_for_mine()
{
    if (planted_objects->free) return;
    Ptr<PlantedEntry> oldest = planted_objects->active.as<PlantedEntry>();
    while (oldest->next) oldest = oldest->next;
    remove_mine(*oldest->object);
    pool_release_entry(planted_objects, oldest);
}

static void set_up(SceneObject& object)
{
    if (is_mine(object)) {
        object.timer = seconds_to_charge;
        if (race_mode == RaceMode::Battle) make_room_for_mine();
    }
    if (is_coin(object) && all_have_coin(object.key & coin_bits)) put_away(object);
    if (object.item == item_repair) {
        put_away(object);
        object.state |= SceneObject::spawn_point;
        if (race_mode == RaceMode::Battle) battle::count_pickup_spawn_point();
    }
}

static void give_weapon(s32 car, s32 kind)
{
    constexpr s8 ammunition[] = {20, 120, 4, 4, 3, 10, 6, 2};
    constexpr f32 ram_length = 3;
    players[car].weapon = kind;
    players[car].ammunition = ammunition[kind];
    shape_body(cars[car]);
    if (kind != weapon::ram) return;
    cars[car].corner[FrontLeft].z += ram_length;
    cars[car].corner[FrontRight].z += ram_length;
    cars[car].radius += ram_length;
}

static void give_translucency(PlayerRecord& player)
{
    constexpr s8 fades_out = 1;
    player.battle_flags |= battle_translucent;
    player.translucent_time = 20;
    player.translucent_alpha = 255;
    player.fade_state = fades_out;
    player.fade_time = 1;
}

static void give_shield(PlayerRecord& player)
{
    player.battle_flags = (player.battle_flags & battle_translucent) | battle_shielded | battle_shield_grows;
    player.shield_time = 0;
    player.shield_scale = 0.1f;
}

static void give_item(s32 car, s32 item)
{
    if (item == item_repair) players[car].health = full_health;
    else if (item == item_translucency) give_translucency(players[car]);
    else if (item == item_shield) give_shield(players[car]);
    else give_weapon(car, weapon_of(item));
}

static void explode(SceneObject& mine)
{
    constexpr f32 squared_reach = 900;
    const s32 damage = is_charged(mine) ? full_health : 280;
    battle::apply_player_damage(players[mine.slot], players[mine.fired_by], damage);
    battle::apply_splash_damage(mine.world_position, mine.world_position, mine.slot, squared_reach, damage);
    remove_mine(mine);
}

GAME_STAND_IN(0x8010D3C0, void, run_course_object)(SceneObject& object)
{
    if (!(object.state & SceneObject::fired)) return set_up(object);
    if (is_mine(object)) return explode(object);
    if (is_coin(object)) set_profile_course_bit(object.fired_by, object.key & coin_bits);
    else give_item(object.fired_by, object.item);
    if (!is_coin(object) && !(object.state & SceneObject::spawn_point)) object.timer = seconds_to_return;
    play_object_release_sound(object);
    put_away(object);
}

static void update_object(SceneObject& object)
{
    const f32 haste = is_mine(object) && is_charged(object) ? 3 : 1;
    mat3_rotate_y(haste * turns_a_second * clock_frame_seconds, object.transform.rotation);
    if (object.timer <= 0 || (object.timer -= clock_frame_seconds) > 0) return;
    object.state |= SceneObject::armed;
    node_clear_flags(object.node(), ClearFlags::Node, 0);
}

// Models use the first frame's image, which takes the pixels of each in turn.
static void animate(TextureAnimation& animation)
{
    if ((animation.time_left -= clock_frame_seconds) > 0) return;
    animation.time_left = animation.frame_seconds;
    animation.frame = (animation.frame + 1) % animation.frame_count;
    const AnimationFrame &first = animation.frames[0], &current = animation.frames[animation.frame];
    if (first.image && current.image) first.image->image = current.pixels;
}

GAME_STAND_IN(0x800BD2C8, void, update_course)()
{
    if (!course_has_objects()) return;
    for (auto object = scene_objects->active.as<SceneObject>(); object; object = object->next) update_object(*object);
    for (auto animation = texture_animations[selected_track]; animation && animation->frame_count; ++animation)
        animate(*animation);
}

GAME_STAND_IN(0x800C1A00, void, moving_object_velocity)(s32 number, Vec3& velocity)
{
    velocity = number >= 0 && number < object_frame_count ? object_frames[number].velocity : Vec3{};
}

}
