// A column that may be longer than its room: it scrolls, and its rows fade beyond its ends. Rows can have a second plate.
#pragma once

#include "game/core/controllers.h"
#include "game/frontend/furniture.h"

namespace game::frontend {

struct ListLayout {
    f32 scale, spacing, x, top, bottom, depth, cursor_depth;

    f32 pitch() const { return scale * spacing; }
    f32 height_of_chosen(s32 row, s32 rows) const { return chosen_row_height(row, rows, top, bottom, pitch()); }
};

// One frame's movement. Rows are added from the top; their places to the side count from the column's, and grow with its scale.
class MovingList {
    const ListLayout& layout;
    const u32 colour;
    const bool snap;
    const f32 chosen_y;
    f32 next_y;
    bool rests = true;

    void show(MenuRow& plate, const PlateStyle& style, f32 x, f32 y, u8 alpha) const;

public:
    MovingList(const ListLayout& layout, u32 colour, bool snap, f32 chosen_y, s32 rows_above_chosen);

    void add_row(MenuRow& row, const PlateStyle& style, f32 x, bool listed, f32& speed);  // only a listed one takes room
    void add_beside(MenuRow& plate, const MenuRow& row, const PlateStyle& style, f32 x, bool listed = true) const;
    void end_rows(f32& speed) const;
    void lead_cursor(MenuItem& cursor, f32 x, f32& speed) const;
};

// What follows the plates among the items of such a screen.
enum Fixture : s32 { TitlePlate, CursorItem, FirstButtonItem, FirstWordItem, SecondButtonItem, SecondWordItem, fixture_count };

struct FixtureImages {
    Text title, cursor, first_button, second_button;
};

void place_fixtures(Ptr<MenuRow> fixtures, const FixtureImages& images, const FixturePlaces& at);

// A plate's words are gone while its slide lies between the first two.
struct SlideBounds {
    f32 gone_lower, gone_upper, pulsing;
};

// Whether the plate's words are seen. Then the text's colour and alpha are set for them.
bool begin_words(const MenuRow& plate, const SlideBounds& bounds);
LabelPlace words_place(const MenuItem& plate, f32 pixels_to_the_left);
void draw_title(const MenuItem& plate, Text title);  // texts stay centred on their line afterwards

inline s32 vertical_step(u32 buttons) { return buttons & button_up ? -1 : buttons & button_down ? 1 : 0; }
inline s32 sideways_step(u32 buttons) { return buttons & button_left ? -1 : buttons & button_right ? 1 : 0; }

}
