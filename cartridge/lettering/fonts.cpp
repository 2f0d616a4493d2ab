#include "cartridge/lettering/fonts.h"

#include "cartridge/finer.h"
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

namespace {

// The part of a letter's plane that its image shows.
struct Cell {
    s32 left, top, width, height;

    Cell finer() const { return {finer_texels * left, finer_texels * top, finer_texels * width, finer_texels * height}; }
};

}

// What is dark around the letter tells how much of it covers what lies behind, from 0 to 1.
static Image letter_image(const Shape& shape, const Cell& cell, const auto& darkness_at, PixelFormat format)
{
    const PixelSize size = format == PixelFormat::Colour ? PixelSize::Bits32 : PixelSize::Bits8;
    return paint(u16(cell.width), u16(cell.height), format, size, [&](f32 column, f32 line) {
        const s32 x = cell.left + s32(column), y = cell.top + s32(line);
        const f32 ink = std::min(1.15f * shape.at(x, y), 1.0f), alpha = std::lerp(darkness_at(x, y), 1.0f, ink);
        const f32 light = ink > 0 ? ink / alpha : 0;
        return Colour{light, light, light, alpha};
    });
}

static Image rimmed_image(const Shape& shape, const Cell& cell, s32 rim, PixelFormat format)
{
    return letter_image(shape, cell, [&](s32 x, s32 y) { return 0.8f * shape.near(x, y, rim); }, format);
}

// Hinted letters are wider or narrower than drawn ones, and all of a font have somewhat more or less room on average.
static Letters finer_letters(std::string_view letters, LetterStyle style, const std::vector<Cell>& cells)
{
    style.size *= finer_texels;
    const std::vector<Shape> shapes = letter_shapes(letters, style);
    const auto room = [&](std::size_t i) { return f32(finer_texels * (cells[i].width - 1)); };  // the rims overlap
    f32 spacing = 0;
    for (std::size_t i = 0; i < letters.size(); ++i) spacing += (room(i) - f32(shapes[i].advance)) / f32(letters.size());

    Letters result;
    for (std::size_t i = 0; i < letters.size(); ++i) {
        const f32 advance = f32(shapes[i].advance), factor = std::clamp(room(i) / (advance + spacing), 0.9f, 1.1f);
        Cell cell = cells[i].finer();
        cell.left = -finer_texels / 2;
        result[letters[i]] = rimmed_image(shapes[i].stretched((room(i) - advance * factor) / 2, factor), cell, finer_texels,
                                          PixelFormat::Colour);
    }
    return result;
}

// Neighbours share the rim between them. What reaches beyond a capital and a descender loses its rim there.
static Lettering with_rim(std::string_view letters, const LetterStyle& style, s32 room_above = 0)
{
    const std::vector<Shape> shapes = letter_shapes(letters, style);
    const Shape &capital = shapes[letters.find('1')], &deepest = shapes[letters.find(letters == figures ? '/' : 'p')];
    const s32 top = capital.top - 2 - room_above, bottom = deepest.top + deepest.height + 1;
    Lettering lettering{.space = (style.size + 2) / 4, .letter_spacing = -1};
    std::vector<Cell> cells;
    for (const Shape& shape : shapes) cells.push_back({shape.left - 1, top, shape.width + 2, bottom - top});
    for (std::size_t i = 0; i < letters.size(); ++i)
        lettering.letters[letters[i]] = rimmed_image(shapes[i], cells[i], 1, PixelFormat::IntensityAlpha);
    lettering.finer = [=] { return finer_letters(letters, style, cells); };
    return lettering;
}

// They stand in boxes, and bring the room above them along. A speed's unit stands four pixels above the end of the gap.
static Lettering as_display(const Display& display, s32 room)
{
    Lettering lettering{.space = display.width, .letter_spacing = 0, .line_gap = 4, .line_spacing = room - 4};
    const auto draw = [=](s32 texels, PixelFormat format) {
        const Display finer{texels * display.width, texels * display.height, texels * display.bar, texels * display.margin};
        const Shape all_bars = display_shape('8', finer);
        Letters letters;
        for (const char character : std::string_view("0123456789-:.")) {
            const Shape shape = display_shape(character, finer);
            const s32 height = finer.height + texels * room;
            // The game draws an 8 behind each digit, which would be as easy to read.
            const auto darkness_at = [&](s32 x, s32 y) { return shape.width == all_bars.width ? 0.6f * all_bars.at(x, y) : 0; };
            letters[character] = letter_image(shape, {0, -height, shape.width, height}, darkness_at, format);
        }
        return letters;
    };
    lettering.letters = draw(1, PixelFormat::IntensityAlpha);
    lettering.finer = [=] { return draw(finer_texels, PixelFormat::Colour); };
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
    default: return with_rim(all_letters, {10, 550}, -1);  // so that the longest panels end above the hints
    }
}

