#include "enhancements/wide_windows.h"

#include "game/core/devices/screen.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/hooks.h"
#include "game/scene/viewports.h"
#include "game/text/panels.h"
#include "settings/settings.h"

#include <algorithm>
#include <atomic>
#include <cmath>

namespace dravik {

using namespace game;
using Vantor::FrameNotes;
using Vantor::ScreenArea;
using Sides = FrameNotes::Sides;

static std::atomic<float> hud_widening;
void set_hud_widening(float part) { hud_widening = part; }

constexpr u32 states_with_hud = state_countdown | state_green_light | state_race_runs;

static ScreenArea area_of(s32 view)
{
    const ViewportRectangle& edges = *viewports[view].rectangle;
    return {edges.left, edges.top, edges.right + 1, edges.bottom + 1};
}

// Beside two views there is a panel, which keeps its width.
static s32 widened_part() { return view_layout == ViewLayout::Stacked ? 3 * picture_width / 4 : s32(picture_width); }

static std::optional<ScreenArea> find_panel()
{
    if (view_layout == ViewLayout::Stacked) return ScreenArea{widened_part(), 0, picture_width, picture_height};
    if (view_count == 3) return ScreenArea{picture_width / 2, picture_height / 2, picture_width, picture_height};
    return {};
}

static std::vector<ScreenArea> find_boxes()
{
    std::vector<ScreenArea> boxes;
    for (const TextPanel& panel : text_panels) {
        if (!panel.in_use) continue;
        const HudElement &top = *panel.top, &left = *panel.left;  // which stands between the lines above and below
        boxes.push_back({top.x, top.y, top.x + top.width, top.y + left.height + 2});
    }
    return boxes;
}

// The middle of the screen is not that of the views when there is a panel beside them. As menus are nearly as wide as the screen,
// they go there as the window has room for them.
static s32 find_menu_shift()
{
    const f32 room = hud_widening * f32(picture_width);
    return std::min((picture_width - widened_part()) / 2, s32(room * 5 / 8));
}

void describe_sides(FrameNotes& notes)
{
    if (state_flags & front_end_states) {
        notes.sides = menu_ratio_expand ? Sides::Mirrored : Sides::Black;
        return;
    }
    if (view_count > 1) {
        notes.sides = split_screen_widened ? Sides::Shared : Sides::Black;
        if (!split_screen_widened) return;
        notes.fillsWindow = split_screen_fills_window;
        notes.widened = widened_part();
        notes.panel = find_panel();
        notes.menuShift = find_menu_shift();
    }
    if (!(state_flags & states_with_hud)) return;
    for (s32 view = 0; view < view_count; ++view) notes.hud.push_back(area_of(view));
    notes.boxes = find_boxes();
}

// A view's lens stays in its middle, while the label moves with what it holds to.
static s32 place_icon(s32 view, s32 x)
{
    if (view_count > 1 && !split_screen_widened) return x;
    const ScreenArea area = area_of(view);
    const f32 stretch = hud_widening * f32(picture_width) / f32(widened_part());
    return x + s32(std::lround(stretch * f32(area.anchorOf(x) - area.middle())));
}

void place_icons_beside_labels() { hud_x_hook = place_icon; }

}
