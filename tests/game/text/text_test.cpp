/*
 * Runs tables of cases through the joining, fitting and wrapping of texts, in plain form and in
 * that of pairs(), and then fills the text layer until it takes no more. make_font() gives letters
 * of known size, so widths and places can be written as plain numbers. Wrapped lines are read from
 * drawn, which is cleared before each case.
 */
#include "game/text/text_style.h"
#include "tests/game/game.h"

using namespace game;

TEST_F(Game, TextsAreJoined)
{
    const struct {
        // If either part is in pairs, the whole is too, even when the first part is empty.
        std::string text, addition, joined;
    } joins[] = {
        {"AB", "C", "ABC"},
        {pairs("C"), "AB", pairs("CAB")},
        {"AB", pairs("C"), pairs("ABC")},
        {"", pairs("C"), pairs("C")},
    };
    for (const auto& join : joins)
        EXPECT_EQ(get(append_text(put(first_text, join.text), put(second_text, join.addition))), join.joined);
}

TEST_F(Game, TextsAreFittedToAWidth)
{
    make_font();
    put(Text(0x80121DE8), "...");
    // Ten letters measure 59, so at 58 the letters before the dots begin to give way. The dots and
    // the last two letters stay even at width 0, and a single letter is not shortened.
    const struct {
        std::string text;
        s32 width;
        std::string fitted;
    } fits[] = {
        {"abcdefghij", 59, "abcdefghij"},
        {"abcdefghij", 58, "abcd...ij"},
        {"abcdefghij", 50, "abc...ij"},
        {"abcdefghij", 0, "...ij"},
        {"a", 0, "a"},
    };
    for (const auto& fit : fits) {
        fit_text_to_width(second_text, put(first_text, fit.text), fit.width);
        EXPECT_EQ(get(second_text), fit.fitted);
        fit_text_to_width(second_text, put(first_text, pairs(fit.text)), fit.width);
        EXPECT_EQ(get(second_text), pairs(fit.fitted));
    }
}

TEST_F(Game, TextsAreWrapped)
{
    make_font();
    text_align_v = AlignV::Top;
    // Lines stand 12 apart, so a height of 24 holds two, yet a height of 0 still shows one. Page 1
    // begins at the second line, which puts b on both pages. Skipped lines leave no gap: c moves
    // up to 7.
    const struct {
        std::string text;
        s32 width, height, page, skipped;
        std::string lines;
    } blocks[] = {
        {"one two three", 42, 100, -1, 0, "one two@9,7 three@9,19 "},
        {"one  two", 24, 100, -1, 0, "one@9,7 two@9,19 "},
        {"unbreakable word", 30, 100, -1, 0, "unbreakable@9,7 word@9,19 "},
        {"a\n\nb", 30, 100, -1, 0, "a@9,7 b@9,31 "},
        {"a b c", 6, 0, -1, 0, "a@9,7 "},
        {"a b c", 6, 100, -1, 2, "c@9,7 "},
        {"a b c d e", 6, 24, 0, 0, "a@9,7 b@9,19 "},
        {"a b c d e", 6, 24, 1, 0, "b@9,7 c@9,19 "},
    };
    for (const auto& block : blocks)
        for (const std::string& text : {block.text, pairs(block.text)}) {
            drawn.clear();
            draw_text_wrapped(9, 7, block.width, block.height, block.page, block.skipped, put(first_text, text));
            EXPECT_EQ(drawn, block.lines);
        }
}

const Global<s32> layer_size{0x80149DD0};

TEST_F(Game, TextsStandInTheirLayer)
{
    make_font();
    text_depth = -1.0f;
    std::string sizes;
    for (s32 i = 0; i < 200; ++i) {
        draw_text(3, 4, put(first_text, "Lap"));
        // Each text after the first adds 6, and (795 - 27) / 6 = 128 of them fit. One more would
        // make 801, so the rest leave the size alone.
        if (i < 2 || i == 199) sizes += std::to_string(layer_size) + ' ';
    }
    EXPECT_TRUE(sizes == "27 33 795 ") << sizes;
}
