// The words on the plates of a menu. They follow their plates, and turn with them.
#pragma once

#include "game/menus/column.h"

#include <algorithm>

namespace game {

struct LabelPlace {
    s32 x, y;
};
LabelPlace label_place(const Vec3& point, s32 view = 0, f32 pixels_to_the_right = 0);

// The cartridge may name either bound first.
inline bool lies_between(f32 value, f32 one, f32 other) { return value > std::min(one, other) && value < std::max(one, other); }

// By the slide of their plate, which turns it: words are gone between the first two, and pulse from the third on.
struct SlideBounds {
    f32 gone_lower, gone_upper, pulsing;
};

// Whether the plate's words are seen. Then the texts' alpha and colour are set for them.
bool begin_words(const MenuRow& plate, const SlideBounds& bounds);

// Of a column whose plates don't fade. Its words are faint before they are gone.
struct TurnBounds {
    f32 faint_upper, faint_lower, gone_upper, gone_lower, pulsing;
};
bool begin_words(const MenuItem& plate, const TurnBounds& bounds);

void draw_title(const MenuItem& plate, Text title);  // texts stay centred on their line afterwards
void reset_pulse_colours();
void end_labels();  // leaves the texts' style as others expect it

void draw_answers(s32 x, s32 distance, s32 y, bool is_yes);  // to a question, so far on either side of its middle

}
