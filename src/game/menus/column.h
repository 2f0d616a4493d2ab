// What menus are made of: a column of plates in the scene, of which the chosen one tilts, and a cursor that spins beside it.
#pragma once

#include "game/scene/views.h"
#include "game/text/text.h"

namespace game {

struct MenuItem {
    s32 model;  // in its screen's table of names
    s32 node;   // -1 while the screen is not shown
    f32 slide;  // how far it is tilted; of a cursor, how far it has spun
    NodeTransform transform;
};
static_assert(sizeof(MenuItem) == 60);

// Most screens keep with each item how far it has faded.
struct MenuRow : MenuItem {
    Small<u8> alpha;
};
static_assert(sizeof(MenuRow) == 64);

// What a screen's items are made of.
struct ItemModels {
    Ptr<Text> names;
    u32 plates;  // a bit for each model that its node colours
    const Global<u32>& colour;
};

// Whether the items have nodes, and whether all is at once where it belongs in the next frame.
struct SceneState {
    s32 is_built, snaps;
};

void create_item(MenuItem& item, const ItemModels& models);  // unless it has a node
void free_item(MenuItem& item);
Node node_of(const MenuItem& item);
void show_item(const MenuItem& item, bool shown, u32 in_views = all_views);
void set_item_image(const MenuItem& item, Text name);

extern Routine<void(f32 angle, Mat3& matrix)> rotate_matrix_x, rotate_matrix_z;  // about the axes of the world
void tilt_item(MenuItem& item, f32 tilt, f32 scale = 1);
void place_item(MenuItem& item, const Vec3& position, f32 tilt, f32 scale = 1);

// Around a column stand its title, and buttons with a word for what they do.
constexpr f32 title_depth = 200, hint_depth = 100, hint_button_scale = 0.5;

struct PlateImages {
    Text out, at_rest;
};

// How the plates of a screen move. Their image changes at the threshold.
struct PlateStyle {
    f32 speed, threshold, out;
    PlateImages images;
};

// With snap, here and below, things are at once where they belong.
void slide_plate(MenuItem& item, const PlateStyle& style, bool chosen, bool snap);
void pose_plate(MenuItem& item, const PlateStyle& style, f32 scale);  // by its slide
void spin_cursor(MenuItem& cursor, f32 period, f32 tilt, f32 scale);

constexpr f32 least_menu_speed = 180;
bool approach(f32& value, f32 target, f32 speed);                       // whether it has arrived
bool hurry(f32& value, f32 target, f32& speed, f32 scale);              // the same, but faster when the way is long
void follow(f32& value, f32 target, f32& speed, f32 scale, bool snap);  // hurries, and slows down on arrival

// A list that is too long scrolls, and its rows fade beyond its ends.
f32 chosen_row_height(s32 row, s32 rows, f32 top, f32 bottom, f32 pitch);
u8 row_alpha(f32 y, f32 top, f32 bottom, f32 pitch);

// The next of a ring that can be chosen, in steps of 1 or -1. Where there is none, the choice stays.
s32 next_choice(s32 choice, s32 step, s32 count, const auto& can_be_chosen)
{
    for (s32 i = 1; i <= count; ++i)
        if (const s32 other = (choice + count + i * step) % count; can_be_chosen(other)) return other;
    return choice;
}

}
