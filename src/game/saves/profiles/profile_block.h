// The data of a profile, as they stand on a pak: sections, each behind its checksum.
#pragma once

#include "game/core/profiles.h"

namespace game {

constexpr u32 profile_size = 2064;

struct ProfileSection {
    u32 checksum;  // where that stands; the data follow
    u32 size;

    u32 data() const { return checksum + 4; }
};

constexpr u32 profile_version_place = 12, profile_version = 16;

constexpr ProfileSection head_section{0x00, 24};
constexpr ProfileSection general_section{0x1C, 21}, controls_section{0x38, 11};
constexpr ProfileSection race_section{0x48, 16}, battle_section{0x5C, 12}, trick_section{0x6C, 16}, obstacle_section{0x80, 8};
constexpr ProfileSection course_record_section(u32 course) { return {0x8C + 96 * course, 92}; }
constexpr ProfileSection trick_record_section(u32 arena) { return {0x50C + 64 * arena, 60}; }
constexpr ProfileSection battle_record_section(u32 arena) { return {0x60C + 12 * arena, 8}; }
constexpr ProfileSection obstacle_record_section{0x66C, 20};
constexpr ProfileSection series_result_section(u32 kind) { return {0x684 + 28 * kind, 24}; }
constexpr ProfileSection series_section{0x6F4, 72};
constexpr ProfileSection car_section(u32 type) { return {0x740 + 16 * type, 12}; }

extern Routine<u32(Ptr<u8> first, u32 size)> save_checksum;

// After a change: the section gets its checksum, and is written to the pak in time. Nothing for a profile that is not loaded.
void seal(ProfileReference profile, const ProfileSection& section);

// The same for the record of a track (from 19 on: backwards), for the results of a kind of series, and for the series itself.
extern Routine<void(ProfileReference profile, s32 track)> seal_record;
extern Routine<void(ProfileReference profile, s32 track)> sync_profile_entry;  // for both ways of a circuit
extern Routine<void(ProfileReference profile, s32 kind)> store_profile_entry28;
extern Routine<void(ProfileReference profile)> store_profile_entry76;

// Does nothing when the byte has this value already, or the profile is not loaded.
void store_byte(ProfileReference profile, const ProfileSection& section, u32 place, s32 value);

}
