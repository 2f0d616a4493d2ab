#include "game/text/font.h"

#include "game/core/data/files.h"
#include "game/core/data/heap.h"
#include "game/core/data/model_file.h"
#include "game/core/data/resources.h"
#include "game/core/devices/screen.h"
#include "game/scene/flat.h"
#include "game/text/text.h"
#include "game/text/text_style.h"

#include <algorithm>

namespace game {

const Live<s32> glyph_resource{0x80149780};
const Live<s32> page_resource{0x801497A4};
const Live<Ptr<Heap>> page_heap{0x80114740};
const Live<Ptr<TextureHeader>[16]> pages{0x80149820};
const Live<s16[256]> glyph_by_code{0x80149878};  // -1 for none
const Live<s32> page_format{0x80149B08};
const Live<s32> page_pixel_size{0x80149B28};

static s32 find_glyph(u16 code) { return code < 256 && code != ' ' ? glyph_by_code[code] : -1; }

static s32 load_font_file(s32 id, Storage storage, Ptr<Heap> heap)
{
    if (const Resource loaded = resource_find(id, Storage::Any)) return loaded.number;
    const Resource resource = resource_load(id, false, false, storage, heap);
    resource_retain(resource);
    return resource.number;
}

// The game also leaves the result in s3, where nobody reads it.
GAME_ROUTINE(0x800B4200, s32, select_font, s2)(s32 wanted)
{
    const s32 previous = current_font;
    current_font = wanted;
    if (wanted == no_font) return previous;
    glyph_resource = load_font_file(file::font_glyphs + wanted, Storage::Movable, nullptr);
    page_resource = load_font_file(file::font_pages + wanted, Storage::Fixed, page_heap);
    build_glyph_table(wanted != previous);
    if (wanted == 0) set_font_fixed_width(1);
    return previous;
}

GAME_ROUTINE(0x800B42F0, s32, select_font_locked)(s32 wanted)
{
    const Lock lock(text_lock);
    return select_font(wanted);
}

GAME_ROUTINE(0x800B41C0, s32, set_font_fixed_width)(s32 fixed)
{
    build_glyph_table(false);
    const s8 previous = s8(font->fixed_width);
    font->fixed_width = fixed;
    return previous;
}

// The tables follow the font's files, which may have moved since the last text.
GAME_ROUTINE(0x800B3D18, void, build_glyph_table, t0)(bool afresh)
{
    debug_noop({s16(glyph_resource)}, 0, 0);
    const Ptr<Font> loaded = resource_table[glyph_resource].address().as<Font>();
    if (afresh || loaded != font) {
        const Ptr<Glyph> first = (loaded + 1).as<Glyph>();
        const s32 count = loaded->glyphs;
        font = loaded;
        glyphs = first;
        for (Small<s16>& glyph : glyph_by_code) glyph = -1;
        for (s32 i = 0; i < count; ++i) {
            if (font->kerned) first[i].kerning = (first + count).as<u8>() + i * count;
            glyph_by_code[first[i].code] = i;
        }
    }
    const Ptr<TextureHeader> first_page = model_texture_headers[page_resource].headers;
    for (u32 i = 0; i < std::min<u32>(font->pages, pages.size()); ++i) pages[i] = first_page + i;
    if (afresh) {
        line_spacing = font->line_spacing;
        letter_spacing = font->letter_spacing;
    }
    const bool intensity_only = font->page_format == page_of_four_bits;
    page_format = intensity_only ? 4 : 3;
    page_pixel_size = intensity_only ? 0 : 1;
}

GAME_ROUTINE(0x800B3F00, s32, get_font_height)()
{
    build_glyph_table(false);
    return font->height;
}

GAME_ROUTINE(0x800B3F28, s32, get_font_line_gap)()
{
    build_glyph_table(false);
    return font->line_gap;
}

GAME_ROUTINE(0x800B7128, s16, get_font_line_advance)() { return s16(get_font_height() + get_font_line_gap()); }
GAME_ROUTINE(0x800B3D0C, s32, get_extra_line_spacing)() { return line_spacing; }
GAME_ROUTINE(0x800BDEB0, s32, get_letter_spacing)() { return letter_spacing; }

GAME_ROUTINE(0x800B3F50, s16, get_line_height)()
{
    build_glyph_table(false);
    return s16(font->height + font->line_gap + line_spacing);
}

GAME_ROUTINE(0x800BDDFC, s32, get_char_width)(u16 code)
{
    build_glyph_table(false);
    if (font->fixed_width) return font->cell_width;
    if (code == '\n') return 0;
    const s32 glyph = find_glyph(code);
    return glyph < 0 ? s32(font->space_width) : glyphs[glyph].width();
}

GAME_ROUTINE(0x800B3FA4, s32, measure_text_width)(Text text, s16 limit)
{
    build_glyph_table(false);
    const Codes codes(text);
    const s32 length = codes.length(limit);
    s32 width = 0;
    s32 previous = -1;
    for (s32 i = 0; i < length; ++i) {
        if (font->fixed_width) {
            width += font->cell_width + letter_spacing;
            continue;
        }
        if (codes[i] == '\n') break;
        const s32 glyph = find_glyph(codes[i]);
        if (glyph < 0) width += font->space_width;
        else width += glyphs[glyph].width() + letter_spacing;
        // As the game does: nothing moves back towards glyph 0.
        if (glyph >= 0 && previous > 0 && font->kerned) width -= glyphs[glyph].kerning[previous];
        previous = glyph;
    }
    return width - letter_spacing;
}

static void load_page(const TextureHeader& page)
{
    draw_sprite(page.image, page_format, page_pixel_size, page.width, page.height, 0, 0, page.width - 1, page.height - 1, 0, 0);
}

namespace {

// Where the next glyph stands.
class Pen {
    s32 x = text_x, y = text_y;
    s32 previous = -1;
    s32 page = 0;

