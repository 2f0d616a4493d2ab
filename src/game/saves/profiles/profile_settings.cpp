#include "game/saves/profiles/profile_settings.h"

#include "game/core/devices/screen.h"
#include "game/core/race_rules.h"
#include "game/library/memory.h"
#include "game/saves/profiles/profile_block.h"
#include "game/saves/profiles/profile_cars.h"
#include "game/text/text_bank.h"
#include "game/vehicle/car.h"

#include <algorithm>

namespace game {

using enum Setting;

namespace {

// The settings follow four bytes on the chosen car.
struct TrackSettings {
    ProfileSection section;
    std::initializer_list<Setting> settings;
};

struct SettingPlace {
    ProfileSection section;
    u32 place;
};

}

constexpr u32 car_bytes = 4;
const TrackSettings race_settings{
    race_section, {Laps, ComputerCars, DriverLevel, CatchUp, Damage, Backwards, Direction, Fog, Wind, FinalWrecks}};
const TrackSettings battle_settings{
    battle_section, {DriverLevel, Direction, Fog, Wind, Setting::BattleGoal, BattlePoints, BattleMinutes, OwnFaults}};
const TrackSettings trick_settings{
    trick_section,
    {DriverLevel, Direction, Fog, Wind, Setting::TrickGoal, TrickVariant, TrickScore, TrickMinutes, TrickWrecks}};
const TrackSettings obstacle_settings{obstacle_section, {DriverLevel, Direction, Fog, Wind}};

extern Routine<void(ProfileReference profile, Setting setting, s8 value)> store_class_a_setting;
extern Routine<s32(ProfileReference profile, Setting setting)> read_class_a_setting;

// Behind the tracks come the circuits once more, driven backwards.
static const TrackSettings& settings_of(s32 track)
{
    if (track < 0 || track == obstacle_track || track >= track_count + circuits) return obstacle_settings;
    if (track < first_battle_track || track >= track_count) return race_settings;
    return track < first_trick_track ? battle_settings : trick_settings;
}

static std::optional<SettingPlace> place_of(Setting setting, const TrackSettings& kept)
{
    if (u8(setting) < general_settings) return SettingPlace{general_section, u8(setting)};
    const auto found = std::ranges::find(kept.settings, setting);
    if (found == kept.settings.end()) return {};
    return SettingPlace{kept.section, car_bytes + u32(found - kept.settings.begin())};
}

static void store(ProfileReference profile, const TrackSettings& kept, Setting setting, s32 value)
{
    if (const auto found = place_of(setting, kept)) store_byte(profile, found->section, found->place, value);
}

static s32 read(ProfileReference profile, const TrackSettings& kept, Setting setting)
{
    const auto found = place_of(setting, kept);
    return found && block_of(profile) ? s8(block_of(profile)[found->section.data() + found->place]) : 0;
}

GAME_ROUTINE(0x800B4818, void, store_save_setting)(ProfileReference profile, Setting setting, s8 value)
{
    store(profile, settings_of(s8(selected_track)), setting, value);
}

GAME_ROUTINE(0x800B4B94, s32, read_save_setting)(ProfileReference profile, Setting setting)
{
    return read(profile, settings_of(s8(selected_track)), setting);
}

GAME_ROUTINE(0x800B4738, void, store_class_a_setting, t0, a0, a2)(ProfileReference profile, Setting setting, s8 value)
{
    store(profile, race_settings, setting, value);
}

GAME_ROUTINE(0x800B4B00, s32, read_class_a_setting)(ProfileReference profile, Setting setting)
{
    return read(profile, race_settings, setting);
}

// A pak can hold any byte, and a switch that is neither on nor off could never be turned off.
static bool can_be_chosen(Setting setting, s32 value)
{
    switch (setting) {
    case ScreenX:
    case ScreenY: return std::abs(value) <= farthest_screen_offset;
    case MusicVolume:
    case EffectVolume: return u32(value) <= loudest_volume;
    case Music: return u32(value) <= menu_music_off;
    case Language: return u32(value) < language_count;
    default: return u32(value) <= 1;
    }
}

// A guest has no language of his own.
void take_settings(ProfileReference profile)
{
    for (u8 i = 0; i < general_settings; ++i) {
        if (Setting(i) == Language && !(*profile)->note) continue;
        const s32 stored = read_save_setting(profile, Setting(i));
        settings[i] = can_be_chosen(Setting(i), stored) ? stored : default_setting_value(Setting(i));
    }
    setting(LanguageChosen) = 1;
    text_bank_request = setting(Language);
    update_text_bank();
    set_screen_offset(setting(ScreenX), setting(ScreenY));
}

GAME_ROUTINE(0x800B4DA4, void, sync_profile_settings)(ProfileReference profile)
{
    if (settings_are_chosen) {
        for (u8 i = 0; i < general_settings; ++i) store_save_setting(profile, Setting(i), settings[i]);
        return;
    }
    settings_are_chosen = 1;
    take_settings(profile);
}

GAME_ROUTINE(0x800CCE5C, void, store_profile_settings)(ProfileReference profile, Ptr<u8> controls)
{
    if (!block_of(profile)) return;
    const Ptr<u8> stored = block_of(profile) + controls_section.data();
    if (game_memcmp(stored, controls, controls_section.size) == 0) return;
    game_memcpy(address_of((*profile)->controls), controls, controls_section.size);
    game_memcpy(stored, controls, controls_section.size);
    seal(profile, controls_section);
}

void reset_controls(ProfileReference profile)
{
    Profile& record = **profile;
    init_default_setting_bytes(address_of(record.controls));
    record.rumble = 1;
    game_memcpy(block_of(profile) + controls_section.data(), address_of(record.controls), controls_section.size);
    seal(profile, controls_section);
}

GAME_ROUTINE(0x800CCCCC, void, init_profile_defaults, s5)(ProfileReference profile)
{
    const Ptr<u8> block = block_of(profile);
    game_memset(*profile, 0, offsetof(Profile, block));
    game_memset(block, 0, profile_size);
    block[profile_version_place] = profile_version;

    reset_controls(profile);
    for (u8 type = 0; type < car_types; ++type) write_default_record_entries(profile, type);
    for (const TrackSettings* kept : {&race_settings, &battle_settings, &trick_settings, &obstacle_settings}) {
        for (u8 i = 0; i < setting_count; ++i) store(profile, *kept, Setting(i), default_setting_value(Setting(i)));
        for (const u32 place : {1, 3}) store_byte(profile, kept->section, place, 2);
    }
}

}
