/*
 * Draws backgrounds of the S2DEX microcode from a record in memory and checks the rectangles they
 * become. drawBackground writes the image and its record, drawRecord runs the command, and
 * countWrongPixels looks up each pixel in the recorded texture memory. An image that needs several
 * strips on the console must become one rectangle if a texture pack replaces it or the GPU has
 * drawn it, and records that cannot be drawn must give no call.
 */
#include "tests/renderer/record/recorder.h"

namespace Vantor {

using namespace list;

namespace {

constexpr u32 width = 320, height = 240;

class Backgrounds : public Recorder {
protected:
    static constexpr u32 image = free, record_place = 0x9000;

    std::map<u64, TextureUpload> textures;  // each is uploaded once
    bool isReplaced = false;                // by a texture pack

    bool hasReplacement(u64) override { return isReplaced; }

    void SetUp() override { useMicrocode("RSP Gfx ucode S2DEX  2.07\n"); }

    // Each texel says where it lies. Right of the image its next row begins, below it the first.
    static u16 texel(u32 x, u32 y) { return u16(((y + x / width) % height * 331 + x % width) | 1); }

    const Workload& drawBackground(bool copies, s32 x, s32 y)
    {
        // A row of 320 texels takes 640 bytes, so 6 rows fit in the 4096 of texture memory; the
        // height counts in quarters. A scale of 1024 is 1.
        constexpr s32 strip_height = 6 * 4, scale = 1024;
        for (u32 i = 0; i < width * height; ++i) write(image + 2 * i, {texel(i % width, i / width)});
        // Positions in the image have five fractional bits, sizes and places on the screen two.
        write(record_place, {x * 32, width * 4, 0, width * 4, y * 32, height * 4, 0, height * 4, image >> 16, image & 0xFFFF, 0,
                             RGBA << 8 | Bits16, 0, 0, scale, copies ? strip_height : scale, 0, 0});
        return drawRecord(copies);
    }

    const Workload& drawRecord(bool copies)
    {
        const DisplayListCommand scissor{0xED000000, width * 4 << 12 | height * 4};
        // The copying and the scaled background have separate opcodes but read the same place.
        const DisplayListCommand background{copies ? 0x0A000000u : 0x09000000u, record_place};
        return record({colorImage(picture), one_texture, otherMode(copies ? 0x200000 : 0, 0), scissor, background});
    }

