#include "game/menus/view_column.h"

#include "game/core/race_rules.h"
#include "game/scene/viewports.h"
#include "game/text/text_style.h"

namespace game {

constexpr f32 usual_depth = 300, label_lead = 10;

MovingList ViewColumn::move(s32 view, u32 colour, s32 chosen_line, s32 lines, bool snap) const
{
    return {list, colour, snap, list.height_of_chosen(chosen_line, lines), chosen_line, 1u << view};
}

LabelPlace ViewColumn::place_beside(const Vec3& point, s32 view, f32 pixels) const
{
    const LabelPlace place = label_place(point, view);
    return {truncate(f32(place.x) + list.scale * (view_count > 1 ? 0.5f : 1) * pixels * usual_depth / list.depth), place.y};
}

LabelPlace ViewColumn::begin_label(const Vec3& point, s32 view, f32 pixels) const
{
    draw2d_set_depth_from_distance(point.z - label_lead);
    return place_beside(point, view, pixels);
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
