/*
 * Draws display lists into pictures in the console's memory and checks how those pictures serve
 * again: as textures, backgrounds, depth, palette indices or plain memory. A test joins small
 * lists, draws them at a chosen scale and compares what show gives with colours worked out by
 * hand. Where a MemoryRenderer is set and renderToRam is on, finished pictures also land in
 * memory, and what a test writes there must appear in the next frame. Drawing state lasts from one
 * list to the next, so some lists name no colour image.
 */
#include "tests/renderer/draw/stage.h"

#include <set>

namespace Vantor {

class Framebuffers : public Stage {
protected:
    // A second picture beside the one that is shown. Tests that need more room place it at fixed
    // offsets further on.
    static constexpr u32 other = free;

    // Shows a 16-bit picture of 64 by 32 pixels from memory in the corner of the screen.
    List useAsTexture(u32 address, u32 width = 64)
    {
        // Rectangles count in quarters of a pixel, hence the factors of 4. The width is that of a
        // row in memory, so with 320 the 64 columns can be cut out of a larger picture.
        return List{list::colorImage(picture), list::scissor(320, 240), list::plain_cycle} +
               list::usePicture(address, width, 64, 32) + list::texRect(0, 0, 64 * 4, 32 * 4);
    }
};

TEST_F(Framebuffers, CanBeTextures)
{
    drawing.resolutionScale = {2, 2};
    // The green rectangle goes into the second picture, which is still the colour image at that
    // point. Both its corners belong to it.
    draw(list::fill(picture, Bits16, 320, 240, 0x00010001) + list::fill(other, Bits16, 64, 32, 0xF801F801) +
         List{list::color(list::fill_color, 0x07C107C1), list::fillRect(10, 5, 20, 7)} + useAsTexture(other));
    const Pixels pixels = show();
    for (uint32_t y = 0; y < 70; ++y)
        for (uint32_t x = 0; x < 140; ++x) {
            // At twice the size, columns 10 to 20 become 20 to 41 and rows 5 to 7 become 10 to 15.
            // The loops go beyond the copy's 128 by 64 to check its outer edges too.
            const bool isGreen = x >= 20 && x < 42 && y >= 10 && y < 16, isCopy = x < 128 && y < 64;
            const Color expected{u8(isCopy && !isGreen ? 255 : 0), u8(isGreen ? 255 : 0), 0, 255};
            ASSERT_EQ(pixels.at(x, y), expected) << x << ' ' << y;
        }
}

// There, both edges of a copy may be rounded up, and so one of them may lie beyond the picture.
TEST_F(Framebuffers, FillTheirCopiesAtOddScales)
{
    // The last columns and rows of a picture of 320 by 240, 63 by 31 pixels with both ends
    // counted.
    constexpr u32 left = 257, top = 209, right = 319, bottom = 239;
    drawing.resolutionScale = {1.5f, 1.5f};
    draw(list::fill(picture, Bits16, 320, 240, 0x07C107C1) + list::fill(other, Bits16, 320, 240, 0xF801F801) +
         List{list::colorImage(picture), list::scissor(320, 240), list::plain_cycle, list::one_texture,
              list::textureImage(other, RGBA, Bits16, 320), list::tile(7, RGBA, Bits16, 16),
              list::area(list::load_tile, 7, left * 4, top * 4, right * 4, bottom * 4), list::tile(0, RGBA, Bits16, 16),
              list::area(list::tile_size, 0, 0, 0, (right - left) * 4, (bottom - top) * 4)} +
         list::texRect(0, 0, (right + 1 - left) * 4, (bottom + 1 - top) * 4));
    const Pixels pixels = show();
    // 63 times 1.5 is 94.5 and 31 times 1.5 is 46.5, both rounded up. Red pixels beyond these, or
    // gaps among them, would change one of the two counts.
    EXPECT_EQ(std::ranges::count(pixels.colors, Color{255, 0, 0, 255}), 95 * 47);
    EXPECT_EQ(std::ranges::count(pixels.colors, Color{0, 255, 0, 255}), 480 * 360 - 95 * 47) << "nothing else is there";
}

// A rectangle with one texel for each pixel would else be drawn in the console's resolution.
TEST_F(Framebuffers, KeepTheirFineEdgesAsTextures)
{
    constexpr u32 scale = 3, left = 128, top = 100;
    drawing.resolutionScale = {scale, scale};
    // The same triangle is drawn into the second picture, and the copy is cut out at column 128 of
    // row 100, two bytes for each pixel.
    draw(list::fill(picture, Bits16, 320, 240, 0x00010001) + scene() + list::fill(other, Bits16, 320, 240, 0x00010001) +
         List{list::plain_cycle, list::no_texture, list::geometryMode(list::shade), list::triangle(0, 1, 2)} +
         useAsTexture(other + 2 * (320 * top + left), 320));
    const Pixels drawn = show(other), copied = show();
    // If both corners had one colour, the comparison below could succeed without an edge in view.
    ASSERT_NE(copied.at(0, 31 * scale), copied.at(63 * scale, 0)) << "the triangle's edge runs between them";
    // Stops one console pixel short of the copy's last row and column.
    for (uint32_t y = 0; y < 31 * scale; ++y)
        for (uint32_t x = 0; x < 63 * scale; ++x)
            ASSERT_EQ(copied.at(x, y), drawn.at(left * scale + x, top * scale + y)) << x << ' ' << y;
}

// Right of its last column a background goes on with its next row, below its last row with the first.
TEST_F(Framebuffers, ScrollAsBackgrounds)
{
    constexpr u32 width = 320, height = 240, cell = 16, record_place = 0x9000;
    useMicrocode("RSP Gfx ucode S2DEX  2.07\n");
    List cells = list::fill(other, Bits16, width, height, 0);
    for (u32 x = 0; x < width; x += cell)
        for (u32 y = 0; y < height; y += cell) {
            // Gives the cells differing colours, so that a shift by a row or column shows. The bit
            // added below in both halves makes the pixels opaque.
            const u32 color = (x * 211 + y * 97) & 0xFFFF;
            cells.push_back(list::color(list::fill_color, color << 16 | color | 0x10001));
            // The far corner is filled too, hence the one less.
            cells.push_back(list::fillRect(x, y, x + cell - 1, y + cell - 1));
        }
    constexpr s32 whole = 1024, half = 512;                                 // steps for each pixel
    const auto isNear = [](int a, int b) { return std::abs(a - b) <= 1; };  // filters round
    // Start column and row, step, flip and filter. The starts are so far in that the picture runs
    // past its right and lower end.
    for (const auto& [left, top, step, isFlipped, isFiltered] :
         {std::array{37, 121, whole, 0, 0}, {37, 121, whole, 1, 0}, {37, 121, whole, 1, 1}, {200, 150, half, 1, 0}}) {
        // The microcode's background record in halfwords: positions count 32 to a texel, sizes 4
        // to a pixel, and the address is split into two halves.
        write(record_place, {left * 32, width * 4, 0, width * 4, top * 32, height * 4, 0, height * 4, other >> 16,
                             other & 0xFFFF, 0, RGBA << 8 | Bits16, 0, isFlipped, step, step, 0, 0});
        draw(cells + List{list::colorImage(picture),
                          list::scissor(width, height),
                          list::otherMode(isFiltered ? 0x002CF0 : 0x000CF0, 0x0F0A4000),
                          list::one_texture,
                          {0x09000000, record_place}});
        const Pixels drawn = show(other), shown = show();
        for (u32 y = 0; y < height - 1; ++y)
            for (u32 x = 1; x < width - 1; ++x) {  // the microcode leaves out one at the edge
                // When flipped, columns count from the right. With left 37 and x 1 that is 37 +
                // 318 = 355, which is column 35 of the next row.
                const u32 column = u32(left) + (isFlipped ? width - 1 - x : x) * u32(step) / whole;
                // Each full width in the column moves one row down. The row may pass the last one
                // too, and is brought back to the top in the comparison.
                const u32 row = u32(top) + y * u32(step) / whole + column / width;
                ASSERT_TRUE(std::ranges::equal(shown.at(x, y), drawn.at(column % width, row % height), isNear))
                    << left << ' ' << isFlipped << ' ' << x << ' ' << y;
            }
    }
}

// The game looks at how far away things are.
TEST_F(Framebuffers, GiveTheirDepthAsColors)
{
    constexpr u32 farthest = 0xFFFC;
    // The depth is filled before the triangle, so places it doesn't reach keep the farthest value
    // in both halves of the word.
    const List frame = list::fill(depth, Bits16, 320, 240, farthest << 16 | farthest) +
                       list::fill(picture, Bits16, 320, 240, 0x00010001) + scene();
    draw(frame +
         List{list::otherMode(0x000CF0, 0x0F0A4030), list::no_texture, list::geometryMode(list::depth_buffer | list::shade),
              list::triangle(0, 1, 2)} +
         useAsTexture(depth + 2 * (320 * 100 + 60), 320));
    const Pixels pixels = show();
    // This is pixel (65, 110) of the depth picture, and the one below is (100, 110).
    EXPECT_EQ(pixels.at(5, 10), fromRGBA16(farthest)) << "nothing is there";
    constexpr u32 halfway = 0x1FF0;
    EXPECT_EQ(pixels.at(40, 10), fromRGBA16(halfway)) << "the triangle";
}

// Each half of a pixel chooses a colour. A rectangle may leave out every other one.
TEST_F(Framebuffers, CanBeReadThroughAPalette)
{
    constexpr u32 palette = free + 0x8000, pixel = 0x3041, palette_mode = 0x8000;
    constexpr Color green{0, 255, 0, 255}, blue{0, 0, 255, 255};
    // The pixel 0x3041 is read as the two indices 0x30 and 0x41, so these two entries are the only
    // ones that count.
    write(palette + 2 * 0x30, {0x07C1});
    write(palette + 2 * 0x41, {0x003F});
    const struct {
        u32 first, step;  // among the halves
        Color even, odd;  // columns
    } cases[] = {{0, 1, green, blue}, {0, 2, green, green}, {1, 2, blue, blue}};
    for (const auto& [first, step, even, odd] : cases) {
        // With a step of 2 the rectangle is 32 pixels wide, and at scale 2 it covers 64 columns
        // again. The check looks at the first column of each console pixel.
        drawing.resolutionScale = {f32(step), f32(step)};
        // 1024 is a step of one texel for each pixel, so 2048 leaves out every other half.
        List rectangle = list::texRect(0, 0, 64 / step * 4, 32 * 4, 0, s16(step * 1024));
        // The start of the texture's columns sits in the upper 16 bits and counts 32 to a texel: 1
        // << 21 is 32 << 16, the second half of the first pixel.
        rectangle[1].w1 = first << 21;
        // The picture is loaded as 32 columns of 16 bits and then described as 64 columns of 8-bit
        // indices over the same bytes.
        List commands = list::fill(picture, Bits16, 320, 240, 0x00010001) +
                        list::fill(other, Bits16, 64, 32, pixel << 16 | pixel) +
                        List{list::colorImage(picture),
                             list::scissor(320, 240),
                             list::plain_cycle,
                             list::one_texture,
                             list::textureImage(palette, RGBA, Bits16, 1),
                             list::tile(6, RGBA, Bits4, 0, 256),
                             list::area(list::load_palette, 6, 0, 0, 255 * 4, 0),
                             list::textureImage(other, RGBA, Bits16, 64),
                             list::tile(7, RGBA, Bits16, 8),
                             list::area(list::load_tile, 7, 0, 0, 31 * 4, 31 * 4),
                             list::tile(0, ColorIndex, Bits8, 8),
                             list::area(list::tile_size, 0, first * 4, 0, 63 * 4, 31 * 4)} +
                        rectangle;
        for (DisplayListCommand& command : commands)
            if (command.w0 == list::plain_cycle.w0) command.w0 |= palette_mode;
        draw(commands);
        const Pixels pixels = show();
        // From 0 by 1 the columns are green and blue in turn; by 2 one colour remains, green from
        // 0 and blue from 1.
        for (uint32_t x = 0; x < 64 / step; ++x)
            ASSERT_EQ(pixels.at(step * x, 9), x % 2 ? odd : even) << x << " from " << first << " by " << step;
    }
}

// The game draws and reads, and writes over what it drew.
TEST_F(Framebuffers, ShareTheConsolesMemory)
{
    MemoryRenderer memoryRenderer(*resources, state.rdram);
    // Just the address is kept, so the object has to live as long as anything is drawn.
    inPlace = &memoryRenderer;
    state.settings.emulator.renderToRam = true;
    drawing.resolutionScale = {2, 2};
    const List frame = list::fill(picture, Bits16, 320, 240, 0xF801F801);
    draw(frame);
    // A word holds two pixels, so half as many words as pixels cover the picture.
    for (u32 i = 0; i < 320 * 240 / 2; ++i) ASSERT_EQ(memory[picture / 4 + i], 0xF801F801) << i;

    // Ten green pixels, columns 50 to 59 of row 100, as the game's own code would write them. At
    // scale 2 they are columns 100 to 119 of row 200.
    for (u32 x = 0; x < 10; ++x) write(picture + (100 * 320 + 50 + x) * 2, {0x07C1});
    draw(List{list::colorImage(picture), list::color(list::fill_color, 0x003F003F), list::fill_cycle,
              list::fillRect(0, 0, 9, 9)});
    const Pixels pixels = show();
    EXPECT_EQ(pixels.at(10, 10), (Color{0, 0, 255, 255})) << "was drawn last";
    EXPECT_EQ(pixels.at(300, 300), (Color{255, 0, 0, 255})) << "was drawn first";
    // Looks ten columns to either side as well, so that the written pixels neither spread nor wipe
    // out what was drawn.
    for (uint32_t x = 90; x < 130; ++x)
        EXPECT_EQ(pixels.at(x, 200), (x >= 100 && x < 120 ? Color{0, 255, 0, 255} : Color{255, 0, 0, 255})) << x;

    write(picture + (150 * 320 + 50) * 2, {0x07C1});
    // Colour image and fill colour are still those of the list before. The rectangle ends at row
    // 9, far above the pixel written in row 150.
    draw({list::fillRect(0, 0, 9, 9)});
    EXPECT_EQ(show().at(100, 300), (Color{0, 255, 0, 255})) << "below all that the frame before has drawn";
}

TEST_F(Framebuffers, GetIntoMemoryAsTheConsoleLeavesThem)
{
    MemoryRenderer memoryRenderer(*resources, state.rdram);
    inPlace = &memoryRenderer;
    state.settings.emulator.renderToRam = true;
    // The first pixel of a word is in its upper half: pixel 0 is shifted by 16, pixel 1 by
    // nothing.
    const auto half = [&](u32 address, u32 i) { return memory[address / 4 + i / 2] >> (i % 2 ? 0 : 16) & 0xFFFF; };

    // 160 words are one row of 320 pixels. The rectangle covers ten of them, and the rest must
    // keep what the game wrote.
    std::fill_n(&memory[other / 4], 160, 0x07C107C1);
    draw({list::colorImage(other), list::scissor(320, 240), list::fill_cycle, list::color(list::fill_color, 0xF801F801),
          list::fillRect(0, 0, 9, 0)});
    for (u32 x = 0; x < 20; ++x) EXPECT_EQ(half(other, x), x < 10 ? 0xF801 : 0x07C1) << "beside a picture of one row";

    constexpr u32 greys = free + 0x80000, grey = 0x60606060;
    List fill = list::fill(greys, Bits8, 320, 240, grey);
    // Changes the format in the list's first command, which sets the colour image, so that its
    // bytes are greys. Four of them fill a word.
    fill[0].w0 |= Intensity << 21;
    draw(fill);
    for (u32 i = 0; i < 320 * 240 / 4; ++i) ASSERT_EQ(memory[greys / 4 + i], grey) << i;

    // 0x84 is 132, between two shades of five bits: the upper bits give 16, and 4 of 8 steps
    // remain. Without dither all pixels take one shade.
    constexpr u32 magic_square = 0x000C30, noise = 0x000CB0, no_dither = 0x000CF0, dithered = free + 0x40000;
    for (const auto& [mode, address, count, addsNoise] : {std::tuple(no_dither, picture, 1u, true),
                                                          {magic_square, dithered, 2u, true},
                                                          {noise, dithered, 2u, false},
                                                          {noise, dithered, 8u, true}}) {
        state.settings.emulator.postBlendNoise = addsNoise;
        draw({list::colorImage(address), list::scissor(320, 240), list::otherMode(mode, 0x0F0A4000),
              list::combine(0xFFFFFF, 0xFFFDF6FB), list::color(list::primitive_color, 0x848484FF),
              list::fillRect(0, 0, 320, 240)});
        std::set<u32> shades;
        for (u32 i = 0; i < 320 * 240; ++i) shades.insert(half(address, i));
        EXPECT_EQ(shades.size(), count) << "of a grey that the console has none for";
    }
}

TEST_F(Framebuffers, StayTexturesWhenTheResolutionChanges)
{
    MemoryRenderer memoryRenderer(*resources, state.rdram);
    inPlace = &memoryRenderer;
    state.settings.emulator.renderToRam = true;
    drawing.resolutionScale = {2, 2};
    draw(list::fill(picture, Bits16, 320, 240, 0x07C107C1) + list::fill(other, Bits16, 64, 32, 0xF801F801));
    // The texture was drawn at twice the size and is used after the change, as is the picture
    // below it.
    drawing.resolutionScale = {1, 1};
    draw(useAsTexture(other));
    const Pixels pixels = show();
    EXPECT_EQ(pixels.width, 320);
    // The last pixel of the copy; the next column already belongs to the green picture.
    EXPECT_EQ(pixels.at(63, 31), fromRGBA16(0xF801));
    EXPECT_EQ(pixels.at(64, 31), fromRGBA16(0x07C1)) << "nor is what they are drawn on lost";
}

TEST_F(Framebuffers, ShowWhatWasDrawnOverTheirMemory)
{
    MemoryRenderer memoryRenderer(*resources, state.rdram);
    inPlace = &memoryRenderer;
    state.settings.emulator.renderToRam = true;
    constexpr u32 rowBytes = 320 * 2;
    // The green picture lies over rows 100 to 149 of the red one, as an image with an address of
    // its own. Going back to the red one must bring the green rows along.
    draw(list::fill(other, Bits16, 320, 240, 0xF801F801) + list::fill(other + 100 * rowBytes, Bits16, 320, 50, 0x07C107C1) +
         List{list::colorImage(other), list::scissor(320, 240), list::fillRect(0, 0, 9, 9)});
    const Pixels pixels = show(other);
    // Row 90 lies above the overlap and row 120 inside it.
    EXPECT_EQ(pixels.at(100, 90), fromRGBA16(0xF801));
    EXPECT_EQ(pixels.at(100, 120), fromRGBA16(0x07C1));
}

TEST_F(Framebuffers, AreLessFineWhenTheyHoldSeveralScreens)
{
    drawing.resolutionScale = {4, 4};
    draw(list::fill(picture, Bits16, 320, 240, 0) + list::fill(other, Bits16, 320, 480, 0));
    // Both come to 960 rows: the picture of 240 at the full scale of 4, the one of 480 at 2.
    EXPECT_EQ(show().height, 4 * 240);
    EXPECT_EQ(show(other).height, 2 * 480);
}

TEST_F(Framebuffers, DrawsOnTopOfWhatTheGameHasPutIntoMemory)
{
    constexpr u32 green = 0x07C107C1, red = 0xF801F801;
    MemoryRenderer memoryRenderer(*resources, state.rdram);
    inPlace = &memoryRenderer;
    state.settings.emulator.renderToRam = true;
    // 160 words for each of 240 rows, so the whole picture is green before anything is drawn.
    std::fill_n(&memory[picture / 4], 160 * 240, green);
    // The first round meets memory that hasn't been drawn to yet. The second reaches below the
    // rows that the first has drawn.
    for (const u32 row : {20, 200}) {
        SCOPED_TRACE(row == 20 ? "a picture that was never drawn" : "rows of it that were never drawn");
        draw({list::colorImage(picture), list::scissor(320, 240), list::fill_cycle, list::color(list::fill_color, red),
              list::fillRect(0, row, 9, row + 9)});
        EXPECT_EQ(memory[picture / 4 + row * 160], red);
        // Word 50 of the row is pixel 100, well outside the rectangle of ten columns.
        EXPECT_EQ(memory[picture / 4 + row * 160 + 50], green);
        EXPECT_EQ(show().at(100, row), fromRGBA16(green));
    }
    // Twice the columns at the same height widen the view to 640. The console's 320 lie in the
    // middle, from 160 on, so column 150 is beside them and 170 is among them.
    drawing.resolutionScale = {2, 1};
    draw({list::fillRect(0, 20, 9, 29)});
    EXPECT_EQ(show().at(150, 10), fromRGBA16(1)) << "beside it, in a wider picture";
    EXPECT_EQ(show().at(170, 10), fromRGBA16(green));
}

// At any moment: then pictures are missing, but the next frame is right.
TEST_F(Framebuffers, SurviveAFullGpu)
{
    // Static, because a replacement for a Vulkan function has to be a plain function pointer and
    // can't capture. Images and buffers count down the same number.
    static std::atomic<int> room;
    static const auto createImage = vkCreateImage;
    static const auto createBuffer = vkCreateBuffer;
    const Instead images(vkCreateImage, PFN_vkCreateImage([](auto... given) {
                             // Fails once, when the count reaches 0. After that it is negative and
                             // creations go through again, which the next frame relies on.
                             return room-- == 0 ? VK_ERROR_OUT_OF_DEVICE_MEMORY : createImage(given...);
                         }));
    const Instead buffers(vkCreateBuffer, PFN_vkCreateBuffer([](auto... given) {
                              return room-- == 0 ? VK_ERROR_OUT_OF_DEVICE_MEMORY : createBuffer(given...);
                          }));
    constexpr u32 texture = free + 0x10000;
    const List frame = list::fill(depth, Bits16, 320, 240, 0xFFFCFFFC) + list::fill(picture, Bits16, 320, 240, 0x00010001) +
                       scene() + List{list::no_texture, list::triangle(0, 1, 2)} +
                       list::fill(other, Bits16, 64, 32, 0xF801F801) + useAsTexture(other) + useAsTexture(depth, 320) +
                       useAsTexture(texture);
    int moment = 0;
    for (; room >= 0 || moment == 0; ++moment) {
        // A new renderer has kept nothing from the last round, so the frame has to create its
        // images and buffers again.
        renderer = std::make_unique<WorkloadRenderer>(*resources);
        // That many creations succeed and the one after them fails, so the rounds move the failure
        // through the frame one by one.
        room = moment;
        write(texture, {moment});  // makes it a new one
        record(frame);
        renderer->draw(workloads.back(), drawing);
        // The frame needed no more creations than were allowed, so nothing failed and later
        // moments would be no different.
        if (room >= 0) break;
        draw(list::fill(picture, Bits16, 320, 240, 0x07C107C1));
        ASSERT_EQ(show().at(160, 120), (Color{0, 255, 0, 255})) << moment;
        // Keeps the loop's condition true; the next round sets its own number before it draws.
        room = 0;
    }
    // Shows that the rounds did meet a good number of creations, and that the loop didn't end at
    // once.
    EXPECT_GT(moment, 20);
}

}
