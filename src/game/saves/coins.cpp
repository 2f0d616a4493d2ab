/*
 * Keeps the found coins of a track as bits of one 16-bit mask in the player's profile records.
 * Tests, sets and counts pick the mask by the selected track, so their answers hold for that track
 * alone. Demo races and tracks without coins have no mask to test or set: there a test says found
 * and a set does nothing.
 */
#include "game/saves/coins.h"

#include "game/core/game_state.h"
#include "game/saves/profiles/profile_block.h"
#include "game/saves/records.h"

namespace game {

constexpr s32 coin_count = 16;

static bool is_circuit() { return selected_track < circuits; }
static bool has_coins() { return is_circuit() || (selected_track >= first_trick_track && selected_track < obstacle_track); }

// Only for tracks that pass has_coins(); the index into the tricks would be wrong for others.
static Small<u16>& coins_in(ProfileRecords& records)
{
    return is_circuit() ? records.courses[selected_track].coins : records.tricks[selected_track - first_trick_track].coins;
}

// Null where none can be found.
static Ptr<ProfileRecords> collection_of(s32 player)
{
    return has_coins() && !is_demo_race() ? records_of(profile_of(player_inputs[player])) : nullptr;
}

GAME_ROUTINE(0x800F7A98, s32, profile_item_bit_test)(s32 player, s32 bit)
{
    const Ptr<ProfileRecords> records = collection_of(player);
    // The answer is the bit itself and not 1: a found coin 9 gives 0x200.
    return records ? coins_in(*records) & 1 << (bit & 31) : 1;
}

GAME_ROUTINE(0x800F7C20, void, set_profile_course_bit)(s32 player, s32 bit)
{
    const Ptr<ProfileRecords> records = collection_of(player);
    if (!records) return;
    coins_in(*records) |= 1 << (bit & 31);
    // A circuit has a second course record, circuits places further on, that gets the same bit.
    // Reads use the first.
    if (is_circuit()) records->courses[circuits + selected_track].coins |= 1 << (bit & 31);
    sync_profile_entry(player_inputs[player].save_profile, selected_track);
}

GAME_ROUTINE(0x800B78A4, s32, count_set_bits)(u32 mask, u8 lowest_bits)
{
    // A shift by 32 is undefined, so from 32 on the whole mask counts.
    return std::popcount(lowest_bits < 32 ? mask & ((1u << lowest_bits) - 1) : mask);
}

GAME_ROUTINE(0x800B78F0, s32, count_track_mask_bits)(s32 player, Coins kind)
{
    if (!has_coins()) return 0;
    const Ptr<ProfileRecords> records = records_of(profile_of(player_inputs[player]));
    if (!records) return coin_count;  // As the game does: whichever kind is asked for.
    const u16 found = coins_in(*records);
    // The upper eight bits are gold, the lower eight silver: 0x0301 gives 3 for All, 2 for Gold
    // and 1 for Silver.
    return count_set_bits(kind == Coins::All ? found : found & (kind == Coins::Gold ? 0xFF00 : 0x00FF), coin_count);
}

}
