// See-through boxes with a frame, on which texts stand. Each is made of five elements.
#pragma once

#include "game/text/elements.h"
#include "game/text/text.h"

namespace game {

struct Rgba {
    Small<u8> red, green, blue, alpha;
};

struct TextPanel {
    Small<u8> in_use, kept;
    Rgba inside_colour, frame_colour;
    GAP(0x0A, 0x0C)
    Ptr<HudElement> top, left, inside, right, bottom;
};
static_assert(sizeof(TextPanel) == 32);
inline constexpr Global<TextPanel[16]> text_panels{0x80116DE4};

// Dark blue, between two corners in any order. Null when there are no more panels or elements.
extern Routine<Ptr<TextPanel>(s16 x0, s16 y0, s16 x1, s16 y1, u8 alpha, Ptr<UpdateElement> update, s32 detail, u8 kept)>
    open_text_panel;

// These do nothing to a panel that is null or closed.
extern Routine<void(Ptr<TextPanel> panel, s16 x0, s16 y0, s16 x1, s16 y1)> update_hud_element_group;    // moves it
extern Routine<void(Ptr<TextPanel> panel, const Rgba& inside, const Rgba& frame)> create_sprite_group;  // colours it
extern Routine<void(Ptr<TextPanel> panel)> close_hud_group;

constexpr u8 usual_panel_alpha = 176, dark_panel_alpha = 192;
inline Ptr<TextPanel> open_panel(s32 left, s32 top, s32 right, s32 bottom, u8 alpha = usual_panel_alpha)
{
    return open_text_panel(left, top, right, bottom, alpha, nullptr, 0, 0);
}
inline void close_panel(Ptr<TextPanel>& panel) { close_hud_group(std::exchange(panel, nullptr)); }

// Behind lines of the current font, around the middle of the first one's upper edge.
Ptr<TextPanel> open_panel_behind(s32 x, s32 top, s32 width, s32 lines, Ptr<UpdateElement> update = nullptr);

// A panel waits beside the screen until it is needed.
inline Ptr<TextPanel> open_hidden_panel(u8 alpha = dark_panel_alpha) { return open_panel(-20, 0, -10, 10, alpha); }
inline void hide_panel(Ptr<TextPanel> panel) { update_hud_element_group(panel, -20, 0, -10, 10); }

extern Routine<void(s32 kept_too)> close_text_panels;

// The title of a page, at the top of the screen. Its panel is opened when there is none. Both select the title's font.
void fit_page_title(Ptr<TextPanel>& panel, Text title);
void draw_page_title(Text title);

}
