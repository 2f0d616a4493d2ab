/*
 * Reads and writes the four bytes at the start of a mode's section, and the byte that says which
 * mode was chosen last. Callers that give no mode go through get_profile_class, so the section
 * they touch depends on that byte. A track is stored together with its mode. Without a loaded
 * block, the reads give 0.
 */
#include "game/saves/profiles/profile_choices.h"

#include "game/saves/paks/notes.h"
#include "game/saves/profiles/profile_block.h"

namespace game {

constexpr u32 mode_place = 71;                                                           // in the block, under no checksum
constexpr u32 track_place = 0, car_place = 1, transmission_place = 2, camera_place = 3;  // in a mode's section

static const ProfileSection& section_of(s32 mode)
{
    // A series, like a number that is no mode at all, falls to the race section.
    switch (RaceMode(mode)) {
    case RaceMode::Tricks: return trick_section;
    case RaceMode::Obstacles: return obstacle_section;
    case RaceMode::Battle: return battle_section;
    default: return race_section;
    }
}

static s32 read(ProfileReference profile, s32 mode, u32 place)
{
    return block_of(profile) ? s32(block_of(profile)[section_of(mode).data() + place]) : 0;
}

static s32 read(ProfileReference profile, u32 place) { return read(profile, get_profile_class(profile), place); }

static void store(ProfileReference profile, u32 place, u8 value)
{
    const s32 mode = get_profile_class(profile);
    // A mode beyond the last one would be sent to the race section and overwrite its choices, so
    // such a store is dropped. A read still falls back there.
    if (RaceMode(mode) <= RaceMode::Battle) store_byte(profile, section_of(mode), place, value);
}

GAME_ROUTINE(0x800CDED8, s32, get_profile_class)(ProfileReference profile)
{
    return block_of(profile) ? s32(block_of(profile)[mode_place]) : 0;
}

GAME_ROUTINE(0x800CDA90, void, set_profile_class)(ProfileReference profile, u8 mode)
{
    // Choosing the same mode again marks nothing for writing.
    if (!block_of(profile) || get_profile_class(profile) == mode) return;
    block_of(profile)[mode_place] = mode;
    // With no checksum to renew, the byte is written directly and only that one byte is marked.
    mark_save_dirty((*profile)->note, block_of(profile) + mode_place, 1);
}

GAME_ROUTINE(0x800CDAE0, void, store_record_field)(ProfileReference profile, u8 mode, u8 track)
{
    // A refused mode leaves both the stored track and the chosen mode as they were.
    if (RaceMode(mode) == RaceMode::Series || RaceMode(mode) > RaceMode::Battle) return;
    store_byte(profile, section_of(mode), track_place, track);
    set_profile_class(profile, mode);
}

GAME_ROUTINE(0x800CDC3C, s32, get_class_byte0)(ProfileReference profile, u8 mode) { return read(profile, mode, track_place); }
GAME_ROUTINE(0x800CDE88, s32, get_class_byte1)(ProfileReference profile) { return read(profile, car_place); }
GAME_ROUTINE(0x800CDDE8, s32, select_record_by_class)(ProfileReference profile) { return read(profile, transmission_place); }
GAME_ROUTINE(0x800CDE38, s32, get_class_byte3)(ProfileReference profile) { return read(profile, camera_place); }

GAME_ROUTINE(0x800CCA04, void, set_class_byte1)(ProfileReference profile, u8 type) { store(profile, car_place, type); }
GAME_ROUTINE(0x800CDCAC, void, set_class_byte2)(ProfileReference profile, u8 kind) { store(profile, transmission_place, kind); }
GAME_ROUTINE(0x800CC8C8, void, set_class_byte3)(ProfileReference profile, u8 camera) { store(profile, camera_place, camera); }

}
