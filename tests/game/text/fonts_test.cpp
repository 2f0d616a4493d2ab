/*
 * Draws and measures texts in the game's fonts and reads the result back from the display list.
 * written() takes one frame's rectangles, recognises each letter by its dots and joins neighbours
 * into words with their places, so that two ways of drawing can be compared as strings. A font has
 * to be selected before anything is measured, because widths, line height and spacing come with
 * it. At a text depth of 0 texts go straight into the frame, at -1 they wait for the text layer.
 */
#include "game/core/clock.h"
#include "game/core/data/files.h"
#include "game/core/frame.h"
#include "game/scene/nodes.h"
#include "game/text/font.h"
#include "game/text/text.h"
#include "game/text/text_layer.h"
#include "game/text/text_style.h"
#include "tests/game/loaded_game.h"
#include "tests/game/picture_reader.h"
#include "tests/output_of.h"

using namespace game;

namespace game {

extern Routine<void()> release_font_resources;

}

class Fonts : public LoadedGame {
protected:
    void SetUp() override
    {
        LoadedGame::SetUp();
        use(select_font, select_font_locked, set_font_fixed_width, set_text_depth, set_text_color, set_text_rgba,
            reset_text_state, draw_text_formatted, render_text_glyphs);
        current_font = no_font;
    }

    // The letters that stand on the screen, with the place of each word's first.
    static std::string written(const std::function<void()>& write)
    {
        frame_dl_begin();
        write();
        PictureReader picture;
        picture.read(frame_dl_end());
        std::string result;
        s32 end = -100;
        for (const Rectangle& rectangle : picture.rectangles) {
            // A letter continues the word only if it starts exactly letter_spacing after the one
            // before; a space draws no rectangle and so leaves a wider gap. The spacing is read
            // after write() has run, so one call should draw with one spacing.
            if (rectangle.left != end + letter_spacing)
                result +=
                    (result.empty() ? "" : " ") + std::to_string(rectangle.left) + ',' + std::to_string(rectangle.top) + ':';
            result += letter_in(rectangle);
            end = rectangle.right;
        }
        return result;
    }
};

TEST_F(Fonts, TextsLookTheSameAtOnceAndFromTheLayer)
{
    const auto write = [] {
        select_font_locked(11);
        set_text_alignment(AlignH::Centre, AlignV::Middle);
        draw_text(160, 100, put(first_text, "Lap {3}\nGo"));
        set_text_alignment(AlignH::Right, AlignV::Bottom);
        draw_text_formatted(300, 50, put(second_text, "%d/%s"), 7, first_text);
        set_text_alignment(AlignH::Left, AlignV::Top);
        // This overwrites first_text before the layer is drawn, so the layer must have kept the
        // earlier text itself. same_place takes the x at which the text before began.
        draw_text(same_place, 20, put(first_text, pairs("z")));
    };
    const std::string at_once = written([&] {
        set_text_depth(0);
        write();
        set_text_depth(-1);
    });
    const auto width = [](const char* text) { return measure_text_width(put(first_text, text), whole_text); };
    const auto at = [](s32 x, s32 y) { return std::to_string(x) + ',' + std::to_string(y) + ':'; };
    const s32 line = get_line_height(), last_word = width("{3}");
    // Vertical alignment counts a single line even for these two-line texts: Middle moves up by
    // half a line, Bottom by a whole one. "Go" starts below the first line's left end and is not
    // aligned by itself.
    const s32 left = 160 - width("Lap {3}") / 2, top = 100 - line / 2, right = 300 - width("7/Lap {3}");
    EXPECT_EQ(at_once, at(left, top) + "Lap " + at(left + width("Lap {3}") - last_word, top) + "{3} " + at(left, top + line) +
                           "Go " + at(right, 50 - line) + "7/Lap " + at(300 - last_word, 50 - line) + "{3} " + at(right, 50) +
                           "Go " + at(right, 20) + "z");
    reset_text_layer();
    write();
    EXPECT_EQ(written([] { draw_text_layer(true); }), at_once);
}

