/*
 * Carries settings between the table in memory, the sections of a profile's block, and the sound,
 * text and screen that follow them. A setting's place comes from its number, or from its position
 * in the list for a kind of track. change_setting applies a change at once and writes it to the
 * players' profiles. What no profile could take is noted in unkept_settings, until
 * take_settings_of_players writes it out and then takes over the first profile's settings.
 */
#include "game/saves/profiles/profile_settings.h"

#include "game/core/devices/screen.h"
#include "game/core/race_rules.h"
#include "game/library/memory.h"
#include "game/saves/profiles/profile_block.h"
#include "game/saves/profiles/profile_cars.h"
#include "game/saves/profiles/profile_files.h"
#include "game/sound/commands.h"
#include "game/text/text_bank.h"
#include "game/vehicle/car.h"

#include <algorithm>
#include <vector>

namespace game {

using enum Setting;

namespace {

// The settings follow four bytes on the chosen car.
struct TrackSettings {
    ProfileSection section;
    // A setting's position in this list decides its byte on the pak, so a new order would mix up
    // the values already saved.
    std::initializer_list<Setting> settings;
};

struct SettingPlace {
    ProfileSection section;
    u32 place;
};

}

// A bit for each that was changed while no profile could keep it. They lie behind the game's own memory.
constexpr Global<u32> unkept_settings{0x80810000};

// Bytes 0 to 3 hold the track, car, transmission and camera that profile_choices.cpp keeps.
constexpr u32 car_bytes = 4;
const TrackSettings race_settings{
    race_section, {Laps, ComputerCars, DriverLevel, CatchUp, Damage, Backwards, Direction, Fog, Wind, FinalWrecks}};
const TrackSettings battle_settings{
    battle_section, {DriverLevel, Direction, Fog, Wind, Setting::BattleGoal, BattlePoints, BattleMinutes, OwnFaults}};
const TrackSettings trick_settings{
    trick_section,
    {DriverLevel, Direction, Fog, Wind, Setting::TrickGoal, TrickVariant, TrickScore, TrickMinutes, TrickWrecks}};
const TrackSettings obstacle_settings{obstacle_section, {DriverLevel, Direction, Fog, Wind}};

extern Routine<void()> set_menu_flag;
extern Routine<void(ProfileReference profile, Setting setting, s8 value)> store_class_a_setting;
extern Routine<s32(ProfileReference profile, Setting setting)> read_class_a_setting;

// Behind the tracks come the circuits once more, driven backwards.
static const TrackSettings& settings_of(s32 track)
{
    // A selected track of 255 arrives as -1 and ends here, as does a number beyond the backward
    // circuits. The obstacle track is picked out first because the tests below go by ranges.
    if (track < 0 || track == obstacle_track || track >= track_count + circuits) return obstacle_settings;
    // The backward circuits, from track_count on, share the settings of the races.
    if (track < first_battle_track || track >= track_count) return race_settings;
    return track < first_trick_track ? battle_settings : trick_settings;
}

static std::optional<SettingPlace> place_of(Setting setting, const TrackSettings& kept)
{
    // These don't depend on the kind of track, so their number is their place.
    if (u8(setting) < general_settings) return SettingPlace{general_section, u8(setting)};
    const auto found = std::ranges::find(kept.settings, setting);
    if (found == kept.settings.end()) return {};
    // Wind is ninth in the race list and so byte 4 + 8 = 12 there; in the battle list it is
    // fourth, byte 4 + 3 = 7.
    return SettingPlace{kept.section, car_bytes + u32(found - kept.settings.begin())};
}

static void store(ProfileReference profile, const TrackSettings& kept, Setting setting, s32 value)
{
    // A setting that this kind of track lacks is dropped silently, which lets callers loop over
    // all of them.
    if (const auto found = place_of(setting, kept)) store_byte(profile, found->section, found->place, value);
}

static s32 read(ProfileReference profile, const TrackSettings& kept, Setting setting)
{
    const auto found = place_of(setting, kept);
    // Read as signed, because screen offsets can be negative: a byte of 0xF0 gives -16.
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
    // This goes to the race section, whatever track is selected.
    store(profile, race_settings, setting, value);
}

GAME_ROUTINE(0x800B4B00, s32, read_class_a_setting)(ProfileReference profile, Setting setting)
{
    return read(profile, race_settings, setting);
}

// A pak can hold any byte, and a switch that is neither on nor off could never be turned off.
static bool can_be_chosen(Setting setting, s32 value)
{
    // The casts to u32 turn negative values into huge ones, so one comparison guards both ends: a
    // volume of -1 fails just as 11 does.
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

// What else in the game follows from a setting.
static void apply(Setting which, f32 fade_seconds)
{
    switch (which) {
    case MusicVolume:
    case EffectVolume:
        // A volume of 7 is sent as 0.7. The two flags tell which of the volumes it is.
        return sound_post_volume_fade(f32(setting(which)) / loudest_volume, fade_seconds, which == MusicVolume,
                                      which == EffectVolume);
    case SoundOutput: return sound_post_output_setting(setting(which));
    case Language: text_bank_request = setting(which); return update_text_bank();
    case ScreenX:
    case ScreenY: return set_screen_offset(setting(ScreenX), setting(ScreenY));
    default: return;
    }
}

void take_settings(ProfileReference profile)
{
    for (u8 i = 0; i < general_settings; ++i) {
        const s32 stored = read_save_setting(profile, Setting(i));
        // A bad byte is replaced in memory only; the profile holds it until that setting is stored
        // again.
        settings[i] = can_be_chosen(Setting(i), stored) ? stored : default_setting_value(Setting(i));
    }
    // Set behind the loop, so that no stored value can undo it.
    setting(LanguageChosen) = 1;
    // A loop of its own, because applying one screen offset sends the other as well, and both must
    // have been taken by then.
    for (u8 i = 0; i < general_settings; ++i) apply(Setting(i), 0);
}

void give_settings(ProfileReference profile)
{
    for (u8 i = 0; i < general_settings; ++i) store_save_setting(profile, Setting(i), settings[i]);
}

GAME_ROUTINE(0x800B4DA4, void, sync_profile_settings)(ProfileReference profile)
{
    // The bits are left set, since several profiles may need the same changes; the caller clears
    // them.
    for (u8 i = 0; i < general_settings; ++i)
        if (unkept_settings >> i & 1) store_save_setting(profile, Setting(i), settings[i]);
}

static std::vector<ProfileReference> players_profiles()
{
    std::vector<ProfileReference> profiles;
    // Guests have no note and are left out. The order is that of the players, so the first entry
    // is the first player with a pak.
    for (s32 player = 0; player < player_count; ++player)
        if (const ProfileReference own = player_inputs[player].save_profile; own && (*own)->note) profiles.push_back(own);
    return profiles;
}

GAME_ROUTINE(0x800B8810, void, set_menu_flag)() { settings_are_chosen = 1; }

void take_settings_of_players()
{
    set_menu_flag();
    const std::vector<ProfileReference> profiles = players_profiles();
    // With guests alone the bits stay set, and the changes wait for a profile that can keep them.
    if (profiles.empty()) return;
    // Writing must come before taking. If volume 3 was chosen with no profile and the pak says 8,
    // the profile first gets the 3 and then gives it back; the other way round, the 8 would win.
    for (const ProfileReference profile : profiles) sync_profile_settings(profile);
    unkept_settings = 0;
    take_settings(profiles[0]);
}

// A profile is not loaded after a demonstration race, or when somebody has looked at its records.
static bool keep(ProfileReference profile, Setting which)
{
    const bool was_loaded = bool(block_of(profile));
    // A note that can't be read, or a profile deleted for its version, doesn't keep the change.
    if (!load_profile(profile)) return false;
    store_save_setting(profile, which, setting(which));
    // Releasing writes the change. A profile that was loaded before stays loaded for whoever uses
    // it.
    if (!was_loaded) pak_file_release(profile);
    return true;
}

// While nobody plays with a profile on a pak, it is clear whose the change is only if there is no other.
void change_setting(Setting which, s32 value, f32 fade_seconds)
{
    set_menu_flag();
    // This must stand before apply, which reads the value from the table.
    setting(which) = value;
    apply(which, fade_seconds);
    std::vector<ProfileReference> keepers = players_profiles();
    if (keepers.empty() && open_profiles->count == 1) keepers = {open_profiles->first.as<Ptr<Profile>>()};
    bool is_kept = false;
    // The |= doesn't stop at the first success, so each of the keepers gets the change.
    for (const ProfileReference profile : keepers) is_kept |= keep(profile, which);
    if (!is_kept) unkept_settings |= 1u << u8(which);
}

GAME_ROUTINE(0x800CCE5C, void, store_profile_settings)(ProfileReference profile, Ptr<u8> controls)
{
    if (!block_of(profile)) return;
    const Ptr<u8> stored = block_of(profile) + controls_section.data();
    // Equal controls leave the block and its checksum untouched.
    if (game_memcmp(stored, controls, controls_section.size) == 0) return;
    game_memcpy(address_of((*profile)->controls), controls, controls_section.size);
    game_memcpy(stored, controls, controls_section.size);
    seal(profile, controls_section);
}

void reset_controls(ProfileReference profile)
{
    Profile& record = **profile;
    init_default_setting_bytes(address_of(record.controls));
    // Set before the copy, as the rumble byte lies behind the controls and goes into the section
    // with them.
    record.rumble = 1;
    game_memcpy(block_of(profile) + controls_section.data(), address_of(record.controls), controls_section.size);
    seal(profile, controls_section);
}

GAME_ROUTINE(0x800CCCCC, void, init_profile_defaults, s5)(ProfileReference profile)
{
    const Ptr<u8> block = block_of(profile);
    // Clearing stops short of the block pointer, which would otherwise be lost.
    game_memset(*profile, 0, offsetof(Profile, block));
    game_memset(block, 0, profile_size);
    block[profile_version_place] = profile_version;

    reset_controls(profile);
    for (u8 type = 0; type < car_types; ++type) write_default_record_entries(profile, type);
    for (const TrackSettings* kept : {&race_settings, &battle_settings, &trick_settings, &obstacle_settings}) {
        // Each kind is offered all the settings and takes those in its list. The general ones are
        // written again each time, with the same values.
        for (u8 i = 0; i < setting_count; ++i) store(profile, *kept, Setting(i), default_setting_value(Setting(i)));
        // The car and the camera begin at 2; the track and the transmission stay 0 from the
        // clearing.
        for (const u32 place : {1, 3}) store_byte(profile, kept->section, place, 2);
    }
}

}
