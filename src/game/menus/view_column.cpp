#include "game/menus/view_column.h"

#include "game/core/race_rules.h"
#include "game/scene/viewports.h"

namespace game {

MovingList ViewColumn::move(s32 view, u32 colour, s32 chosen_line, s32 lines, bool snap) const
{
    return {list, colour, snap, list.height_of_chosen(chosen_line, lines), chosen_line, 1u << view};
}

void show_in_view(const MenuItem& item, s32 view, bool shown)
{
    node_set_flags(node_of(item), SetFlags::Node, all_views);
    if (shown) show_item(item, true, 1u << view);
}

void create_items_in_view(std::span<MenuRow> items, const ItemModels& models, s32 view)
{
    for (MenuItem& item : items) {
        create_item(item, models);
        show_in_view(item, view, true);
    }
}

f32 title_level() { return view_count > 1 ? 105 : 115; }

void return_to_one_view()
{
    projection_angle = menu_projection_angle;
    view_count = 1;
    reset_projection();
    scene_reset();
}

}
