#include "game/results/names.h"

#include "game/core/clock.h"
#include "game/library/memory.h"
#include "game/menus/keyboard.h"
#include "game/menus/menu_sounds.h"
#include "game/results/best_times.h"
#include "game/results/results.h"
#include "game/saves/records.h"
#include "game/text/font.h"
#include "game/text/text.h"
#include "game/text/text_bank.h"
#include "game/text/text_style.h"

#include <algorithm>

namespace game {

// By player.
constexpr Global<u8[4][longest_name + 1]> entered_names{0x80143A50};
constexpr Global<s16[4]> entered_lengths{0x80144C40}, chosen_keys{0x80144010};
constexpr Global<s32[4]> record_owners{0x801424F0};

constexpr Global<Text> censored_word{0x80156940}, censored_end{0x80156948};

extern Routine<bool(Text word, Text name)> censor_word;

static bool is_letter_or_digit(u8 code) { return (code >= 'A' && code <= 'Z') || (code >= '0' && code <= '9'); }

// Where the word ends if the name begins with it, however its letters are repeated or set apart. Else null.
static Text end_of_word(Text word, Text name)
{
    while (*word == *name) {
        const u8 letter = *word;
        while (*name == letter) ++name;
        while (*word == letter || *word == ' ') ++word;
        if (!*word) return name;
        while (*name && !is_letter_or_digit(*name)) ++name;
    }
    return nullptr;
}

GAME_ROUTINE(0x800F0674, bool, censor_word)(Text word, Text name)
{
    censored_word = word;
    for (; *name; ++name) {
        const Text end = end_of_word(word, name);
        if (!end) continue;
        game_memset(name, '!', end.address - name.address);
        censored_end = end;
        censor_word(word, end);
        return true;
    }
    return false;
}

GAME_ROUTINE(0x800F084C, bool, censor_name)(Text name)
{
    bool censored = false;
    for (u32 i = 0; i < banned_words.size() && *banned_words[i]; ++i) censored |= censor_word(banned_words[i], name);
    return censored;
}

static std::span<const s32> all_owners()
{
    return {&record_tables[0][0][0], record_tables.size() * ranked_lists * ranked_places};
}

// A free one, else one that owns no record, else the one that was entered longest ago. Who has entered no name may own some too.
static s32 find_place_for_name()
{
    const s32 count = name_table.size();
    const auto owns_nothing = [](s32 number) { return std::ranges::count(all_owners(), number) == 0; };
    for (s32 number = 0; number < count; ++number)
        if (!name_table[number][0] && owns_nothing(number)) return number;
    for (s32 number = 0; number < count; ++number)
        if (owns_nothing(number)) return number;
    const s32 oldest = s32(std::ranges::max_element(name_ages, {}, [](u16 age) { return age; }) - name_ages.begin());
    remove_best_times(oldest);
    return oldest;
}

// Whoever has entered the name that stood there is not offered another's as his own.
static s32 make_place_for_name()
{
    const s32 number = find_place_for_name();
    std::ranges::replace(last_name_numbers, number, nobody);
    return number;
}

GAME_ROUTINE(0x800F1D04, s32, store_name_in_table)(Text name)
{
    for (Small<u16>& age : name_ages) age += 1;
    const auto known = std::ranges::find_if(name_table, [=](auto& other) { return game_strcmp(name, address_of(other)) == 0; });
    const s32 number = known != name_table.end() ? s32(known - name_table.begin()) : make_place_for_name();
    game_strcpy(address_of(name_table[number]), name);
    name_ages[number] = 0;
    return number;
}

static s32& last_name_of(s32 player) { return last_name_numbers[player_inputs[player].port % port_count]; }

static bool has_set_record(s32 player)
{
    const auto is_in = [=](s32 list) { return std::ranges::count(shown_times(list).setters, player) > 0; };
    return is_in(best_laps) || is_in(best_average_laps) || is_in(best_ghost_races);
}

GAME_ROUTINE(0x800F2888, void, prepare_name_entry)()
{
    for (s32 player = 0; player < player_count; ++player) {
        const ProfileReference profile = profile_of(player_inputs[player]);
        const bool is_guest = !(*profile)->note;
        const s32 owner = record_owners[player] = is_guest ? last_name_of(player) : s32(profile.address);
        if (!has_set_record(player)) continue;

        const Text name = address_of(entered_names[player]);
        enters_name[player] = is_guest;
        game_memset(name, 0, sizeof entered_names[player]);
        if (owner != nobody) game_strcpy(name, is_guest ? address_of(name_table[owner]) : Text(PlayerName(player)));
        entered_lengths[player] = game_strlen(name);
        chosen_keys[player] = EndKey;
    }
}

// Who enters no name is listed as the results call him, and begins without one the next time too.
static void sign_records(s32 player)
{
    const Text name = address_of(entered_names[player]);
    censor_name(name);
    enters_name[player] = 0;
    const s32 number = record_owners[player] = store_name_in_table(*name ? name : Text(PlayerName(player)));
    last_name_of(player) = *name ? number : nobody;
    sign_best_times(player, number);
}

GAME_ROUTINE(0x800F207C, void, update_name_entry, s0)(s32 player)
{
    const NameEntry entry{entered_names[player], entered_lengths[player], chosen_keys[player]};
    const Input& input = player_inputs[player].input;
    entry.move(input.repeated);
    const bool ends = input.pressed & button_start || game_clock_timer_expired();
    if (!ends && !(input.pressed & (button_a | button_b))) return;

    play_menu_adjust_sound(input.pressed);
    if (ends) entry.key = EndKey;
    else if (!(input.pressed & button_a)) return entry.erase();
    if (entry.key != EndKey) return entry.type();
    entry.trim();
    sign_records(player);
}

GAME_ROUTINE(0x80104704, void, draw_name_entry_keyboard, s5)(s32 player)
{
    const ResultsArea& area = results_area(player);
    select_font_locked(small_font);
    set_text_color(normal_colour);
    draw_centred(area.centre_x, area.y + 4, text_bank_strings[name_text]);
    set_text_color(pulsing_colour);
    draw_centred(area.centre_x, area.y + 15, address_of(entered_names[player]));
    draw_keys(area.centre_x, area.y + 30, chosen_keys[player], results_key_names);
}

}
