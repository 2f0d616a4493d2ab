// Letters: which glyphs a word has and where they stand, and their pictures.
#pragma once

#include "base/files.h"
#include "ui/layout/painting/draw_list.h"

#include <map>
#include <unordered_map>

struct FT_LibraryRec_;
struct FT_FaceRec_;
struct hb_font_t;
struct hb_buffer_t;

namespace zarnui {

// Its measures are parts of the font's size, so one serves all sizes.
struct Glyph {
    uint16_t index;
    bool is_fallback;
    float advance;
    Point offset;
};

// The primary font at one weight and slant.
struct Font {
    uint16_t weight;
    bool italic;
    std::shared_ptr<hb_font_t> shaper;
    std::unordered_map<std::u32string, std::vector<Glyph>> words;
};

struct GlyphPicture {
    SharedTexture page;  // null: a blank
    Rect area;           // from the pen
    Rect texels;
};

// For the thread that draws.
class Fonts {
public:
    static constexpr int pen_steps = 4;  // in a pixel

    // Ends the program without the primary font. The fallback is for the letters that this lacks, and may be missing.
    Fonts(const base::Path& primary_file, const base::Path& fallback_file);

    Font& font(uint16_t weight, bool italic);
    Font& font(const ComputedStyle& style);
    Extent extent(float size) const;  // of all letters

    // Both hold until their function is called again.
    const std::vector<Glyph>& shape(Font& font, const std::u32string& word);
    const GlyphPicture& picture(const Font& font, const Glyph& glyph, float size, int pen_step);

private:
    struct Face {
        std::shared_ptr<FT_FaceRec_> outlines;
        std::shared_ptr<hb_font_t> shaper;
    };

    Face load(const base::Path& file);
    void shape_run(hb_font_t* shaper, std::u32string_view letters, std::vector<Glyph>& glyphs);
    GlyphPicture draw(const Font& font, const Glyph& glyph, float size, int pen_step);
    void vary(const Font& font);
    Point find_room(Point size);

    std::shared_ptr<FT_LibraryRec_> library;
    std::shared_ptr<hb_buffer_t> buffer;
    Face primary, fallback;
    std::map<std::pair<uint16_t, bool>, Font> fonts;
    const Font* varied = nullptr;  // what the primary outlines are set to

    std::unordered_map<uint64_t, GlyphPicture> pictures;
    std::shared_ptr<Texture> page;  // is filled shelf by shelf
    int pages = 0;
    Point shelf;
    float shelf_height = 0;
};

}
