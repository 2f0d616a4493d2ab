#include "game/battle/shots/damage.h"

#include "game/battle/powers.h"
#include "game/battle/shots/shot_looks.h"
#include "game/library/maths.h"
#include "game/race/upwards.h"
#include "game/vehicle/placement.h"
#include "game/vehicle/upwards.h"

#include <cmath>

namespace game::battle {

GAME_ROUTINE(0x8038D3A4, void, apply_player_damage)(PlayerRecord& attacker, PlayerRecord& victim, s32 damage)
{
    CarRecord& car = cars[victim.car];
    if (car.wrecked || !are_enemies(attacker.car, victim.car)) return;
    if (victim.battle_flags & battle_shield_is_full) damage = truncate(damage_rules->share_past_shield * f32(damage));
    victim.damage = damage;
    victim.health -= damage;
    if (victim.health > 0) return;

    victim.health = 0;
    post_mode_player_event(attacker.car, victim.car, 1);
    car.wrecked = 1;
}

static bool ram_faces(const PlayerRecord& player, const Vec3& direction, f32 angle)
{
    if (player.weapon != weapon::ram) return false;
    const Vec3 way = into_axes(direction, player.orientation);
    return std::abs(fast_atan2f(way.x, way.z)) < angle;
}

GAME_ROUTINE(0x8038D798, void, apply_splash_damage)
(const Vec3& centre, const Vec3& from, s32 attacker, f32 squared_radius, s32 most_damage)
{
    for (PlayerRecord& victim : fighters()) {
        const Vec3 way = centre - victim.position;
        if (!is_fighting(victim) || !(dot(way, way) < squared_radius)) continue;
        const f32 nearness = (squared_radius - dot(way, way)) / squared_radius;
        f32 damage = nearness * nearness * f32(most_damage);
        if (ram_faces(victim, from - centre, damage_rules->ram_angle_for_splash)) damage *= damage_rules->splash_share_past_ram;
        apply_player_damage(players[attacker], victim, truncate(damage));
    }
}

static bool stands_in_way(const PlayerRecord& player, const ModeShot& shot)
{
    return player.car != shot.owner && cars[player.car].scripted_step == -1 && player.collides;
}

// To a shot each car is an upright drum. As the game does: of two on its way the later in the records is hit, not the nearer.
GAME_ROUTINE(0x8038DA78, Ptr<PlayerRecord>, find_shot_car_hit, s1, s2)(ModeShot& shot, const Vec3& start)
{
    constexpr f32 car_height = 3.5f, car_radius = 6.75f, margin = 0.5f;
    const Vec3 way = shot.position - start;
    const f32 squared_way = way.x * way.x + way.z * way.z;
    if (shot.kind == weapon::mine || squared_way < damage_rules->least_squared_way) return nullptr;

    Ptr<PlayerRecord> victim;
    for (PlayerRecord& player : fighters()) {
        if (!stands_in_way(player, shot) || cars[player.car].wrecked) continue;
        const Vec3 to_car = player.position - start;
        const f32 part = (to_car.x * way.x + to_car.z * way.z) / squared_way;
        const Vec3 nearest = start + way * part, miss = nearest - player.position;
        if (!(part >= 0 && part <= 1 && miss.y >= -shot.radius && miss.y <= shot.radius + car_height &&
              std::sqrt(miss.x * miss.x + miss.z * miss.z) <= shot.radius + car_radius - margin))
            continue;
        if (ram_faces(player, start - shot.position, damage_rules->ram_angle_for_shots)) shot.flags |= ModeShot::warded_off;
        shot.position = nearest;
        victim = address_of(player);
    }
    return victim;
}

static void push_away(const PlayerRecord& player, Vec3 direction, f32 share)
{
    vec3_normalize_in_place(direction);
    const Vec3 force = direction * damage_rules->wave_force + Vec3{0, damage_rules->wave_lift, 0};
    const Vec3 push = into_axes(force * share, player.orientation);
    cars[player.car].external_force += push;
    cars[player.car].external_torque += {push.x, 0, push.z};
}

GAME_ROUTINE(0x8038D498, void, apply_ring_damage, s2)(ModeShot& wave)
{
    constexpr f32 near_size = 8, middle_size = 20, radius_by_size = 4;
    const f32 size = Node(wave.visual->node)->scale, radius = radius_by_size * size;
    const auto [damage, push] = size <= near_size     ? std::pair(800, 1.0f)
                                : size <= middle_size ? std::pair(400, damage_rules->middle_wave_push)
                                                      : std::pair(200, 0.5f);
    for (PlayerRecord& victim : fighters()) {
        const Vec3 way = victim.position - wave.visual->transform.position;
        if (!stands_in_way(victim, wave) || wave.cars_hit >> victim.car & 1 || !(dot(way, way) <= radius * radius)) continue;
        wave.cars_hit |= 1 << victim.car;
        apply_player_damage(players[wave.owner], victim, damage);
        push_away(victim, way, push);
    }
}

}
