// What the screens for settings, sound and the picture's position have in common. In the front end each is a column of
// plates with a second one for the values; over a race it is a list on a panel.
#pragma once

#include "game/core/devices/controllers.h"
#include "game/core/game_state.h"
#include "game/menus/words.h"
#include "game/text/elements.h"
#include "game/text/panels.h"

namespace game {

inline bool in_front_end() { return state_flags & screen_states; }

// The hints lie side by side below the column.
struct HintPlaces {
    f32 tilt, y, button_x, word_x;
};

struct ColumnMotion {
    f32 threshold, speed, out, spin;
};

// The flat list. Labels end before the split, and values begin behind it.
struct ListBox {
    s32 left, width, height, split;
};

// The panel of the title over a race.
struct PageHead {
    Ptr<TextPanel> panel;
    Small<u8> controller_missing;
};

struct PageTexts {
    Text cursor_image, button_image;
    PlateImages row_images;
    Text panel_title_format, title_format;  // while the controller is missing
};

// Where a screen keeps what they all have.
struct SettingsPage : PageTexts {
    s32 rows, title_text;
    Ptr<MenuRow> items;  // the rows, their values, the cursor, a button, its word, and the title
    ItemModels models;
    const Global<HintPlaces>& hints;
    const Global<SceneState>& state;
    const Global<PageHead>& head;

    s32 item_count() const { return 2 * rows + 4; }
    MenuRow& value(s32 row) const { return items[rows + row]; }
    MenuRow& cursor() const { return items[2 * rows]; }
    MenuRow& button() const { return items[2 * rows + 1]; }
    MenuRow& word() const { return items[2 * rows + 2]; }
    MenuRow& title() const { return items[2 * rows + 3]; }

    void create_items() const;
    void free_items() const;

    // For a column that is short enough to stand still. A row without a value shows only its first plate.
    void move_column(s32 chosen, const ColumnMotion& motion, f32& cursor_speed, f32 scale, bool (*is_shown)(s32 row),
                     bool (*has_value)(s32 row)) const;
    void draw_column_title() const;                                                         // selects the rows' font
    void draw_column_row(s32 row, const TurnBounds& bounds, Text label, Text value) const;  // the value may be null

    void fit_title_panel() const;
    void open_title_panel() const;
    void watch_controller() const;
    void draw_list_title() const;
};

constexpr s32 switch_texts = 16, missing_controller_text = 233;
constexpr s32 page_closes = 2;
constexpr f32 column_top = 100, column_pitch = 40, column_x = -90, column_depth = 300, column_value_x = 150;
constexpr f32 column_cursor_x = -160, column_cursor_depth = 225, column_cursor_size = 0.4f;

// Of everybody in the front end, and in a race of who has paused it.
Input page_input();

s32 list_top();  // selects the title's font
void fit_list_box(ListBox& box, s32 label_width, s32 value_width, s32 rows);
void open_list_panel(const ListBox& box);
void draw_list_row(const ListBox& box, s32 y, bool chosen, Text label, Text value);  // the value may be null

void leave_page();  // to where it was opened from

}
