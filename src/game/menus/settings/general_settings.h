// The screen on which the player chooses the language and what the race screen shows.
#pragma once

#include "game/menus/settings/settings_page.h"
#include "game/saves/profiles/profile_settings.h"

namespace game::settings_screen {

constexpr s32 row_count = 14, language_row = 0, title_text = 50;

struct Motion {
    f32 spin, threshold, rows_per_cursor, speed, out;
};

// By how far a plate has slid, its words pulse or are hidden.
struct Labels {
    f32 pulsing_from, title_depth, hidden_below, hidden_above;
};

inline constexpr Global<Text[language_count]> language_names{0x801164D0};
inline constexpr Global<Text[9]> model_names{0x801164E8};
inline constexpr Global<MenuRow[2 * row_count + 4]> items{0x8011650C};
inline constexpr Global<SceneState> state{0x80116D0C};
inline constexpr Global<s32[row_count]> offered{0x80116D14};
inline constexpr Global<ElementDescriptor> column_element{0x80116D4C}, list_element{0x80116D70};
inline constexpr Global<PageHead> head{0x80116DA4};
inline constexpr Global<u32> colour{0x80116DAC}, row_colour{0x80116DB0};
inline constexpr Global<Motion> motion{0x80124224};
inline constexpr Global<HintPlaces> hints{0x80124238};
inline constexpr Global<Labels> labels{0x801248D4};

constexpr Text title_image{0x80121038};

constexpr PageTexts texts{
    Text{0x8012102C}, Text{0x80121034}, {Text{0x80121048}, Text{0x80121058}}, Text{0x80121004}, Text{0x80121018}};
inline const SettingsPage page{texts, row_count, title_text, items, {model_names, 0b111, colour}, hints, state, head};

extern Routine<UpdateElement> draw_settings_list;
extern Routine<void(s32 row, s16 x, s16 y, Text label, Text value)> draw_settings_row;

}
