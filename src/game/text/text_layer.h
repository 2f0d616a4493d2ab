// The text layer: what is written during a frame waits here, and is drawn over everything else at its end.
#pragma once

#include "game/text/text.h"

namespace game {

extern Routine<void(f32 alpha)> set_2d_alpha;                            // to 255; outside that all is opaque
extern Routine<void(s16 spacing)> set_line_spacing, set_letter_spacing;  // below 0 for the font's own
extern Routine<void(bool drawn)> draw_text_layer;                        // at the end of a frame
extern Routine<void()> reset_text_layer;                                 // at its start
extern Routine<s32(Text text, s16 limit)> text_byte_size;
extern Routine<void(Text text, s16 limit)> queue_text;

}
