// The screen on which the player chooses the language and what the race screen shows.
#pragma once

#include "game/menus/settings_page.h"

namespace game::settings_screen {

// The language row is one of the fourteen, at index 0, so row_count already includes it.
constexpr s32 row_count = 14, language_row = 0, language_count = 6, title_text = 50;

// Laid over floats at a fixed address, so the order and type of the fields must stay. Five of four
// bytes take 20, and 0x80124224 plus 20 is 0x80124238, where hints begins.
struct Motion {
    f32 spin, threshold, rows_per_cursor, speed, out;
};

// By how far a plate has slid, its words pulse or are hidden.
struct Labels {
    f32 pulsing_from, title_depth, hidden_below, hidden_above;
};

inline constexpr Global<Text[language_count]> language_names{0x801164D0};
inline constexpr Global<Text[9]> model_names{0x801164E8};
// Two entries for each of the fourteen rows make 28, and four more make 32.
inline constexpr Global<MenuRow[2 * row_count + 4]> items{0x8011650C};
inline constexpr Global<s32> items_exist{0x80116D0C}, snaps{0x80116D10};
// One number for each row: fourteen of four bytes take 56 and end at 0x80116D4C, where
// column_element starts. A longer list would run into it.
inline constexpr Global<s32[row_count]> offered{0x80116D14};
inline constexpr Global<ElementDescriptor> column_element{0x80116D4C}, list_element{0x80116D70};
inline constexpr Global<Ptr<TextPanel>> title_panel{0x80116DA4};
inline constexpr Global<u8> controller_missing{0x80116DA8};
inline constexpr Global<u32> colour{0x80116DAC}, row_colour{0x80116DB0};
inline constexpr Global<Motion> motion{0x80124224};
inline constexpr Global<HintPlaces> hints{0x80124238};
inline constexpr Global<Labels> labels{0x801248D4};

constexpr Text title_image{0x80121038};

// Hands this screen's data to the code that the settings screens share. The designators must keep
// the order in which SettingsPage declares its fields. The language names, offered, motion and
// labels are not in it and are reached by their own names.
inline const SettingsPage page{.rows = row_count,
                               .title_text = title_text,
                               .items = items,
                               .model_names = model_names,
                               .cursor_image = Text{0x8012102C},
                               .button_image = Text{0x80121034},
                               .image_out = Text{0x80121048},
                               .image_at_rest = Text{0x80121058},
                               .panel_title_format = Text{0x80121004},
                               .title_format = Text{0x80121018},
                               .hints = hints,
                               .colour = colour,
                               .items_exist = items_exist,
                               .snaps = snaps,
                               .title_panel = title_panel,
                               .controller_missing = controller_missing};

extern Routine<UpdateElement> draw_settings_list;
extern Routine<void(s32 row, s16 x, s16 y, Text label, Text value)> draw_settings_row;

}
