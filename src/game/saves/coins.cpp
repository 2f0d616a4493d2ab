#include "game/saves/coins.h"

#include "game/core/race_rules.h"
#include "game/saves/paks.h"

namespace game {

constexpr s32 coin_count = 16;
constexpr s32 circuit_count = 6, first_trick_track = 14, trick_track_count = 4;

// In a profile's data.
constexpr s32 circuit_coins = 0xE8, circuit_record_size = 96, trick_coins = 0x548, trick_record_size = 64;

GAME_ROUTINE(0x800B78A4, s32, count_set_bits)(u32 mask, u8 lowest_bits)
{
    return std::popcount(lowest_bits < 32 ? mask & ((1u << lowest_bits) - 1) : mask);
}

GAME_ROUTINE(0x800B78F0, s32, count_track_mask_bits)(s32 player, Coins kind)
{
    const s32 track = selected_track, trick_track = track - first_trick_track;
    const bool is_circuit = track < circuit_count;
    if (!is_circuit && (trick_track < 0 || trick_track >= trick_track_count)) return 0;

    PlayerInputRecord& input = player_inputs[player];
    if (!input.save_profile) input.save_profile = address_of(default_profiles[input.profile]);
    const Ptr<Profile> profile = *input.save_profile;
    if (!profile) return 0;
    if (!profile->block) return coin_count;  // As the game does: whichever kind is asked for.

    const s32 place = is_circuit ? circuit_coins + circuit_record_size * track : trick_coins + trick_record_size * trick_track;
    const u16 found = *(*profile->block + place).as<u16>();
    return count_set_bits(kind == Coins::All ? found : found & (kind == Coins::Gold ? 0xFF00 : 0x00FF), coin_count);
}

}
