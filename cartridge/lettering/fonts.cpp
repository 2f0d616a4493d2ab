#include "cartridge/lettering/fonts.h"

#include "cartridge/models/model_file.h"
#include "game/core/data/files.h"
#include "game/text/font.h"
#include "game/text/text_style.h"

#include <cmath>

namespace cartridge {

using namespace game;

constexpr std::string_view figures = "0123456789:./+-%";
constexpr std::string_view all_letters =
    "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz!\"#$%&'()*+,-./:;<=>?@[\\]^_`{|}~";

// A page fills the texture memory.
constexpr s32 page_width = 64, page_height = 64;

static Image letter_image(const Shape& shape, s32 top, s32 bottom, s32 rim)
{
    return paint(u16(shape.width + 2 * rim), u16(bottom - top), PixelFormat::IntensityAlpha, PixelSize::Bits8,
                 [&](f32 column, f32 line) {
                     const s32 x = shape.left - rim + s32(column), y = top + s32(line);
                     const f32 ink = std::min(1.15f * shape.at(x, y), 1.0f),
                               alpha = std::lerp(0.8f * shape.near(x, y, rim), 1.0f, ink);
                     return Colour{.red = ink > 0 ? ink / alpha : 0, .alpha = alpha};
                 });
}

// Neighbours share the rim between them. What reaches beyond a capital and a descender loses its rim there.
static Lettering with_rim(std::string_view letters, const LetterStyle& style, s32 room_above = 0)
{
    const std::vector<Shape> shapes = letter_shapes(letters, style);
    const Shape &capital = shapes[letters.find('1')], &deepest = shapes[letters.find(letters == figures ? '/' : 'p')];
    Lettering lettering{.space = (style.size + 2) / 4, .letter_spacing = -1};
    for (std::size_t i = 0; i < letters.size(); ++i)
        lettering.letters[letters[i]] =
            letter_image(shapes[i], capital.top - 2 - room_above, deepest.top + deepest.height + 1, 1);
    return lettering;
}

// They stand in boxes, and bring the room above them along. A speed's unit stands four pixels above the end of the gap.
static Lettering as_display(const Display& display, s32 room)
{
    Lettering lettering{.space = display.width, .letter_spacing = 0, .line_gap = 4, .line_spacing = room - 4};
    for (const char character : std::string_view("0123456789-:."))
        lettering.letters[character] = letter_image(display_shape(character, display), -display.height - room, 0, 0);
    return lettering;
}

static Lettering design(s32 font)
{
    switch (font) {
    case 1: return as_display(middle_display, 2);
    case 2: return as_display(small_display, 2);
    case 3: return with_rim(figures, {10, 600});
    case 4: return as_display(large_display, 3);
    case 5: return with_rim(figures, {16, 800, true}, 2);  // so that a place stands on one line with its name
    case 6: return with_rim(figures, {11, 800, true});
    case 7: return with_rim(figures, {9, 700, true});
    case 8: return with_rim(figures, {24, 850, true});
    case 9: return with_rim(figures, {26, 850, true});
    case 10:
    case 14: return with_rim(all_letters, {12, 700});
    case 12: return with_rim(all_letters, {8, 550});
    case 13: return with_rim(all_letters, {15, 800, true});
    default: return with_rim(all_letters, {10, 550});
    }
}

const Lettering& lettering_of(s32 font)
{
    static std::map<s32, Lettering> made;
    if (!made.contains(font)) made[font] = design(font);
    return made[font];
}

static void copy_onto(Image& page, const Image& letter, s32 left, s32 top)
{
    for (s32 y = 0; y < letter.height; ++y)
        std::copy_n(letter.pixels.begin() + y * letter.width, letter.width,
                    page.pixels.begin() + (top + y) * page_width + left);
}

static void put_font(s32 font)
{
    const Lettering& lettering = lettering_of(font);
    const s32 height = lettering.letters.at('0').height;
    ModelFile pages;
    File glyphs;
    s32 x = 0, y = 0, page = 0;
    for (const auto& [code, letter] : lettering.letters) {
        if (x + letter.width > page_width) x = 0, y += height;
        if (y + height > page_height) y = 0, ++page;
        const std::string name{char('a' + page)};
        if (!pages.images.contains(name))
            pages.images[name] = {page_width, page_height, letter.format, letter.pixel_size,
                                  std::vector<u8>(page_width * page_height)};
        copy_onto(pages.images[name], letter, x, y);
        glyphs.add<u32>(0).add<u8>(code, page, x, y, x + letter.width - 1, y + height - 1, 0, 0);
        x += letter.width;
    }

    const s32 cell_width = lettering.letters.at('0').width;
    File file;
    file.add<u8>(0, 0, height, lettering.line_gap, lettering.line_spacing, 0, cell_width, lettering.space);
    file.add<u8>(lettering.letter_spacing, 0, 0, page + 1, lettering.letters.size(), 0, 0, 0);
    file.bytes.insert(file.bytes.end(), glyphs.bytes.begin(), glyphs.bytes.end());
    put_resource(file::font_glyphs + font, file);
    put_resource(file::font_pages + font, pages);
}

static const Subject fonts("fonts", [] {
    for (s32 font = 0; font < font_count; ++font) put_font(font);

    const Ptr<u32> palette = room<u32>(0x80118E34, 2 * pulsing_colour);
    for (s32 i = 0; i < pulsing_colour; ++i) palette[2 * i] = 0xFFFFFFFF;
    // The first is for shadows and unlit segments, but for dim words too, which would merge with their rims if it were dark.
    const std::pair<s32, u32> colours[] = {
        {0, 0x9898C880},  {3, 0x9090A050},  {4, 0xFF5040FF},  {5, 0x50A0FFFF},
        {11, 0x60D060FF}, {14, 0xFFD050FF}, {17, 0xFFD050FF},
    };
    for (const auto& [number, colour] : colours) palette[2 * number] = colour;
    put<u32>(0x80118E28, 0xFFE860FF, 0xFF9020FF);  // of texts that pulse
    put<u32>(0x801146BC, 0xFFE860FF, 0xFF9020FF);

    put(text_align_v, AlignV::Top);
    put<f32>(address_of(text_depth).address, -1);
    put<f32>(address_of(text_alpha).address, -1);
    put_text(0x80121DE8, "...");
});

}
