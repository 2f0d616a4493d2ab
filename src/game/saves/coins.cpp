#include "game/saves/coins.h"

#include "game/core/profiles.h"
#include "game/core/race_rules.h"

namespace game {

constexpr s32 coin_count = 16;

// In a profile's data.
constexpr s32 circuit_coins = 0xE8, circuit_record_size = 96, trick_coins = 0x548, trick_record_size = 64;

GAME_ROUTINE(0x800B78A4, s32, count_set_bits)(u32 mask, u8 lowest_bits)
{
    return std::popcount(lowest_bits < 32 ? mask & ((1u << lowest_bits) - 1) : mask);
}

GAME_ROUTINE(0x800B78F0, s32, count_track_mask_bits)(s32 player, Coins kind)
{
    const s32 track = selected_track;
    const bool is_circuit = track < circuits;
    if (!is_circuit && (track < first_trick_track || track >= obstacle_track)) return 0;
    const Ptr<u8> block = block_of(profile_of(player_inputs[player]));
    if (!block) return coin_count;  // As the game does: whichever kind is asked for.

    const s32 place = is_circuit ? circuit_coins + circuit_record_size * track
                                 : trick_coins + trick_record_size * (track - first_trick_track);
    const u16 found = *(block + place).as<u16>();
    return count_set_bits(kind == Coins::All ? found : found & (kind == Coins::Gold ? 0xFF00 : 0x00FF), coin_count);
}

}
