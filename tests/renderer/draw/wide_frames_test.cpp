/*
 * Draws small display lists through Stage into windows wider than the console's screen, and checks
 * what fills the room at the sides: black, views that spread into it, or a mirrored background. A
 * test sets the frame's notes and the scale, builds its commands and judges one row of the picture
 * that comes out. The tests of WideWindow's own size go through showRow, while the last one picks
 * its own widths. Commands only point at matrices, vertices and textures in the console's memory,
 * so all that they use must be written there before draw is called.
 */
#include "tests/renderer/draw/stage.h"

namespace Vantor {

using Sides = FrameNotes::Sides;

namespace {

// A window of 16:9, in which the console's screen is 960 pixels wide, and three high for each of its own.
class WideWindow : public Stage {
protected:
    // The scale of 4 by 3 makes 320 × 240 into 1280 × 720. The console's part is 320 × 3 = 960
    // wide, which leaves 160 on either side.
    static constexpr u32 width = 1280, side = 160;

    void SetUp() override
    {
        Stage::SetUp();
        drawing.resolutionScale = {4, 3};
    }

    std::vector<Color> showRow(const List& commands, u32 row)
    {
        // The fill comes first, so that pixels which the commands miss show its colour and not
        // remains of an earlier picture.
        draw(list::fill(picture, Bits16, 320, 240, 0x07C107C1) + commands);
        const Pixels pixels = show();
        EXPECT_EQ(pixels.width, width);
        // Copies the row, as the pixels it points into are gone after the return.
        return {&pixels.at(0, row), &pixels.at(0, row) + width};
    }

