#include "game/hud/setup.h"

#include "game/core/game_state.h"
#include "game/hud/drawing.h"
#include "game/hud/hints.h"
#include "game/hud/map.h"
#include "game/hud/notices.h"
#include "game/hud/upwards.h"
#include "game/hud/view_icons.h"
#include "game/race/small_memory.h"
#include "game/vehicle/progress.h"

namespace game {

constexpr Global<ElementGroup> race_hud_group{0x80154198};  // null while there is no race screen
constexpr Global<ElementGroup> race_hud_split_group{0x801541A4};

static void open_players_screen()
{
    if (track_leaves_room()) {
        if (view_count == 2) open_group(race_hud_split_group, race_hud_split2_descriptor);
        if (view_count == 3) open_group(race_hud_split_group, race_hud_split3_descriptor);
    }
    if (races_in_arena()) battle::setup_mode46_hud();
    else open_group(race_hud_item_group, race_hud_descriptors);
    open_group(race_hud_group, race_hud_common_descriptors);
}

static void build()
{
    for (s32 view = 0; view < 4; ++view) {
        lap_flash_timer[view] = lap_flash_time[view] = lap_start_time[view] = 0.0f;
        for (ViewIconRecord& icon : view_icons[view]) icon.node = Node{};
    }
    const bool nobody_drives = state_flags & (state_demo_race | state_results);
    if (nobody_drives) open_group(race_hud_group, race_hud_demo_descriptor);
    else open_players_screen();
    track_map_slots_ready = 0;
}

GAME_ROUTINE(0x800F0100, void, setup_race_hud)()
{
    const bool is_new = !race_hud_group;
    if (is_new) build();
    if (!is_demo_race() || !demo_hints_enabled) return;
    if (is_new) start_hints();
    update_hints();
}

GAME_ROUTINE(0x800D58CC, void, close_race_panels)()
{
    if (race_hud_group) {
        close_text_panels(1);
        close_group(race_hud_group);
        for (s32 view = 0; view < view_count; ++view) {
            hud_panel_slots[view] = nullptr;
            free_view_icons(view);
        }
        hud_panel_slots[winner_panel] = nullptr;
    }
    close_group(race_hud_item_group);
    if (races_in_arena()) battle::close_mode_panels();
}

GAME_ROUTINE(0x800D588C, void, close_race_message_group)() { close_group(race_hud_split_group); }

GAME_ROUTINE(0x80100D24, HudResult, hud_callback_keep)(HudElement&) { return HudResult::Keep; }

GAME_ROUTINE(0x80100D30, HudResult, set_hud_box_colour)(HudElement& element)
{
    element.colour = address_of(hud_box_colour);
    register_2d_element(element);
    return HudResult::Keep;
}

}
