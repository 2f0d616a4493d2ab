// The two race kinds whose code comes in an overlay of its own, and what all its parts need.
#pragma once

#include "game/core/race_rules.h"
#include "game/library/pools.h"
#include "game/scene/nodes.h"
#include "game/vehicle/player.h"
#include "game/vehicle/weapons.h"

namespace game::battle {

constexpr Section section = Section::Battle;

constexpr s32 most_fighters = 4;

constexpr u32 loose_node = 0x40000;  // an option that only the cartridge's own drawing knows

inline std::span<PlayerRecord> fighters() { return {players.begin(), std::size_t(std::max<s32>(car_count, 0))}; }

inline bool is_fighting(const PlayerRecord& player)
{
    return !cars[player.car].wrecked && player.collides && player.race_state == RaceState::Races;
}

inline bool are_enemies(s32 car, s32 other) { return car != other && car_teams[car] != car_teams[other]; }

inline Vec3 place_on(const PlayerRecord& player, const Vec3& offset)
{
    const auto& [right, up, forward] = player.orientation;
    return player.position + forward * offset.z + up * offset.y + right * offset.x;
}

// Frees the node that a word or halfword names, if any.
void remove_node(auto& place)
{
    if (const Node node = place) node_free(node);
    place = Node();
}

template <class T, std::size_t count> void set_up_pool(Pool& pool, const Global<T[count]>& room)
{
    pool_setup(pool, address_of(room), sizeof(T), count, false);
}

// The visit may release its record.
template <class T> void for_each_in(const Pool& pool, void (*visit)(T&))
{
    for (Ptr<T> record = pool.active.as<T>(); record;) visit(*std::exchange(record, record->next));
}

}
