// One font, which serves as all sixteen of the game's, and the colours of the texts.

#include "cartridge/letters.h"
#include "cartridge/models/model_file.h"
#include "game/core/files.h"
#include "game/text/font.h"
#include "game/text/text_style.h"

#include <algorithm>

namespace cartridge {

using namespace game;

constexpr s32 page_width = 128, page_height = 64;
constexpr s32 columns = page_width / letter_width, letters_on_page = columns * (page_height / letter_height);
constexpr s32 letter_count = last_letter - first_letter + 1;
// Rounded up, so that letters left over get a page of their own.
constexpr s32 page_count = (letter_count + letters_on_page - 1) / letters_on_page;

namespace {

// The page and the top left pixel of a letter's cell. Cells fill a row, then the next row, then
// the next page. The glyphs and the painted pages both take their places from here, so they agree.
struct Place {
    s32 page, x, y;

    explicit Place(char letter)
    {
        const s32 number = letter - first_letter;
        page = number / letters_on_page;
        x = number % columns * letter_width;
        y = number % letters_on_page / columns * letter_height;
    }
};

}

static File glyph_file()
{
    File file;
    const u8 space_width = 4, letter_spacing = 1;
    // Counts and sizes go in as single bytes, so none of them may pass 255.
    file.add<u8>(0, 1, letter_height, 1, 0, 0, letter_width, space_width, letter_spacing, 0, 0, page_count, letter_count, 0, 0,
                 0);
    for (char letter = first_letter; letter <= last_letter; ++letter) {
        const Place place(letter);
        // The box takes just the columns from the first to the last that the letter uses, both
        // included, but the whole height of the cell.
        file.add<u32>(0).add<u8>(letter, place.page, place.x + first_column(letter), place.y, place.x + last_column(letter),
                                 place.y + letter_height - 1, 0, 0);
    }
    return file;
}

static File page_file()
{
    std::map<std::string, Image> pages;
    for (s32 i = 0; i < page_count; ++i)
        pages["page " + std::to_string(i)] = {page_width, page_height, PixelFormat::Intensity, PixelSize::Bits4,
                                              std::vector<u8>(page_width * page_height / 2)};
    for (char letter = first_letter; letter <= last_letter; ++letter) {
        const Place place(letter);
        Image& page = pages["page " + std::to_string(place.page)];
        for (s32 y = 0; y < letter_height; ++y)
            for (s32 x = 0; x < letter_width; ++x) {
                const s32 pixel = (place.y + y) * page_width + place.x + x;
                // Two pixels share a byte, the left one in its upper half: pixel 5 is the lower
                // half of byte 2. The "or" keeps a neighbour that is already there.
                if (letter_has(letter, x, y)) page.pixels[std::size_t(pixel / 2)] |= pixel % 2 ? 0x0F : 0xF0;
            }
    }
    return ModelFile{.images = pages}.write();
}

static const Subject fonts("fonts", [] {
    const File glyphs = glyph_file(), pages = page_file();
    for (u8 i = 0; i < font_count; ++i) {
        put_resource(file::font_glyphs + i, glyphs);
        put_resource(file::font_pages + i, pages, Bank::Models);
    }

    const Ptr<u32> palette = room<u32>(0x80118E34, 2 * pulsing_colour);
    // A colour takes two words, of which just the first is set here: colour 5 is at word 10. All
    // start white, and those without an entry in the list below stay so.
    for (s32 i = 0; i < pulsing_colour; ++i) palette[2 * i] = 0xFFFFFFFF;
    const std::pair<s32, u32> colours[] = {
        {0, 0x202020FF}, {3, 0x808080FF}, {4, 0xFF5040FF}, {5, 0x50A0FFFF}, {11, 0x60D060FF}, {14, 0xFFE040FF},
    };
    for (const auto& [number, colour] : colours) palette[2 * number] = colour;
    put<u32>(0x80118E28, 0xFFFFFFFF, 0xFFC040FF);  // of texts that pulse
    put<u32>(0x801146BC, 0xFFFFFFFF, 0xFFC040FF);

    put(text_align_v, AlignV::Top);
    put<f32>(address_of(text_depth).address, -1);
    put<f32>(address_of(text_alpha).address, -1);
    put_text(0x80121DE8, "...");
});

}
