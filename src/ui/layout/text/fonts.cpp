#include "ui/layout/text/fonts.h"

#include "base/errors.h"

#include <bit>

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_MULTIPLE_MASTERS_H
#include FT_OUTLINE_H
#include <hb.h>

namespace zarnui {

constexpr hb_tag_t weight_axis = HB_TAG('w', 'g', 'h', 't');
constexpr uint32_t page_side = 1024;
constexpr int steps_in_pixel = 64;  // of FreeType's measures

Fonts::Fonts(const base::Path& primary_file, const base::Path& fallback_file) : buffer(hb_buffer_create(), hb_buffer_destroy)
{
    FT_Library made = nullptr;
    FT_Init_FreeType(&made);
    library = {made, FT_Done_FreeType};
    primary = load(primary_file);
    fallback = load(fallback_file);
    if (primary.outlines) return;
    base::report_error("The font " + primary_file.string() + " is missing or damaged.");
    base::end_program(1);
}

Fonts::Face Fonts::load(const base::Path& file)
{
    FT_Face outlines = nullptr;
    if (FT_New_Face(library.get(), file.c_str(), 0, &outlines)) return {};
    hb_blob_t* const bytes = hb_blob_create_from_file(file.c_str());
    hb_face_t* const tables = hb_face_create(bytes, 0);
    const Face face{{outlines, FT_Done_Face}, {hb_font_create(tables), hb_font_destroy}};
    hb_face_destroy(tables);
    hb_blob_destroy(bytes);
    return face;
}

Font& Fonts::font(uint16_t weight, bool italic)
{
    constexpr uint16_t lightest = 100, heaviest = 900;
    weight = std::clamp(weight, lightest, heaviest);
    Font& font = fonts[{weight, italic}];
    if (font.shaper) return font;
    font = {weight, italic, {hb_font_create(hb_font_get_face(primary.shaper.get())), hb_font_destroy}, {}};
    const hb_variation_t variation{weight_axis, float(weight)};
    hb_font_set_variations(font.shaper.get(), &variation, 1);
    return font;
}

Font& Fonts::font(const ComputedStyle& style)
{
    return font(style.keyword<uint16_t>(Property::FontWeight),
                style.keyword<FontStyle>(Property::FontStyle) == FontStyle::Italic);
}

Extent Fonts::extent(float size) const
{
    const FT_FaceRec& face = *primary.outlines;
    const float unit = size / float(face.units_per_EM);
    return {float(face.ascender) * unit, float(-face.descender) * unit};
}

const std::vector<Glyph>& Fonts::shape(Font& font, const std::u32string& word)
{
    if (const auto known = font.words.find(word); known != font.words.end()) return known->second;
    constexpr std::size_t most_words = 20000;  // a counter on the screen makes new ones for ever
    if (font.words.size() >= most_words) font.words.clear();

    const auto shaper_of = [&](char32_t letter) {
        hb_codepoint_t index;
        const bool falls_back = fallback.shaper && !hb_font_get_nominal_glyph(font.shaper.get(), letter, &index) &&
                                hb_font_get_nominal_glyph(fallback.shaper.get(), letter, &index);
        return falls_back ? fallback.shaper.get() : font.shaper.get();
    };
    std::vector<Glyph>& glyphs = font.words[word];
    for (auto start = word.begin(); start != word.end();) {
        hb_font_t* const shaper = shaper_of(*start);
        const auto end = std::find_if(start, word.end(), [&](char32_t letter) { return shaper_of(letter) != shaper; });
        shape_run(shaper, {start, end}, glyphs);
        start = end;
    }
    return glyphs;
}

void Fonts::shape_run(hb_font_t* shaper, std::u32string_view letters, std::vector<Glyph>& glyphs)
{
    // Letters that melt into one glyph can't be spaced, and "->" is to stay as it was typed.
    constexpr hb_feature_t features[] = {{HB_TAG('l', 'i', 'g', 'a'), 0, 0, ~0u}, {HB_TAG('c', 'a', 'l', 't'), 0, 0, ~0u}};
    hb_buffer_clear_contents(buffer.get());
    hb_buffer_add_utf32(buffer.get(), reinterpret_cast<const uint32_t*>(letters.data()), int(letters.size()), 0, -1);
    hb_buffer_set_direction(buffer.get(), HB_DIRECTION_LTR);
    hb_buffer_guess_segment_properties(buffer.get());
    hb_shape(shaper, buffer.get(), features, std::size(features));

    unsigned count = 0;
    const hb_glyph_info_t* const found = hb_buffer_get_glyph_infos(buffer.get(), &count);
    const hb_glyph_position_t* const places = hb_buffer_get_glyph_positions(buffer.get(), nullptr);
    const float unit = 1 / float(hb_face_get_upem(hb_font_get_face(shaper)));
    for (unsigned i = 0; i < count; ++i)
        glyphs.push_back({uint16_t(found[i].codepoint), shaper == fallback.shaper.get(), float(places[i].x_advance) * unit,
                          Point{float(places[i].x_offset), -float(places[i].y_offset)} * unit});
}

const GlyphPicture& Fonts::picture(const Font& font, const Glyph& glyph, float size, int pen_step)
{
    constexpr float sizes_in_pixel = 4;
    const auto size_step = uint16_t(nearest(size * sizes_in_pixel));
    const auto flags = uint16_t(pen_step << 2 | font.italic << 1 | glyph.is_fallback);
    const auto key = std::bit_cast<uint64_t>(std::array{glyph.index, size_step, font.weight, flags});
    if (const auto known = pictures.find(key); known != pictures.end()) return known->second;
    GlyphPicture drawn = draw(font, glyph, size_step / sizes_in_pixel, pen_step);
    return pictures[key] = std::move(drawn);
}

void Fonts::vary(const Font& font)
{
    FT_MM_Var* axes = nullptr;
    if (std::exchange(varied, &font) == &font || FT_Get_MM_Var(primary.outlines.get(), &axes)) return;
    constexpr FT_Fixed one = 1 << 16;
    std::vector<FT_Fixed> values;
    for (const FT_Var_Axis& axis : std::span(axes->axis, axes->num_axis))
        values.push_back(axis.tag == weight_axis ? font.weight * one : axis.def);
    FT_Set_Var_Design_Coordinates(primary.outlines.get(), axes->num_axis, values.data());
    FT_Done_MM_Var(library.get(), axes);
}

GlyphPicture Fonts::draw(const Font& font, const Glyph& glyph, float size, int pen_step)
{
    if (!glyph.is_fallback) vary(font);
    const FT_Face face = (glyph.is_fallback ? fallback : primary).outlines.get();
    if (size < 1 || FT_Set_Char_Size(face, 0, FT_F26Dot6(size * steps_in_pixel), 0, 0)) return {};
    if (FT_Load_Glyph(face, glyph.index, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP)) return {};
    // About the middle of small letters, a quarter of the size above the baseline: so they stay between their neighbours.
    const float slant = font.italic ? 0.18f : 0, pen = float(pen_step) / pen_steps - slant * size / 4;
    const FT_Matrix slanted{1 << 16, FT_Fixed(slant * (1 << 16)), 0, 1 << 16};
    FT_Outline_Transform(&face->glyph->outline, &slanted);
    FT_Outline_Translate(&face->glyph->outline, FT_Pos(pen * steps_in_pixel), 0);
    if (FT_Render_Glyph(face->glyph, FT_RENDER_MODE_NORMAL)) return {};
    const FT_Bitmap& bitmap = face->glyph->bitmap;
    if (!bitmap.width || !bitmap.rows || std::max(bitmap.width, bitmap.rows) >= page_side - 1) return {};

    const Point extent{float(bitmap.width), float(bitmap.rows)}, place = find_room(extent);
    uint8_t* const corner = &page->image.texels[std::size_t(place.y) * page_side + std::size_t(place.x)];
    for (unsigned row = 0; row < bitmap.rows; ++row)
        std::copy_n(bitmap.buffer + int(row) * bitmap.pitch, bitmap.width, corner + row * page_side);
    ++page->version;
    return {page,
            {{float(face->glyph->bitmap_left), -float(face->glyph->bitmap_top)}, extent},
            {place * (1.f / page_side), extent * (1.f / page_side)}};
}

// Pictures keep a texel apart, so that none shows in its neighbour when it is turned.
Point Fonts::find_room(Point size)
{
    if (shelf.x + size.x >= page_side) shelf = {1, shelf.y + std::exchange(shelf_height, 0.f) + 1};
    if (!page || shelf.y + size.y >= page_side) {
        // Each size of the window brings new pictures. Old pages live on for as long as a draw list shows them.
        constexpr int most_pages = 8;
        if (++pages % most_pages == 0) pictures.clear();
        page = std::make_shared<Texture>(
            Texture{{rhi::Format::R8_UNORM, page_side, page_side, 1, 1, 1, std::vector<uint8_t>(page_side * page_side)},
                    Texture::Coverage});
        shelf = {1, 1};
        shelf_height = 0;
    }
    shelf_height = std::max(shelf_height, size.y);
    return std::exchange(shelf, shelf + Point{size.x + 1, 0});
}

}