const Lettering& lettering_of(s32 font)
{
    static std::map<s32, Lettering> made;
    if (!made.contains(font)) made[font] = design(font);
    return made[font];
}

namespace {

struct Place {
    u8 page, x, y;
};

}

static std::map<char, Place> places_of(const Letters& letters)
{
    std::map<char, Place> places;
    s32 x = 0, y = 0, page = 0;
    for (const auto& [code, letter] : letters) {
        if (x + letter.width > page_width) x = 0, y += letter.height;
        if (y + letter.height > page_height) y = 0, ++page;
        places[code] = {u8(page), u8(x), u8(y)};
        x += letter.width;
    }
    return places;
}

static std::vector<Image> pages_of(const Letters& letters, const std::map<char, Place>& places, u16 texels)
{
    std::vector<Image> pages;
    for (const auto& [code, letter] : letters) {
        const Place& place = places.at(code);
        const std::size_t pixel = letter.pixel_size == PixelSize::Bits32 ? 4 : 1, line = page_width * texels * pixel;
        if (place.page == pages.size())
            pages.push_back({u16(page_width * texels), u16(page_height * texels), letter.format, letter.pixel_size,
                             std::vector<u8>(line * page_height * texels)});
        for (std::size_t y = 0; y < letter.height; ++y)
            std::copy_n(letter.pixels.begin() + s64(y * letter.width * pixel), letter.width * pixel,
                        pages[place.page].pixels.begin() + s64((place.y * texels + y) * line + place.x * texels * pixel));
    }
    return pages;
}

static void put_font(s32 font)
{
    const Lettering& lettering = lettering_of(font);
    const std::map<char, Place> places = places_of(lettering.letters);
    ModelFile pages;
    for (const Image& page : pages_of(lettering.letters, places, 1))
        pages.images[std::string{char('a' + pages.images.size())}] = page;

    const Image& zero = lettering.letters.at('0');
    File file;
    file.add<u8>(0, 0, zero.height, lettering.line_gap, lettering.line_spacing, 0, zero.width, lettering.space);
    file.add<u8>(lettering.letter_spacing, 0, 0, pages.images.size(), lettering.letters.size(), 0, 0, 0);
    for (const auto& [code, letter] : lettering.letters) {
        const auto& [page, x, y] = places.at(code);
        file.add<u32>(0).add<u8>(code, page, x, y, x + letter.width - 1, y + letter.height - 1, 0, 0);
    }
    put_resource(file::font_glyphs + font, file);
    put_resource(file::font_pages + font, pages);
}

static const FinerPack finer_fonts("lettering", [] {
    std::vector<FinerImage> all;
    for (s32 font = 0; font < font_count; ++font) {
        const Lettering& lettering = lettering_of(font);
        const std::map<char, Place> places = places_of(lettering.letters);
        const std::vector<Image> pages = pages_of(lettering.letters, places, 1);
        const std::vector<Image> finer = pages_of(lettering.finer(), places, finer_texels);
        for (std::size_t i = 0; i < pages.size(); ++i) all.push_back({pages[i], finer[i]});
    }
    return all;
});

static const Subject fonts("fonts", [] {
    for (s32 font = 0; font < font_count; ++font) put_font(font);

    const Ptr<PaletteColour> palette = room(text_palette);
    for (s32 i = 0; i < pulsing_colour; ++i) palette[i].colour = 0xFFFFFFFF;
    // The first is for shadows and unlit segments, but for dim words too, which would merge with their rims if it were darker.
    const std::pair<s32, u32> colours[] = {
        {0, 0x6C6CA0CC},  {3, 0x9090A050},  {4, 0xFF5040FF},  {5, 0x50A0FFFF},
        {11, 0x60D060FF}, {14, 0xFFD050FF}, {17, 0xFFD050FF},
    };
    for (const auto& [number, colour] : colours) palette[number].colour = colour;
    put<u32>(0x80118E28, 0xFFE860FF, 0xFF9020FF);  // of texts that pulse
    put<u32>(0x801146BC, 0xFFE860FF, 0xFF9020FF);

    put(text_align_v, AlignV::Top);
    put<f32>(address_of(text_depth).address, -1);
    put<f32>(address_of(text_alpha).address, -1);
    put_text(0x80121DE8, "...");
});

}