    void skip_place()
    {
        x += font->fixed_width ? font->cell_width + letter_spacing : s32(font->space_width);
        previous = -1;
    }

    void start_line()
    {
        x = text_x;
        y += font->height + font->line_gap + line_spacing;
        previous = -1;
    }

    void draw_glyph(s32 number)
    {
        const Glyph& glyph = glyphs[number];
        const bool fixed = font->fixed_width;
        // As the game does: nothing moves back towards glyph 0.
        if (!fixed && font->kerned && previous > 0) x -= glyph.kerning[previous];
        if (glyph.page != page && glyph.page < std::min<u32>(font->pages, pages.size())) load_page(*pages[page = glyph.page]);

        const s32 left = x + (fixed ? (font->cell_width - glyph.width()) / 2 : 0);
        draw_textured_rect(left, y, left + glyph.width() - 1, y + glyph.bottom - glyph.top, glyph.left, glyph.top);
        x += (fixed ? s32(font->cell_width) : glyph.width()) + letter_spacing;
        previous = number;
    }

public:
    Pen() { load_page(*pages[page]); }

    void write(u16 code)
    {
        const s32 glyph = find_glyph(code);
        if (code == '\n') start_line();
        else if (glyph < 0) skip_place();
        else draw_glyph(glyph);
    }
};

}

GAME_ROUTINE(0x800B6788, void, render_text_glyphs, s2, s0)(Text text, s32 bytes)
{
    build_glyph_table(false);
    set_2d_scissor(0, 0, picture_width - 1, picture_height - 1);
    rdp_state_set_bits(drawing_flags);
    rdp_state_clear_bits(~drawing_flags);
    if (drawing_flags & draws_with_alpha) text_colour = (text_colour & ~0xFFu) | (u32(truncate(text_alpha)) & 0xFF);
    set_up_colour = nullptr;
    rdp_set_combine_mode(address_of(text_colour), page_format, page_pixel_size, 0);

    const Codes codes(text);
    const s32 length = (codes.pairs ? bytes / 2 : bytes) - 1;
    Pen pen;
    for (s32 i = 0; i < length; ++i) pen.write(codes[i]);
}

}
