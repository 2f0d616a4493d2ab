#include "game/race/settings.h"

#include "game/boot/screen.h"
#include "game/core/game_loop.h"
#include "game/hooks.h"
#include "game/library/lists.h"
#include "game/race/race.h"
#include "game/sound/system.h"
#include "game/vehicle/track.h"

#include <span>

namespace game {

namespace {

// For each race kind, what holds for it: a number, or the setting that has it.
struct Rule {
    enum { Kept, Number, Setting } source = Kept;
    s8 number = 0;

    constexpr Rule() = default;
    constexpr Rule(int number) : source(Number), number(s8(number)) {}
    constexpr Rule(decltype(Setting), int number) : source(Setting), number(s8(number)) {}

    void apply(const auto& variable) const
    {
        if (source != Kept) variable = source == Setting ? s32(settings[number]) : s32(number);
    }
};

struct Rules {
    Rule laps, computer_cars, variant, fog, wind, driver_level, catch_up, damage, view_images, odometer, view_icons;
};

struct SettingPlace {
    u8 setting;
    Ptr<u8> place;
};

struct SettingWord {
    u8 setting;
    Ptr<s32> place;
};

struct SeriesRace {
    Small<u8> _0, variant, mirrored, fog, wind;
};

}

static constexpr Rule set(int number) { return {Rule::Setting, number}; }

constexpr Rules rules_by_mode[] = {
    {set(21), set(22), set(27), set(29), set(30), set(23), set(24), set(26), set(31), set(6), set(11)},
    {1, 0, set(27), set(29), set(30), set(23), set(24), set(26), 0, set(6), set(11)},
    {3, 0, set(27), set(29), 0, 1, 2, 0, 0, set(6), set(11)},
    {3, 5, {}, {}, {}, 1, {}, 2, {}, set(6), set(11)},
    {1, 0, 0, 0, set(30), set(23), 0, 0, 0, 0, set(11)},
    {1, 0, 0, 0, 0, set(23), 0, 0, 0, 0, 0},
    {1, 0, 0, 0, set(30), set(23), 0, 0, 0, 0, 0},
};
constexpr Rules demo_rules{3, 6, 0, 0, 0, 1, 2, 2, 0, {}, {}};

constexpr Global<s16> computer_cars{0x80142724};
constexpr Global<u8> fog{0x8013F1D8}, wind{0x80142726}, driver_level{0x801543C8}, catch_up{0x80152030}, damage{0x80150EFC};
constexpr Global<u8> view_images{0x80142760}, odometer_shown{0x8015F734}, view_icons{0x801613A9};

// What the race screen shows, which a profile keeps.
constexpr Ptr<u8> map_shown{0x80156BDC}, speed_shown{0x8015F72C};
constexpr SettingPlace screen_settings[] = {
    {0, map_shown},           {1, Ptr<u8>(0x80156CE8)},  {2, Ptr<u8>(0x8015723C)},  {3, Ptr<u8>(0x8015B24C)},
    {4, Ptr<u8>(0x8015B25C)}, {5, speed_shown},          {7, Ptr<u8>(0x8016137C)},  {8, Ptr<u8>(0x80161394)},
    {9, Ptr<u8>(0x801613AA)}, {10, Ptr<u8>(0x801613A8)}, {18, Ptr<u8>(0x801613A0)},
};

constexpr SettingWord trick_settings[] = {
    {32, Ptr<s32>(0x801407BC)}, {33, Ptr<s32>(0x801407DC)}, {34, Ptr<s32>(0x80140A00)},
    {35, Ptr<s32>(0x80140804)}, {36, Ptr<s32>(0x80140AD8)},
};
constexpr SettingWord battle_settings[] = {{37, Ptr<s32>(0x80140B08)}, {38, Ptr<s32>(0x80142510)}, {39, Ptr<s32>(0x80140BD8)}};

// 0 forwards, 1 in a mirrored world, 2 with the steering mirrored too.
constexpr u8 direction = 28;

constexpr u8 fastest_ghosts = 25;
constexpr Global<u8> ghosts_by_time{0x801426EC};

constexpr Global<List> open_profile_list{0x8012E6D8}, open_ghost_list{0x80152020};

constexpr Global<SeriesRace[]> series_races{0x801543D8};
constexpr Global<s8> series_race_number{0x80154628};
constexpr Global<u8> series_player{0x801543D4};

GAME_ROUTINE(0x800CCB40, s32, default_setting_value)(u8 setting)
{
    constexpr u8 defaults[setting_count] = {1, 1, 1, 1, 1, 1, 1, 1, 1, 0, 1, 1, 10, 10, 12, 0,  0, 0,  1, 0, 0,
                                            3, 5, 1, 2, 0, 2, 0, 0, 0, 0, 0, 0, 0,  69, 5,  30, 0, 10, 8, 0};
    constexpr u8 speed_in_kilometres = 9;
    return setting == speed_in_kilometres ? tv_type == Television::Pal : defaults[setting];
}

// As much of the game's beginnings as is known.
GAME_STAND_IN(0x800CDEEC, void, init_race_globals)()
{
    for (u8 i = 0; i < setting_count; ++i) settings[i] = default_setting_value(i);
    clear_list(open_profile_list, true);
    clear_list(open_ghost_list, true);
    for (u32 i = 0; i < player_inputs.size(); ++i) player_inputs[i].car = player_inputs[i].profile = i;
}

GAME_STAND_IN(0x800DE45C, void, init_audio_settings)()
{
    sound_post_volume_fade(f32(settings[music_volume]) / 10, 0, 1, 0);
    sound_post_volume_fade(f32(settings[effect_volume]) / 10, 0, 0, 1);
}

static void save_settings()
{
    for (s32 player = 0; player < player_count; ++player)
        for (u8 i = 0; i < general_settings; ++i)
            if (player_inputs[player].save_profile) store_save_setting(player_inputs[player].save_profile, i, settings[i]);
}

static void apply(const Rules& rules)
{
    rules.laps.apply(race_laps);
    rules.computer_cars.apply(computer_cars);
    rules.variant.apply(track_variant);
    rules.fog.apply(fog);
    rules.wind.apply(wind);
    rules.driver_level.apply(driver_level);
    rules.catch_up.apply(catch_up);
    rules.damage.apply(damage);
    rules.view_images.apply(view_images);
    rules.odometer.apply(odometer_shown);
    rules.view_icons.apply(view_icons);
}

static void apply(std::span<const SettingWord> words)
{
    for (const SettingWord& word : words) *word.place = settings[word.setting];
}

static void set_direction(s32 value)
{
    track_mirror_flag = value > 0;
    steering_mirrored_again = value > 1;
}

// Two rules of a series stand in the profile of the player who drives it. Null while that is not loaded.
static Ptr<u8> series_profile()
{
    const ProfileReference profile = player_inputs[series_player].save_profile;
    const Ptr<Ptr<u8>> block = profile ? (*profile)->block : nullptr;
    return block ? *block : nullptr;
}

static void apply_series()
{
    const SeriesRace& race = series_races[series_race_number];
    track_variant = race.variant;
    track_mirror_flag = race.mirrored;
    steering_mirrored_again = 0;
    fog = race.fog;
    wind = race.wind;
    if (const Ptr<u8> profile = series_profile()) {
        catch_up = profile[0x6FB];
        view_images = profile[0x6F9];
    }
}

static void apply_race_kind()
{
    apply(rules_by_mode[race_mode]);
    if (race_mode == series_race) return apply_series();

    set_direction(race_mode == ghost_race ? 0 : settings[direction]);
    if (race_mode == single_race && player_count > 2) computer_cars = dravik::race_players_setup_hook(settings[22]);
    if (race_mode == ghost_race) ghosts_by_time = settings[fastest_ghosts];
    if (race_mode == trick_race) apply(trick_settings);
    if (race_mode == battle_race) apply(battle_settings);
    if (race_mode == battle_race) *speed_shown = 0;
    if (race_mode >= trick_race) *map_shown = 0;
}

GAME_ROUTINE(0x800C9BE0, void, setup_players)()
{
    const bool is_demo = state_flags & state_demo_race;
    if (!is_demo) save_settings();
    for (const SettingPlace& setting : screen_settings) *setting.place = settings[setting.setting];
    if (is_demo) {
        apply(demo_rules);
        set_direction(0);
    } else if (u32(race_mode) < std::size(rules_by_mode)) {
        apply_race_kind();
    }
    if (state_flags & screen_states) set_direction(0);
}

}
