// See-through boxes with a frame, on which texts stand. Each is made of five elements.
#pragma once

#include "game/text/elements.h"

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

// Dark blue, between two corners in any order. Null when there are no more panels or elements.
extern Routine<Ptr<TextPanel>(s16 x0, s16 y0, s16 x1, s16 y1, u8 alpha, Ptr<UpdateElement> update, s32 detail, u8 kept)>
    open_text_panel;

// These do nothing to a panel that is null or closed.
extern Routine<void(Ptr<TextPanel> panel, s16 x0, s16 y0, s16 x1, s16 y1)> update_hud_element_group;    // moves it
extern Routine<void(Ptr<TextPanel> panel, const Rgba& inside, const Rgba& frame)> create_sprite_group;  // colours it
extern Routine<void(Ptr<TextPanel> panel)> close_hud_group;

// A panel waits beside the screen until it is needed.
inline Ptr<TextPanel> open_hidden_panel(u8 alpha = 192) { return open_text_panel(-20, 0, -10, 10, alpha, nullptr, 0, 0); }
inline void hide_panel(Ptr<TextPanel> panel) { update_hud_element_group(panel, -20, 0, -10, 10); }

extern Routine<void(s32 kept_too)> close_text_panels;

}