    // Reads the texture of each rectangle as the console would, and counts the pixels that are not where they belong. The last
    // row is the screen's edge, which the microcode leaves out.
    u32 countWrongPixels(const Workload& workload, u32 x, u32 y)
    {
        // A later workload may use a texture that an earlier one uploaded, so the map outlives the
        // call.
        for (const TextureUpload& upload : workload.textureUploads) textures[upload.hash] = upload;
        u32 wrong = 0, row = 0;
        const auto& calls = workload.framebufferPairs[0].projections[0].drawCalls;
        for (std::size_t i = 0; i < calls.size(); ++i) {
            const DrawCallTile& tile = workload.drawCallTiles[calls[i].firstTile];
            const TextureUpload& texture = textures.at(tile.hash);
            // A line counts words of 8 bytes. A texture uploaded for decoding is laid out by its
            // own tile, not by the call's.
            const u32 rowBytes = (texture.decode ? texture.tile : tile.descriptor).line * 8;
            const auto [s, t] = workload.rdpTriTexcoords[calls[i].firstRdpTriVertex];
            // row runs on from one rectangle to the next, so the strips have to come from top to
            // bottom.
            for (u32 line = 0; line < u32(calls[i].rect.touchedHeight()); ++line, ++row)
                for (u32 column = 0; column < width; ++column) {
                    const u32 tmemRow = line + u32(t), place = tmemRow * rowBytes + (column + u32(s)) * 2;
                    // Odd rows of texture memory have their 4-byte halves swapped: at 640 bytes a
                    // row, the first texel of row 1 is at 644. Addresses wrap at 4096.
                    const u32 found = (place ^ (tmemRow % 2 * 4)) % 4096;
                    wrong +=
                        row < height - 1 && (texture.tmem[found] << 8 | texture.tmem[found + 1]) != texel(column + x, y + row);
                }
        }
        // Each row that no rectangle reaches counts as 320 wrong pixels. Too many rows do not give
        // 0 either, since the unsigned difference wraps.
        return wrong + (height - row) * width;
    }
};

}

TEST_F(Backgrounds, FitTextureMemoryInStrips)
{
    EXPECT_EQ(countWrongPixels(drawBackground(true, 0, 0), 0, 0), 0);
    // These offsets run over the right edge, over the lower one and over both; from row 235 only 5
    // rows are left before the image begins again.
    for (const auto& [x, y] : {std::pair{0u, 0u}, {100u, 0u}, {0u, 121u}, {37u, 235u}}) {
        SCOPED_TRACE(std::to_string(x) + " " + std::to_string(y));
        EXPECT_EQ(countWrongPixels(drawBackground(false, s32(x), s32(y)), x, y), 0);
    }
}

TEST_F(Backgrounds, AreOneRectangleWhenTheGpuHasThemWhole)
{
    std::set<u64> names;
    for (const bool copies : {true, false}) {
        isReplaced = false;
        EXPECT_GT(drawBackground(copies, 0, 0).drawCallCount, 1) << copies;
        isReplaced = true;
        const Workload& replaced = drawBackground(copies, 0, 0);
        names.insert(replaced.drawCallTiles.at(0).hash);
        EXPECT_GE(onlyCall(replaced).rect.touchedHeight(), s32(height) - 1) << copies;
    }
    // The name must come from the image's own bytes, so a change right after its last row may not
    // alter it.
    write(image + 2 * width * height, {1});  // behind it
    names.insert(drawBackground(false, 37, 121).drawCallTiles.at(0).hash);
    EXPECT_EQ(names.size(), 1) << "texture packs know it wherever it is scrolled to";
    EXPECT_FALSE(names.contains(0));

    isReplaced = false;
    for (const bool copies : {true, false}) {
        // Filling the image as a framebuffer makes it one that the GPU has, so a tile copy can
        // take the place of uploads.
        record({fill_cycle, colorImage(image), fillRect(0, 0, width - 1, height - 1)});
        const Workload& drawn = drawBackground(copies, 0, 0);
        EXPECT_EQ(drawn.drawCallCount, 1) << copies;
        EXPECT_TRUE(drawn.drawCallTiles.at(0).usesTileCopy) << copies;
        EXPECT_EQ(std::get<TileCopy>(drawn.framebufferPairs[0].startOperations.at(0)).source.address, image) << copies;
    }
    const Workload& scrolled = drawBackground(false, 37, 121);
    // The right and the lower edge cut the screen into two by two parts.
    EXPECT_EQ(scrolled.drawCallCount, 4) << "both its edges are in sight";
    EXPECT_TRUE(scrolled.drawCallTiles.at(0).usesTileCopy);
}

TEST_F(Backgrounds, DrawNothingWithoutWidth)
{
    // The second number, the image's width, is 0, while its frame on the screen is 320 wide.
    write(record_place, {0, 0, 0, width * 4, 0, height * 4, 0, height * 4, image >> 16, 0, 0, Bits16, 0, 0, 1024, 6 * 4, 0, 0});
    EXPECT_EQ(drawRecord(true).drawCallCount, 0);
}

// As wide and as strongly scaled as a record can say.
TEST_F(Backgrounds, DrawNothingWhenNoRowFitsTextureMemory)
{
    // Read as unsigned, -1 is a width of almost 16384 texels. Even at 4 bits each, a row needs
    // about 8 KiB, twice what texture memory holds.
    write(record_place, {0, -1, 0, -1, 0, -1, 0, -1, image >> 16, 0, 0, 0, 0, 0, -1, -1, 0, 0});
    EXPECT_EQ(drawRecord(false).drawCallCount, 0);
}

}
