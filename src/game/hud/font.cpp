// The current font: which glyph stands for a code, and how wide texts are.

#include "game/core/resources.h"
#include "game/hud/text.h"

namespace game {

constexpr Global<s32> glyph_resource{0x80149780};
constexpr Global<s32> page_resource{0x801497A4};
constexpr Global<Ptr<Glyph>> glyphs{0x80149800};
constexpr Global<Ptr<TextureHeader>[22]> pages { 0x80149820 };
constexpr Global<s16[256]> glyph_by_code{0x80149878};  // -1 for none
constexpr Global<s32> page_format{0x80149B08};
constexpr Global<s32> page_pixel_size{0x80149B28};

static s32 find_glyph(u16 code) { return code < 256 && code != ' ' ? glyph_by_code[code] : -1; }

// The tables follow the font's file, which may have moved since the last text.
GAME_ROUTINE(0x800B3D18, void, build_glyph_table, t0)(bool afresh)
{
    const Ptr<Font> loaded = *resource_table[glyph_resource].data.as<Ptr<Font>>();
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
    if (afresh) {
        const Ptr<TextureHeader> first_page = model_texture_headers[page_resource].headers;
        for (u32 i = 0; i < font->pages && i < pages.size(); ++i) pages[i] = first_page + i;
        line_spacing = font->line_spacing;
        letter_spacing = font->letter_spacing;
    }
    const bool intensity_only = font->page_format == 1;
    page_format = intensity_only ? 4 : 3;
    page_pixel_size = intensity_only ? 0 : 1;
}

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

}
