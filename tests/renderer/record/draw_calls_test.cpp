/*
 * Records short display lists and checks what their draw calls become in the resulting workload:
 * shader flags, tiles, texture coordinates, rectangles and warnings. A list is put together from
 * command helpers, record runs it, and the expectations read the workload's arrays by index. The
 * fixture's settings are shared state: two tests switch developer mode on before they look at
 * warnings.
 */
#include "renderer/record/rdp/combiner.h"
#include "tests/renderer/record/recorder.h"

namespace Vantor {

using namespace list;

using DrawCalls = Recorder;

// What the shaders are told of a draw call's modes.
TEST_F(DrawCalls, TellShadersWhatTheyNeed)
{
    constexpr u32 two_cycles = 0x100000;
    constexpr u32 texels = renderUsesTexel0 | renderUsesTexel1;
    const struct {
        const char* name;
        DisplayListCommand mode, combiner;
        u32 mask, expected;
    } cases[] = {
        {"uses the texture", otherMode(0, 0), one_texture, texels, renderUsesTexel0},
        {"uses no texture", otherMode(0, 0), no_texture, texels, 0},
        {"uses what the second cycle calls the other texture", otherMode(two_cycles, 0), combine(0xFFFFFF, 0xFFFE78BC), texels,
         renderUsesTexel0},
        {"culls", otherMode(0, 0), no_texture, renderCulling | renderSmoothShading | renderRect | renderUpscale,
         renderCulling | renderSmoothShading | renderUpscale},
    };
    // The mask limits a row to the flags it is about, since the same geometry mode and tile go
    // into each list. The last mask includes renderRect although it is not expected, which proves
    // that a triangle is not taken for a rectangle.
    for (const auto& [name, mode, combiner, mask, expected] : cases) {
        const Workload& workload = record(
            scene() + List{mode, combiner, geometryMode(0x200000 | cull_back), tile(0, RGBA, Bits16, 8), triangle(0, 1, 2)});
        EXPECT_EQ(workload.renderParams.at(0).flags & mask, expected) << name;
        EXPECT_EQ(workload.renderParams[0].ccL, combiner.w0);
    }
}

TEST_F(DrawCalls, HaveATileForEachLevelOfDetail)
{
    constexpr u32 lod = 0x10000, detail = 0x40000, levels = 1 << 11;
    constexpr u32 first_clamps = addressClamp << renderTile0AddressS;
    const auto draw = [&](u32 last, u32 mode) {
        DisplayListCommand levelsOn = texture(0, 0xFFFF);
        levelsOn.w0 |= last * levels;
        const Workload& workload =
            record(scene() + List{one_texture, otherMode(mode, 0), tile(0, RGBA, Bits16, 8), tile(1, RGBA, Bits16, 4, 256),
                                  tile(2, Intensity, Bits8, 2, 384), levelsOn, triangle(0, 1, 2)});
        // Detail needs one more tile, but there are only eight descriptors: last = 0 gives 2
        // tiles, while last = 7 stays at 8.
        EXPECT_EQ(onlyCall(workload).tileCount, mode & detail && last < 7 ? last + 2 : last + 1);
        return workload.renderParams[0].flags & (renderDynamicTiles | first_clamps);
    };
    // Tiles 0 and 1 are both 16-bit RGBA. With last = 2 the 8-bit intensity tile joins them, which
    // sets the dynamic flag and drops the clamping one.
    EXPECT_EQ(draw(1, lod), first_clamps);
    EXPECT_EQ(draw(2, lod), renderDynamicTiles) << "one is not like the others";
    // The returned flags are dropped here, as the check that matters is the tile count inside
    // draw.
    for (const u32 last : {0, 7}) draw(last, lod | detail);
}

TEST_F(DrawCalls, KnowWhichTexelsTheyReach)
{
    constexpr u32 clamp = 2, mirror = 1;
    const auto draw = [&](u32 line, u32 addressing, u32 mask, u32 size, u32 pixels) {
        DisplayListCommand descriptor = tile(0, RGBA, Bits16, line);
        // S and T get the same bits, T ten places higher: mirror with a mask of 5 gives 0x150 for
        // S and 0x54000 for T.
        descriptor.w1 |= (addressing << 8 | mask << 4) | (addressing << 8 | mask << 4) << 10;
        // Tile corners are inclusive and in quarter texels, so 32 texels end at 31 * 4 = 124.
        return record(List{colorImage(picture), one_texture, otherMode(0, 0), descriptor,
                           area(tile_size, 0, 0, 0, (size - 1) * 4, (size - 1) * 4)} +
                      texRect(0, 0, pixels * 4, pixels * 4));
    };
    const auto sampler = [&](const Workload& workload) { return workload.rdpTiles.at(0).nativeSampler; };
    EXPECT_EQ(sampler(draw(8, 0, 5, 32, 32)), 1);
    // The number is one, plus three times the mode of one axis, plus the mode of the other, where
    // repeating counts 0, mirroring 1 and clamping 2. Zero is left for tiles that no native
    // sampler fits.
    EXPECT_EQ(sampler(draw(8, mirror, 5, 32, 32)), 1 + 3 + 1);
    EXPECT_EQ(sampler(draw(8, clamp, 5, 32, 32)), 1 + 6 + 2);
    // A mask of 5 repeats after 32 texels, but the edge lies at 64.
    EXPECT_EQ(sampler(draw(8, clamp, 5, 64, 32)), 0) << "it repeats before it clamps";

    // A texture without edges is as large as what is drawn of it.
    EXPECT_FALSE(draw(16, mirror, 13, 32, 16).drawCallTiles[0].rawTmem);
    // A row of 16 words has 128 bytes, so 16 drawn rows need 2048 bytes and 64 need 8192, twice
    // what TMEM holds. The tile then has to be read from raw TMEM.
    EXPECT_TRUE(draw(16, mirror, 13, 32, 64).drawCallTiles[0].rawTmem);
    state.settings.developerMode = true;
    EXPECT_THAT(draw(16, mirror, 13, 32, 64).warnings.at(0).message, testing::HasSubstr("more bytes than what TMEM can hold"));
}

TEST_F(DrawCalls, PutTexturesOnRectangles)
{
    const auto texcoords = [&](const List& commands) {
        return record(List{colorImage(picture), one_texture} + commands).rdpTriTexcoords;
    };
    // Corner 0 is the upper left, 1 the upper right and 3 the lower right. At the default steps 40
    // by 20 quarter pixels cover 10 by 5 texels.
    const auto corners = texcoords(List{otherMode(0, 0)} + texRect(40, 40, 80, 60));
    EXPECT_EQ(corners.at(0), (Float2{0, 0}));
    EXPECT_EQ(corners.at(3), (Float2{10, 5}));
    EXPECT_EQ(texcoords(List{otherMode(0, 0)} + texRect(40, 41, 80, 60)).at(0), (Float2{0, 1})) << "begins within a pixel";
    // The width is 36 / 4 = 9 pixels plus the last one, the height 16 / 4 + 1 = 5. A step of 4096
    // is four texels, yet s has to end at 10 and not at 40.
    const auto copied = texcoords(List{otherMode(0x200000, 0)} + texRect(40, 40, 76, 56, 0, 4096));
    EXPECT_EQ(copied.at(3), (Float2{10, 5})) << "copies include the last pixel and step four texels";
    List flipped = texRect(40, 40, 80, 60);
    // This bit turns the command into its flipped form, so ten pixels to the right advance t by 10
    // and leave s at 0.
    flipped[0].w0 |= 0x01000000;
    EXPECT_EQ(texcoords(List{otherMode(0, 0)} + flipped).at(1), (Float2{0, 10})) << "to the right runs t";
}

TEST_F(DrawCalls, FillWholePixels)
{
    // The lower right corner comes first. Filling widens both corners to whole pixels: 5 and 6 go
    // down to 4, 13 and 14 up to 15, the last quarter of pixel 3.
    const DisplayListCommand quarters{word(rdp::FillRect) | 13 << 12 | 14, 5 << 12 | 6};
    EXPECT_EQ(onlyCall(record({fill_cycle, colorImage(picture), quarters})).rect, (FixedRect{4, 4, 15, 15}));
}

TEST_F(DrawCalls, WarnOfBlendingThatTheGpuCanOnlyImitate)
{
    constexpr u32 two_cycles = 0x100000, force_blend = 0x4000;
    const struct {
        const char* name;
        u32 blender;
        std::size_t warnings;
    } cases[] = {{"mixes twice with memory by alpha", 0x00500000, 0},
                 {"mixes fog with memory first", 0xC0500000, 0},
                 {"mixes with nothing", 0, 0},
                 {"adds memory twice", 0x005A0000, 1}};
    state.settings.developerMode = true;
    // The rows differ in the upper half of the word only, and force_blend lies below it, so
    // blending is forced in each of them.
    for (const auto& [name, blender, warnings] : cases)
        EXPECT_EQ(
            record(scene() + List{otherMode(two_cycles, blender | force_blend), no_texture, triangle(0, 1, 2)}).warnings.size(),
            warnings)
            << name;
}

}
