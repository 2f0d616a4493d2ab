#include "game/hud/view_icons.h"

#include "game/core/settings.h"
#include "game/hooks.h"
#include "game/hud/drawing.h"
#include "game/library/rotations.h"
#include "game/saves/coins.h"
#include "game/scene/models.h"
#include "game/scene/upwards.h"
#include "game/scene/views.h"
#include "game/text/font.h"

namespace game {

constexpr f32 icon_depth = 2.0f;

static void create_node(ViewIconRecord& icon, s32 kind)
{
    icon.node = node_alloc(find_model(icon_model_names[kind]), address_of(icon.transform), Node{}, 0);
    if (!icon.node) return;
    node_set_flags(icon.node, SetFlags::Node, all_views);
    icon.node->_10 = 10.0f;
}

static void update_icon(s32 view, s32 kind)
{
    ViewIconRecord& icon = view_icons[view][kind];
    if (!icon.node) create_node(icon, kind);
    if (!icon.node) return;

    mat3_scale(views[view].camera.rotation, icon.transform.rotation, player_count <= 2 ? large_icon_scale : small_icon_scale);
    mat3_rotate_y(icon_spin_angle, icon.transform.rotation);

    const HudPlace first = place_in(race_mode == RaceMode::Tricks ? battle::trick_icon_places : icon_places, view);
    const Local<ScreenPoint> place;
    place->x = dravik::hud_x_hook(view, first.x);
    place->y = first.y + kind * (view_count == 1 ? 15 : view_count == 2 ? 12 : 8);
    viewport_screen_to_world(view, *place, views[view], icon_depth, icon.transform.position);

    if (!setting(Setting::ViewIcons) || has_finished(view)) return node_set_flags(icon.node, SetFlags::Node, all_views);
    node_clear_flags(icon.node, ClearFlags::Node, icon_view_bits[view]);
    const s32 found = count_track_mask_bits(view, kind == 0 ? Coins::Gold : Coins::Silver);
    draw_shadowed(first.x + (view_count == 1 ? 12 : 8), place->y, normal_colour, Formatted(icon_count_format, found));
}

GAME_ROUTINE(0x800B7A40, s32, view_icons_update)(s32)
{
    begin_texts(AlignH::Left, AlignV::Middle);
    select_font_locked(view_count == 1 ? large_font : small_font);
    for (s32 view = 0; view < view_count; ++view)
        for (const s32 kind : {0, 1}) update_icon(view, kind);
    end_texts();
    return 1;
}

void free_view_icons(s32 view)
{
    for (ViewIconRecord& icon : view_icons[view]) {
        if (icon.node) node_free_recursive(icon.node, 0, 0);
        icon.node = Node{};
    }
}

}
