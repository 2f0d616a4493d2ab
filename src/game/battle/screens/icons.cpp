#include "game/battle/screens/icons.h"

#include "game/battle/screens/notices.h"
#include "game/hooks.h"
#include "game/library/rotations.h"
#include "game/scene/model_handles.h"
#include "game/scene/models.h"

namespace game::battle {

namespace {

template <class Shown> struct Icon {
    Small<Shown> shown;
    Small<Node> node;
    NodeTransform transform;

    // It needs a new node for anything else.
    void change_to(Shown wanted)
    {
        if (wanted != shown) remove_node(node);
        shown = wanted;
    }
};

struct Emblem {
    Small<Node> node;
    GAP(0x02, 0x04)
    NodeTransform transform;
};

}

constexpr Global<Icon<s16>[4]> weapon_icons{0x80395C00};
constexpr Global<Icon<Power>[4]> power_icons{0x80395CD0};
constexpr Global<Emblem[4]> emblems{0x80395DA0};

extern Routine<s32()> update_weapon_icons, update_status_icons;

Node create_icon(s32 view, s16 model, NodeTransform& transform, u32 flags)
{
    const Node node = node_alloc_short(model, address_of(transform), {}, flags);
    node->scale = 1.5f;
    node_set_flags(node, SetFlags::Node, all_views);
    node_clear_flags(node, ClearFlags::Node, view_bits[view]);
    return node;
}

void place_icon(s32 view, NodeTransform& transform, const ScreenPoint& point, f32 scale, f32 depth)
{
    mat3_scale(views[view].camera.rotation, transform.rotation, scale);
    const Local<ScreenPoint> place;
    place->x = dravik::hud_x_hook(view, point.x);
    place->y = point.y;
    viewport_screen_to_world(view, *place, views[view], depth, transform.position);
}

static void update_weapon_icon(s32 view)
{
    Icon<s16>& icon = weapon_icons[view];
    const s8 kind = players[view].weapon;
    icon.change_to(kind);
    if (kind != weapon::pistol && !icon.node) {
        icon.node = create_icon(view, model_handles[model::weapons + kind], icon.transform, loose_node | node_coloured);
        node_set_word3c(icon.node, weapon_icon_colour);
    }
    const ScreenPoint& point = weapon_icon_places[view_count - 1][view];
    if (kind == weapon::shock_wave) place_icon(view, icon.transform, point, wave_icon_scale, wave_icon_depth);
    else place_icon(view, icon.transform, point, weapon_icon_scale);
    mat3_rotate_y(icon_spin_angle, icon.transform.rotation);
}

static void update_power_icon(s32 view)
{
    Icon<Power>& icon = power_icons[view];
    const u32 flags = players[view].battle_flags;
    const Power power = flags & battle_translucent ? Power::Translucency
                        : flags & battle_shielded  ? Power::Shield
                                                   : Power::None;
    icon.change_to(power);
    if (power != Power::None && !icon.node)
        icon.node = create_icon(view, find_model(power_icon_names[s32(power)]), icon.transform, 0);
    place_icon(view, icon.transform, power_icon_places[view_count - 1][view], power_icon_scale);
    mat3_rotate_y(icon_spin_angle, icon.transform.rotation);
}

static void update_emblem(s32 view)
{
    Emblem& emblem = emblems[view];
    if (!emblem.node) emblem.node = create_icon(view, find_model(team_emblem_names[car_teams[view]]), emblem.transform, 0);
    const HudPlace place = place_in(score_places, view);
    const Local<ScreenPoint> point;
    point->x = place.x;
    point->y = place.y;
    place_icon(view, emblem.transform, *point, player_count < 3 ? large_emblem_scale : small_emblem_scale);
    mat3_rotate_x(emblem_tilt, emblem.transform.rotation);
}

GAME_ROUTINE(0x80391864, s32, update_weapon_icons)()
{
    for (s32 view = 0; view < view_count; ++view) update_weapon_icon(view);
    return 1;
}

GAME_ROUTINE(0x80391650, s32, update_status_icons)()
{
    for (s32 view = 0; view < view_count; ++view) update_power_icon(view);
    return 1;
}

void update_battle_icons()
{
    update_weapon_icons();
    update_status_icons();
    for (s32 view = 0; view < view_count; ++view) update_emblem(view);
}

void forget_battle_icons(s32 view)
{
    weapon_icons[view].shown = weapon::pistol;
    power_icons[view].shown = Power::None;
    weapon_icons[view].node = power_icons[view].node = emblems[view].node = Node();
}

void free_battle_icons(s32 view)
{
    weapon_icons[view].change_to(weapon::pistol);
    power_icons[view].change_to(Power::None);
    remove_node(emblems[view].node);
}

}