TEST_F(Fonts, FilesAreLoadedOnceAndFollowed)
{
    EXPECT_EQ(select_font(11), no_font);
    const s32 width = measure_text_width(put(first_text, "Time"), whole_text);
    set_letter_spacing(3);
    EXPECT_EQ(select_font(11), 11);
    EXPECT_EQ(measure_text_width(first_text, whole_text), width + 3 * 4) << "the spacing stays with the font";
    select_font(15);
    EXPECT_EQ(measure_text_width(first_text, whole_text), width);

    // With the file dropped and 100 bytes taken, font 15 may come back at another address, and its
    // letters must be found there.
    unload_resource_group(file::font_pages + 15);
    heap_alloc(nullptr, 100);
    select_font(15);
    EXPECT_EQ(written([] { set_text_depth(0), draw_text(0, 0, first_text); }), "0,0:Time");

    select_font(0);
    // Four cells with three gaps of -1 between them.
    EXPECT_EQ(measure_text_width(first_text, whole_text), 4 * font->cell_width - 3) << "font 0 has places of one width";
    EXPECT_EQ(measure_text_width(put(first_text, ""), whole_text), -letter_spacing);
}

// Between two races all fonts are loaded anew, and one may lie where another lay.
TEST_F(Fonts, EachDrawsByItsOwnPages)
{
    const Global<u32> first_page{0x80149820};
    const Text letters = put(first_text, "ABCDEFGHIJ\nKLMNOPQRST\nUVWXYZabcd\nefghijklmn\nopqrstuvwx\nyz01234567");
    const auto draw_letters = [&] { set_text_depth(0), draw_text(0, 0, letters); };
    for (s32 number = 1; number < font_count; ++number) {
        for (const s32 font : {number - 1, number}) {
            release_font_resources();
            unload_scene();
            select_font(font);
        }
        const std::string after_another = written(draw_letters);
        // Zeroing first_page makes the second drawing start without a page noted earlier. Had the
        // first drawing relied on the page of another font, the two strings would differ.
        first_page = 0;
        EXPECT_EQ(after_another, written(draw_letters)) << number;
    }
}

TEST_F(Fonts, TextsAreBrokenAsPythonDoes)
{
    select_font(0);
    // This must follow select_font, which brings the font's own spacing. At 0, n letters of font 0
    // are n * cell_width wide, so Python's width in letters becomes pixels by multiplying.
    set_letter_spacing(0);
    std::istringstream texts = output_of(R"(/usr/bin/python3 -c '
import random, textwrap
random.seed(1)
for _ in range(300):
    text = " ".join("x" * random.randint(1, 12) for _ in range(random.randint(1, 15)))
    width = random.randint(1, 30)
    print(width, len(textwrap.wrap(text, width, break_long_words=False)), text)
')");
    s32 width, lines, count = 0;
    for (std::string text; texts >> width >> lines && std::getline(texts >> std::ws, text); ++count)
        EXPECT_EQ(measure_text_line(width * font->cell_width, put(first_text, text)), lines) << width << ' ' << text;
    // The loop also ends at output that it cannot read, so the count proves that all the texts
    // were compared.
    EXPECT_EQ(count, 300);
}

TEST_F(Fonts, ColoursPulse)
{
    set_text_color(4);
    EXPECT_EQ(text_colour, 0xFF5040FFu);
    set_text_pulse_colors(0xFF0000FF, 0x0000FFFF);
    // The frame times add up. After 0.0625 s a quarter of the way to the first colour is done, so
    // red is 255 / 4 = 63 = 3F and blue BF; 0.25 s in all reaches the first colour, 0.5 s the
    // second again.
    const std::pair<f32, u32> steps[] = {{0, 0x0000FFFF}, {0.0625f, 0x3F00BFFF}, {0.1875f, 0xFF0000FF}, {0.25f, 0x0000FFFF}};
    for (const auto& [seconds, colour] : steps) {
        clock_frame_seconds = seconds;
        run_frame_callbacks();
        set_text_color(pulsing_colour);
        EXPECT_EQ(text_colour, colour) << seconds;
    }
}