    // A view on a white square of 40 pixels and red ground without end.
    List view(u32 left, u32 top, u32 right, u32 bottom)
    {
        // Each quarter of the screen gets 0x1000 bytes of its own: the lefts 0 and 160 and the
        // tops 0 and 120 give the blocks 0 to 3. With a shared block the last view built would
        // overwrite the others, since drawing begins only after all are built.
        const u32 place = free + 0x1000 * (left / 100 + 2 * (top / 100));
        const s32 halfWidth = s32(right - left) / 2, halfHeight = s32(bottom - top) / 2;
        Matrix lens = identity;
        // Dividing by half the view's size makes one unit of the world one pixel of the console,
        // so corners at ±20 give the square its 40 pixels.
        lens[0][0] = 1 / f32(halfWidth), lens[1][1] = 1 / f32(halfHeight), lens[2][2] = -1 / 1024.0f;
        write(place, lens);
        write(place + 512, identity);
        // Viewports count in quarters of a pixel, hence the factors of 4: first half the size,
        // then the middle.
        write(place + 64,
              {4 * halfWidth, 4 * halfHeight, 511, 0, 4 * (s32(left) + halfWidth), 4 * (s32(top) + halfHeight), 511, 0});
        for (s32 i = 0; i < 8; ++i) {
            const s32 far = i < 4 ? 4000 : 20;
            // Bits 0 and 1 of i choose the corner's side in x and y. The last two halfwords are
            // the colour's four bytes: -256 and 255 are FF00 and 00FF, opaque red, and -1 twice is
            // opaque white.
            write(place + 128 + 16 * u32(i),
                  {i % 2 ? far : -far, i / 2 % 2 ? far : -far, 0, 0, 0, 0, i < 4 ? -256 : -1, i < 4 ? 255 : -1});
        }
        // The scissor in quarters of a pixel, which cuts the endless ground off at the view's
        // edge. The ground is drawn first, as no depth is compared and the square must come out on
        // top.
        return {{0xED000000 | left << 14 | top << 2, right << 14 | bottom << 2},
                list::plain_cycle,
                list::no_texture,
                list::geometryMode(list::shade),
                list::viewport(place + 64),
                list::matrix(place, list::projection | list::load),
                list::matrix(place + 512, list::load),
                list::vertices(place + 128, 8),
                list::triangle(0, 1, 2),
                list::triangle(1, 3, 2),
                list::triangle(4, 5, 6),
                list::triangle(5, 7, 6)};
    }
};

// Its colours, by their first letters, and for how many pixels each goes on.
std::pair<std::string, std::vector<f32>> findRuns(const std::vector<Color>& row)
{
    // Here 'b' is black, and blue would count as black too. The lengths are floats because
    // FloatNear compares them.
    std::pair<std::string, std::vector<f32>> runs;
    for (std::size_t i = 0; i < row.size(); ++i) {
        if (i == 0 || row[i] != row[i - 1]) {
            runs.first += row[i][0] ? row[i][1] ? 'w' : 'r' : row[i][1] ? 'g' : 'b';
            runs.second.push_back(0);
        }
        ++runs.second.back();
    }
    return runs;
}

}

TEST_F(WideWindow, IsSharedByTheViews)
{
    const struct {
        const char* what;
        Sides sides;
        f32 originStrength;
        const char* colors;
        std::vector<f32> widths;
    } cases[] = {
        {"as on the console", Sides::Black, 1, "brwrwrb", {160, 180, 120, 360, 120, 180, 160}},
        {"to the edges", Sides::Shared, 1, "rwrwr", {260, 120, 520, 120, 260}},
        {"half as far", Sides::Shared, 0.5f, "brwrwrb", {80, 220, 120, 440, 120, 220, 80}},
    };
    // Each view is 480 pixels wide on the console, with 180 on either side of its square of 120.
    // Shared, it is 640 wide, with 260 on either side: the views grow, but the squares keep their
    // size. At half strength it is 560, with 220.
    const List views = view(0, 0, 160, 120) + view(160, 0, 320, 120) + view(0, 120, 160, 240) + view(160, 120, 320, 240);
    for (const auto& test : cases) {
        state.notes = {.sides = test.sides, .widened = 320};
        drawing.originStrength = test.originStrength;
        // Three times 60 and 180, the middles of the upper and the lower views, where the row
        // crosses the squares.
        for (const u32 y : {180, 540}) {
            const auto [colors, widths] = findRuns(showRow(views, y));
            EXPECT_EQ(colors, test.colors) << test.what;
            EXPECT_THAT(widths, testing::Pointwise(testing::FloatNear(3), test.widths)) << test.what;
        }
    }
}

// Its texture has another colour in each column.
TEST_F(WideWindow, ContinuesBackgroundsAsAMirrorWould)
{
    constexpr u32 texture = free + 0x10000;
    // The column goes into the top five bits of a texel and the lowest bit makes it opaque, so 32
    // columns have 32 shades of red.
    for (u32 i = 0; i < 32 * 32; ++i) write(texture + 2 * i, {s32((i % 32) << 11 | 1)});
    const List useTexture{list::plain_cycle,
                          list::one_texture,
                          list::textureImage(texture, RGBA, Bits16, 32),
                          list::tile(7, RGBA, Bits16, 8),
                          list::area(list::load_tile, 7, 0, 0, 31 * 4, 31 * 4),
                          list::repeatingTile(RGBA, Bits16, 8, 5),
                          list::area(list::tile_size, 0, 0, 0, 31 * 4, 31 * 4)};
    const struct {
        const char* what;
        List commands;
    } backgrounds[] = {
        {"one picture", list::texRect(0, 0, 320 * 4, 240 * 4)},
        {"two beside each other", list::texRect(0, 0, 192 * 4, 240 * 4) + list::texRect(192 * 4, 0, 320 * 4, 240 * 4)},
    };
    for (const auto& [what, commands] : backgrounds) {
        SCOPED_TRACE(what);
        state.notes = {.sides = Sides::Mirrored};
        const std::vector<Color> mirrored = showRow(useTexture + commands, 100);
        state.notes = {.sides = Sides::Black};
        const std::vector<Color> black = showRow(useTexture + commands, 100);
        for (u32 x = 0; x < width; ++x) {
            const bool isBeside = x < side || x >= width - side;
            EXPECT_EQ(black[x], isBeside ? (Color{0, 0, 0, 255}) : mirrored[x]) << x;
        }
        // 53 columns of the console at 3 pixels each are 159, one less than the side's 160, so the
        // outermost pixel isn't compared.
        constexpr u32 strip = 3 * (320 / 6);
        for (u32 x = 0; x < strip; ++x) {
            EXPECT_EQ(mirrored[side - 1 - x], mirrored[side + x]) << x;
            EXPECT_EQ(mirrored[width - side + x], mirrored[width - side - 1 - x]) << x;
        }
        // Without this a flat colour would pass for a mirror image. The two pixels are ten columns
        // of the texture apart.
        EXPECT_NE(mirrored[side], mirrored[side + 30]);
    }
}

// The picture's width is even, so it isn't quite as wide as the window asks.
TEST_F(WideWindow, LeavesNoGapBesideABackground)
{
    constexpr u32 texture = free, corners = free + 0x1000;
    for (u32 i = 0; i < 32 * 32; ++i) write(texture + 2 * i, {0xFFFF});
    const List background = scene() + List{list::plain_cycle,
                                           list::one_texture,
                                           list::texture(0, 0xFFFF),
                                           list::textureImage(texture, RGBA, Bits16, 32),
                                           list::tile(7, RGBA, Bits16, 8),
                                           list::area(list::load_tile, 7, 0, 0, 31 * 4, 31 * 4),
                                           list::repeatingTile(RGBA, Bits16, 8, 5),
                                           list::area(list::tile_size, 0, 0, 0, 31 * 4, 31 * 4),
                                           list::vertices(corners, 4),
                                           list::triangle(0, 1, 2),
                                           list::triangle(1, 3, 2)};
    for (s32 i = 0; i < 4; ++i) write(corners + 16 * u32(i), {i % 2 ? 128 : -128, i / 2 ? 128 : -128, 0, 0, 0, 0, -1, -1});
    state.notes = {.sides = Sides::Mirrored};
    drawing.consoleAspect = 320 / 220.0f;
    for (f32 window = 400; window < 430; window += 2) {
        // Chosen so that the window comes out as wide as the loop says. At 400 the scale is 400 /
        // 240 / 1.4545 = 1.1458, and the picture would be 366.7 pixels wide; at 402 it would be
        // 368.5. The steps go through different remainders, each of which could leave a gap.
        drawing.resolutionScale = {window / 240 / drawing.consoleAspect, 1};
        draw(list::fill(picture, Bits16, 320, 240, 0x07C107C1) + background);
        const Pixels pixels = show();
        // Every pixel of the row has to be white, the outermost ones included.
        EXPECT_EQ(std::ranges::count(std::span(&pixels.at(0, 100), pixels.width), Color{255, 255, 255, 255}), pixels.width)
            << window;
    }
}

}
