// What all trees of a window share. It belongs to the thread that draws.
#pragma once

#include "ui/layout/boxes/style_sheet.h"
#include "ui/layout/desktop.h"
#include "ui/layout/painting/images.h"
#include "ui/layout/text/fonts.h"

namespace zarnui {

struct Stage {
    Fonts fonts;
    Images images = {};
    StyleSheet sheet = {};
    Desktop desktop = {};
    Point size = {};
    double seconds = 0;
    bool inspects_hovered = false;

    // Screens are made for this size. A wider window has more room, and in a narrower one all is smaller.
    float dp() const
    {
        constexpr Point designed{1440, 1080};
        return std::min(size.x / designed.x, size.y / designed.y);
    }

    // Of what is no node of its own: a part of a text, of a scroll bar or of a field.
    ComputedStyle style_of(const Subject& part, const ComputedStyle& around) const
    {
        ComputedStyle style = ComputedStyle::below(around);
        style.apply(sheet.match(part), dp());
        return style;
    }
};

}
