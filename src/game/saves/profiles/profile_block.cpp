/*
 * Keeps the checksums of a profile's sections in step with their data and marks changed sections
 * for writing. The other routines here only choose a section, from a track or a kind of series,
 * and leave the work to seal. Whoever changes the block directly must call one of them afterwards.
 */
#include "game/saves/profiles/profile_block.h"

#include "game/core/race_rules.h"
#include "game/saves/paks/notes.h"

namespace game {

GAME_ROUTINE(0x800B466C, u32, save_checksum)(Ptr<u8> first, u32 size)
{
    u32 sum = 0;
    for (u32 i = 0; i < size; ++i) {
        const u32 byte = first[i];
        // The low three bits of a byte choose what it does to the sum, so the order of the bytes
        // matters. The bytes 6, 3, 8 give 6, then 6 ^ 3 = 5, then 5 - 8, which wraps to
        // 0xFFFFFFFD.
        switch (byte & 7) {
        case 0: sum -= byte; break;
        case 1: sum |= byte; break;
        case 2: sum &= byte; break;
        case 3: sum ^= byte; break;
        case 4: sum *= byte; break;
        case 5: sum /= byte; break;
        default: sum += byte;
        }
    }
    return sum;
}

void seal(ProfileReference profile, const ProfileSection& section)
{
    if (!block_of(profile)) return;
    // The sum doesn't cover itself. For race_section it stands at 0x48 and covers the 16 bytes
    // from 0x4C, and 20 bytes are marked.
    const Ptr<u8> start = block_of(profile) + section.checksum;
    *start.as<u32>() = save_checksum(start + 4, section.size);
    mark_save_dirty((*profile)->note, start, 4 + section.size);
}

GAME_ROUTINE(0x800CD8EC, void, seal_record)(ProfileReference profile, s32 track)
{
    // The tests below climb through the track numbers, so their order matters. Backward circuits
    // have their records behind the forward ones: with 19 tracks, track 21 is course circuits + 2.
    if (track < 0 || track >= track_count + circuits) return;
    if (track < circuits) seal(profile, course_record_section(u32(track)));
    else if (track < first_trick_track) seal(profile, battle_record_section(u32(track - first_battle_track)));
    else if (track < obstacle_track) seal(profile, trick_record_section(u32(track - first_trick_track)));
    else if (track == obstacle_track) seal(profile, obstacle_record_section);
    else seal(profile, course_record_section(u32(track - track_count + circuits)));
}

GAME_ROUTINE(0x800CD798, void, sync_profile_entry)(ProfileReference profile, s32 track)
{
    if (track >= first_trick_track && track < obstacle_track) return seal_record(profile, track);
    // Either way leads to the same pair: tracks 2 and 21 both seal 2 and 21. Battle arenas and the
    // obstacle track fail the range test and are left alone.
    const s32 circuit = track >= track_count ? track - track_count : track;
    if (circuit < 0 || circuit >= circuits) return;
    for (const s32 way : {circuit, track_count + circuit}) seal_record(profile, way);
}

GAME_ROUTINE(0x800CD6E0, void, store_profile_entry28)(ProfileReference profile, s32 kind)
{
    seal(profile, series_result_section(u32(kind)));
}

GAME_ROUTINE(0x800CD748, void, store_profile_entry76)(ProfileReference profile) { seal(profile, series_section); }

void store_byte(ProfileReference profile, const ProfileSection& section, u32 place, s32 value)
{
    const Ptr<u8> block = block_of(profile);
    // Compared as a byte, since only the low eight bits are stored: 261 equals a stored 5.
    if (!block || block[section.data() + place] == u8(value)) return;
    block[section.data() + place] = value;
    seal(profile, section);
}

}
