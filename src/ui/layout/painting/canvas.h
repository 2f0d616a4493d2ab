// Makes triangles of boxes, pictures and letters. Curved and turned edges fade over one pixel, so they need no antialiasing.
#pragma once

#include "ui/layout/text/fonts.h"

namespace zarnui {

class Canvas {
public:
    Canvas(DrawList& list, Fonts& fonts) : list(list), fonts(fonts) {}

    // For what follows.
    Matrix matrix;
    Rect clip;
    float opacity = 1;

    void box(const Rect& area, const Edges& border, const ComputedStyle& style);  // its background and border
    void picture(const SharedTexture& texture, const Rect& area, Color tint);
    void letter(const Font& font, const Glyph& glyph, float size, Point pen, Color color);

    Rect snapped(const Rect& area) const;  // to the window's pixels, unless it is scaled or turned

private:
    struct Outline;

    void fill(const Outline& outline, Color color);
    void stroke(const Outline& outline, const Edges& border, const ComputedStyle& style);
    void quad(const SharedTexture& texture, const Rect& area, const Rect& texels, Color color);
    void join(uint32_t first, uint32_t second, uint32_t width);
    uint32_t use(const SharedTexture& texture);  // gives the index of the next vertex
    Color faded(Color color, float share = 1) const;

    DrawList& list;
    Fonts& fonts;
};

}
