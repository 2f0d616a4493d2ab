#include "cartridge/lettering/shapes.h"

#include "base/errors.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_MULTIPLE_MASTERS_H

#include <cmath>
#include <span>

namespace cartridge {

f32 Shape::at(s32 x, s32 y) const
{
    const bool inside = x >= left && x < left + width && y >= top && y < top + height;
    return inside ? cover[std::size_t((y - top) * width + x - left)] : 0;
}

f32 Shape::near(s32 x, s32 y, s32 reach) const
{
    f32 most = 0;
    for (s32 down = -reach; down <= reach; ++down)
        for (s32 aside = -reach; aside <= reach; ++aside)
            most = std::max(most, at(x + aside, y + down) * std::clamp(f32(reach + 1 - std::hypot(aside, down)), 0.0f, 1.0f));
    return most;
}

f32 Shape::around_middle(f32 x, f32 y) const
{
    return at(left + width / 2 + s32(std::floor(x)), top + height / 2 + s32(std::floor(y)));
}

Image Shape::centred(u16 image_width, u16 image_height, s32 rim) const
{
    return paint(image_width, image_height, PixelFormat::IntensityAlpha, PixelSize::Bits8, [&](f32 place_x, f32 place_y) {
        const s32 x = left + s32(place_x) - (image_width - width) / 2, y = top + s32(place_y) - (image_height - height) / 2;
        return Colour{.red = at(x, y), .alpha = near(x, y, rim)};
    });
}

static Shape rendered(const FT_GlyphSlotRec& glyph)
{
    const FT_Bitmap& bitmap = glyph.bitmap;
    Shape shape{glyph.bitmap_left, -glyph.bitmap_top, s32(bitmap.width), s32(bitmap.rows), {}, s32(glyph.advance.x / 64)};
    for (s32 y = 0; y < shape.height; ++y)
        for (s32 x = 0; x < shape.width; ++x) shape.cover.push_back(f32(bitmap.buffer[y * bitmap.pitch + x]) / 255);
    return shape;
}

// Columns with hardly any ink would only part a letter from its neighbour: "Of f".
static Shape trimmed(const Shape& shape, f32 faint)
{
    const auto is_faint = [&](s32 x) {
        for (s32 y = shape.top; y < shape.top + shape.height; ++y)
            if (shape.at(x, y) > faint) return false;
        return true;
    };
    Shape result{shape.left, shape.top, shape.width, shape.height, {}, shape.advance};
    while (result.width > 1 && is_faint(result.left)) ++result.left, --result.width;
    while (result.width > 1 && is_faint(result.left + result.width - 1)) --result.width;
    for (s32 i = 0; i < result.width * result.height; ++i)
        result.cover.push_back(shape.at(result.left + i % result.width, result.top + i / result.width));
    return result;
}

Shape Shape::stretched(f32 start, f32 factor) const
{
    const auto place = [=](s32 x) { return start + f32(x) * factor; };
    Shape result{s32(std::floor(place(left))) - 1, top, s32(std::ceil(f32(width) * factor)) + 3, height, {}, advance};
    for (s32 y = top; y < top + height; ++y)
        for (s32 column = 0; column < result.width; ++column) {
            const f32 x = (f32(result.left + column) + 0.5f - start) / factor - 0.5f, before = std::floor(x);
            result.cover.push_back(std::lerp(at(s32(before), y), at(s32(before) + 1, y), x - before));
        }
    return result;
}

static void set_weight_and_slant(FT_Library library, FT_Face face, const LetterStyle& style)
{
    constexpr FT_Fixed one = 1 << 16;
    FT_MM_Var* axes;
    FT_Get_MM_Var(face, &axes);
    std::vector<FT_Fixed> values;
    for (const FT_Var_Axis& axis : std::span(axes->axis, axes->num_axis))
        values.push_back(axis.tag == FT_MAKE_TAG('w', 'g', 'h', 't') ? style.weight * one : axis.def);
    FT_Set_Var_Design_Coordinates(face, axes->num_axis, values.data());
    FT_Done_MM_Var(library, axes);

    // About the middle of small letters, a quarter of the size above the baseline: so they stay between their neighbours.
    const f32 slant = style.italic ? 0.18f : 0;
    FT_Matrix slanted{one, FT_Fixed(slant * one), 0, one};
    FT_Vector back{FT_Pos(-slant * f32(style.size) / 4 * 64), 0};
    FT_Set_Transform(face, &slanted, &back);
}

std::vector<Shape> letter_shapes(std::string_view letters, const LetterStyle& style)
{
    FT_Library library;
    FT_Face face;
    if (FT_Init_FreeType(&library) || FT_New_Face(library, CARTRIDGE_TYPEFACE, 0, &face))
        base::fail("Cartridge: can't read the typeface %s", CARTRIDGE_TYPEFACE);
    set_weight_and_slant(library, face, style);
    FT_Set_Pixel_Sizes(face, 0, FT_UInt(style.size));

    std::vector<Shape> shapes;
    const FT_Int32 hinting = style.italic ? FT_LOAD_TARGET_LIGHT : FT_LOAD_TARGET_NORMAL;
    const f32 faint = style.italic ? 0.2f : 0.4f;  // stems that stand upright fill their columns
    for (const char letter : letters) {
        if (FT_Load_Char(face, u8(letter), FT_LOAD_RENDER | FT_LOAD_FORCE_AUTOHINT | hinting))
            base::fail("Cartridge: can't draw the letter %c", letter);
        shapes.push_back(letter == ' ' ? Shape{.width = style.size / 4} : trimmed(rendered(*face->glyph), faint));
    }
    FT_Done_FreeType(library);
    return shapes;
}

Shape word_shape(std::string_view word, const LetterStyle& style, s32 spacing)
{
    const std::vector<Shape> letters = letter_shapes(word, style);
    Shape shape{.width = -spacing};
    s32 bottom = 0;
    for (const Shape& letter : letters) {
        shape.width += letter.width + spacing;
        shape.top = std::min(shape.top, letter.top);
        bottom = std::max(bottom, letter.top + letter.height);
    }
    shape.height = bottom - shape.top;
    for (s32 y = shape.top; y < bottom; ++y)
        for (const Shape& letter : letters)
            for (s32 x = 0; x < letter.width + (&letter == &letters.back() ? 0 : spacing); ++x)
                shape.cover.push_back(letter.at(letter.left + x, y));
    return shape;
}

// The top bar is the lowest bit; clockwise from there, and the middle one last.
constexpr u8 bars_of_digit[] = {0x3F, 0x06, 0x5B, 0x4F, 0x66, 0x6D, 0x7D, 0x07, 0x7F, 0x6F};
constexpr u8 middle_bar = 0x40;

// Bars meet at a slant, with a gap that tells lit ones from those behind them.
static bool is_lit(u8 bars, const Display& display, f32 x, f32 y)
{
    const f32 half_bar = f32(display.bar) / 2, gap = 0.15f * half_bar;
    const f32 from_middle = y - f32(display.height) / 2, to_row = f32(display.height) / 2 - half_bar;
    const f32 outwards = std::abs(x - f32(display.width) / 2) - f32(display.width) / 2 + half_bar;
    const f32 beyond_row = std::max(std::abs(from_middle) - to_row, -std::abs(from_middle));

    const bool left = x < f32(display.width) / 2, above = from_middle < 0;
    if (outwards > beyond_row + gap)
        return outwards > -half_bar && std::abs(from_middle) > gap && bars >> (left ? above ? 5 : 4 : above ? 1 : 2) & 1;
    if (outwards > beyond_row - gap || beyond_row < -half_bar) return false;
    return bars >> (std::abs(from_middle) < half_bar ? 6 : above ? 0 : 3) & 1;
}

static f32 digit_cover(u8 bars, const Display& display, s32 x, s32 y)
{
    constexpr s32 samples = 4;  // across and down
    s32 lit = 0;
    for (s32 i = 0; i < samples * samples; ++i)
        lit +=
            is_lit(bars, display, f32(x) + (f32(i % samples) + 0.5f) / samples, f32(y) + (f32(i / samples) + 0.5f) / samples);
    return f32(lit) / (samples * samples);
}

Shape display_shape(char character, const Display& display)
{
    const u8 bars = character >= '0' && character <= '9' ? bars_of_digit[character - '0'] : character == '-' ? middle_bar : 0;
    const s32 margin = bars ? display.margin : 0, upper_dot = display.height / 4,
              lower_dot = display.height - upper_dot - display.bar;
    Shape shape{0, -display.height, bars ? display.width + 2 * margin : display.bar, display.height};
    for (s32 y = 0; y < shape.height; ++y) {
        const auto is_dot_at = [&](s32 top) { return y >= top && y < top + display.bar; };
        const bool has_dot =
            character == ':' ? is_dot_at(upper_dot) || is_dot_at(lower_dot) : is_dot_at(shape.height - display.bar);
        for (s32 x = -margin; x < shape.width - margin; ++x)
            shape.cover.push_back(!bars ? f32(has_dot) : x < 0 || x >= display.width ? 0 : digit_cover(bars, display, x, y));
    }
    return shape;
}

}
