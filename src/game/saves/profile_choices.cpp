/*
 * Reads and changes what a profile holds for the mode it chose last. Each access first takes the
 * mode from the block, then the section that belongs to it, and adds the place to the start of
 * that section's data.
 */
#include "game/saves/profile_choices.h"

#include "game/core/race_rules.h"
#include "game/saves/profile_block.h"

namespace game {

constexpr u32 mode_place = 71;                           // in the block
constexpr u32 transmission_place = 2, camera_place = 3;  // in a mode's section

// The profile must be loaded, as the mode is read straight from its block.
static RaceMode mode_of(ProfileReference profile) { return RaceMode(u8(block_of(profile)[mode_place])); }

static const ProfileSection& section_of(ProfileReference profile)
{
    switch (mode_of(profile)) {
    case RaceMode::Tricks: return trick_section;
    case RaceMode::Obstacles: return obstacle_section;
    case RaceMode::Battle: return battle_section;
    default: return race_section;
    }
}

static s32 read(ProfileReference profile, u32 place) { return block_of(profile)[section_of(profile).data() + place]; }

GAME_ROUTINE(0x800CDDE8, s32, select_record_by_class)(ProfileReference profile) { return read(profile, transmission_place); }
GAME_ROUTINE(0x800CDE38, s32, get_class_byte3)(ProfileReference profile) { return read(profile, camera_place); }

GAME_ROUTINE(0x800CC8C8, void, set_class_byte3)(ProfileReference profile, u8 camera)
{
    // Relies on the order of the modes. With one beyond Battle nothing is stored, while reading
    // falls back to the race section.
    if (mode_of(profile) <= RaceMode::Battle) store_byte(profile, section_of(profile), camera_place, camera);
}

}
