// Lines of text, centred one below the other, and the panel that is put behind them.
#pragma once

#include "game/text/panels.h"
#include "game/text/text.h"

namespace game::frontend {

struct Lines {
    s32 x, y;
    s32 squeeze = 0;  // pixels by which they stand closer than their font says
    s32 width = 20;   // of the widest

    void add(Text text);
    void skip();
    void frame(Ptr<TextPanel> panel, s32 top, s32 margin) const;  // in the middle of the screen
};

void draw_adjoining_answers(s32 x, s32 y, bool is_yes);  // to a question, on either side of its middle

}
