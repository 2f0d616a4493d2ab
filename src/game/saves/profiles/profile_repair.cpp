/*
 * Walks through a loaded block section by section, compares the checksums, and renews and seals
 * those sections that fail. repair_if_damaged first only looks, and runs the same walk with
 * repairs if something was wrong. Each entry of the table brings its own way to renew, so a bad
 * section costs no more than its own contents.
 */
#include "game/saves/profiles/profile_repair.h"

#include "game/core/race_rules.h"
#include "game/core/series.h"
#include "game/library/memory.h"
#include "game/saves/paks/notes.h"
#include "game/saves/profiles/profile_block.h"
#include "game/saves/profiles/profile_cars.h"
#include "game/saves/profiles/profile_settings.h"
#include "game/vehicle/car.h"

namespace game {

namespace {

// Sections of one kind, one behind the other.
struct Sections {
    // Number 0 of the row; the others follow it at equal steps.
    ProfileSection first;
    u32 count;
    void (*renew)(ProfileReference profile, const ProfileSection& section, u32 number);
};

}

// For the head: its bytes stay and only the checksum is made again, so the name and the identity
// are not wiped.
static void keep(ProfileReference, const ProfileSection&, u32) {}

static void clear(ProfileReference profile, const ProfileSection& section, u32)
{
    game_memset(block_of(profile) + section.data(), 0, section.size);
}

// With the cleared settings that the game leaves here, a race would have no laps.
template <s32 track> static void renew_track_settings(ProfileReference profile, const ProfileSection& section, u32)
{
    clear(profile, section, 0);
    // store_save_setting finds its section by the selected track, so a track of this kind is put
    // in for the loop and the real one is restored after it.
    const u8 selected = std::exchange<u8>(selected_track, track);
    // The values are those that hold now, not the defaults. Settings that this kind of track lacks
    // are passed over by the store.
    for (u8 i = general_settings; i < setting_count; ++i) store_save_setting(profile, Setting(i), settings[i]);
    selected_track = selected;
}

// As the game does: the records of the circuits that are driven backwards are not checked.
constexpr Sections checked[] = {
    {head_section, 1, keep},
    {general_section, 1, [](ProfileReference profile, const ProfileSection&, u32) { give_settings(profile); }},
    {controls_section, 1, [](ProfileReference profile, const ProfileSection&, u32) { reset_controls(profile); }},
    {race_section, 1, renew_track_settings<0>},
    {battle_section, 1, renew_track_settings<first_battle_track>},
    {trick_section, 1, renew_track_settings<first_trick_track>},
    {obstacle_section, 1, renew_track_settings<obstacle_track>},
    {course_record_section(0), circuits, clear},
    {trick_record_section(0), obstacle_track - first_trick_track, clear},
    {battle_record_section(0), first_trick_track - first_battle_track, clear},
    {obstacle_record_section, 1, clear},
    {series_result_section(0), series_kinds, clear},
    {series_section, 1, clear},
    {car_section(0), car_types,
     [](ProfileReference profile, const ProfileSection&, u32 type) { write_default_record_entries(profile, type); }},
};

static bool is_sound(Ptr<u8> block, const ProfileSection& section)
{
    return *(block + section.checksum).as<u32>() == save_checksum(block + section.data(), section.size);
}

GAME_ROUTINE(0x800C7818, bool, validate_save_blocks, fp, stack + 4)(ProfileReference profile, s32 repairs)
{
    bool is_damaged = block_of(profile)[profile_version_place] != profile_version;
    if (is_damaged && repairs) {
        (*profile)->block = nullptr;
        delete_pak_note((*profile)->note);
        return false;
    }
    for (const auto& [first, count, renew] : checked)
        for (u32 i = 0; i < count; ++i) {
            // A checksum of four bytes stands before the data. If the first is at 100 with 12
            // bytes of data, number 2 is at 100 + 2 * 16 = 132.
            const ProfileSection section{first.checksum + i * (4 + first.size), first.size};
            if (is_sound(block_of(profile), section)) continue;
            is_damaged = true;
            if (!repairs) continue;
            renew(profile, section, i);
            // Only after renewing, since the checksum must match the new contents.
            seal(profile, section);
        }
    return is_damaged;
}

bool repair_if_damaged(ProfileReference profile)
{
    // A sound profile gets no from the first call and is done. A damaged one gets yes twice, the
    // second meaning that it was repaired. One of another version gets yes, then no, as it has
    // been deleted.
    return !validate_save_blocks(profile, false) || validate_save_blocks(profile, true);
}

}
