#include "game/text/panels.h"

#include "game/text/element_table.h"
#include "game/text/font.h"
#include "game/text/text_style.h"

#include <algorithm>

namespace game {

constexpr Ptr<HudElement> TextPanel::* parts[] = {&TextPanel::top, &TextPanel::left, &TextPanel::inside, &TextPanel::right,
                                                  &TextPanel::bottom};
constexpr u8 inside_blue = 16, frame_blue = 192;
constexpr s32 title_top = 10, title_margin = 4, title_side_margin = 8;

static void colour_parts(TextPanel& panel)
{
    for (const auto part : parts) {
        Rgba& colour = part == &TextPanel::inside ? panel.inside_colour : panel.frame_colour;
        HudElement& element = *(panel.*part);
        element.colour = address_of(colour);
        element.alpha = colour.alpha;
        register_2d_element(element);
    }
}

static void make_blue(Rgba& colour, u8 blue, u8 alpha)
{
    colour.red = colour.green = 0;
    colour.blue = blue;
    colour.alpha = alpha;
}

GAME_ROUTINE(0x800B3B4C, Ptr<TextPanel>, open_text_panel)
(s16 x0, s16 y0, s16 x1, s16 y1, u8 alpha, Ptr<UpdateElement> update, s32 detail, u8 kept)
{
    const auto free = std::ranges::find_if(text_panels, [](const TextPanel& panel) { return !panel.in_use; });
    if (free == text_panels.end()) return nullptr;
    const Ptr<TextPanel> panel = address_of(*free);
    panel->in_use = 1;
    panel->kept = kept;
    make_blue(panel->inside_colour, inside_blue, alpha);
    make_blue(panel->frame_colour, frame_blue, alpha);

    for (const auto part : parts) {
        const Ptr<HudElement> element = *panel.*part = create_hud_element(box_element, x0, y0);
        if (!element) {
            close_hud_group(panel);
            return nullptr;
        }
        element->update = update;
        element->detail = detail;
        element->owner = part == &TextPanel::top ? s32(panel.address) : 0;
    }
    colour_parts(*panel);
    update_hud_element_group(panel, x0, y0, x1, y1);
    return panel;
}

Ptr<TextPanel> open_panel_behind(s32 x, s32 top, s32 width, s32 lines, Ptr<UpdateElement> update)
{
    return open_text_panel(x - width / 2 - 8, top - 4, x + width / 2 + 8, top + lines * get_line_height() + 4,
                           usual_panel_alpha, update, 0, 0);
}

static bool is_open(Ptr<TextPanel> panel) { return panel && panel->in_use; }

static void place(HudElement& element, s32 x, s32 y, s32 width, s32 height)
{
    element.x = x;
    element.y = y;
    element.width = width;
    element.height = height;
    register_2d_element(element);
}

GAME_ROUTINE(0x800B39BC, void, update_hud_element_group)(Ptr<TextPanel> panel, s16 x0, s16 y0, s16 x1, s16 y1)
{
    if (!is_open(panel)) return;
    const s32 x = std::min(x0, x1), y = std::min(y0, y1);
    const s32 width = std::max(x0, x1) - x, height = std::max(y0, y1) - y;
    place(*panel->top, x, y, width, 1);
    place(*panel->left, x, y + 1, 1, height - 2);
    place(*panel->inside, x + 1, y + 1, width - 2, height - 2);
    place(*panel->right, x + width - 1, y + 1, 1, height - 2);
    place(*panel->bottom, x, y + height - 1, width, 1);
}

GAME_ROUTINE(0x800DC794, void, create_sprite_group)(Ptr<TextPanel> panel, const Rgba& inside, const Rgba& frame)
{
    if (!is_open(panel)) return;
    panel->inside_colour = inside;
    panel->frame_colour = frame;
    colour_parts(*panel);
}

GAME_ROUTINE(0x800DC720, void, close_hud_group)(Ptr<TextPanel> panel)
{
    if (!is_open(panel)) return;
    for (const auto part : parts)
        if (*panel.*part) unlink_hud_elements(std::exchange(*panel.*part, nullptr));
    panel->in_use = 0;
}

GAME_ROUTINE(0x800B45BC, void, close_text_panels)(s32 kept_too)
{
    for (TextPanel& panel : text_panels)
        if (kept_too || !panel.kept) close_hud_group(address_of(panel));
}

void fit_page_title(Ptr<TextPanel>& panel, Text title)
{
    select_font_locked(title_font);
    const s32 half = measure_text_width(title, whole_text) / 2 + title_side_margin, top = title_top - title_margin;
    const s32 left = screen_middle - half, right = screen_middle + half, bottom = title_top + get_line_height() + title_margin;
    if (panel) update_hud_element_group(panel, left, top, right, bottom);
    else panel = open_panel(left, top, right, bottom);
}

void draw_page_title(Text title)
{
    select_font_locked(title_font);
    set_text_color(normal_colour);
    draw_centred(screen_middle, title_top, title);
}

}
