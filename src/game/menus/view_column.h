// The column of a screen on which each player has a menu in a view of his own. It scrolls where it is too long.
#pragma once

#include "game/menus/moving_list.h"

namespace game {

struct ViewColumn {
    f32 one;
    ListLayout list;

    MovingList move(s32 view, u32 colour, s32 chosen_line, s32 lines, bool snap) const;  // for this frame
};

void show_in_view(const MenuItem& item, s32 view, bool shown);  // and in no other
void create_items_in_view(std::span<MenuRow> items, const ItemModels& models, s32 view);

f32 title_level();  // the height of its plate

constexpr f32 menu_projection_angle = 90;
void return_to_one_view();  // with an empty scene

}
