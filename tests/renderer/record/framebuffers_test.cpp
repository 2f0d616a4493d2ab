/*
 * Checks how the renderer keeps track of pictures in memory that are used again: as textures,
 * after they were overwritten, or on the screen. The first tests record lists with a fixture that
 * fills memory in place of drawing and notes the calls it gets, and then compare the operations,
 * ids and hashes in the workload. Later ones drive a FramebufferManager directly, and one of these
 * checks its view of texture memory against a simple model over many random loads.
 */
#include "tests/renderer/record/recorder.h"

#include <random>

namespace Vantor {

using namespace list;

namespace {

// Pretends to draw: fills a framebuffer's memory with one colour.
class Framebuffers : public Recorder {
protected:
    static constexpr u8 drawn = 0x5A;
    std::vector<u32> drawnInPlace, uploads;
    // What uploadRam reports as changed. Raising it makes the renderer treat a picture as drawn
    // anew by the game.
    u32 changedPixels = 4;

    void drawInPlace(Workload& workload, u32 end) override
    {
        drawnInPlace.push_back(end);
        // 64 * 8 words are 2048 bytes, or 16 rows of 64 pixels with two bytes each, just what
        // drawWithDrawn loads. The first pair's image is filled whichever call is the last, and
        // nothing is filled if end is 0.
        if (end) std::fill_n(&memory[workload.framebufferPairs[0].colorImage.address / 4], 64 * 8, drawn * 0x01010101u);
    }
    RamUpload uploadRam(Workload&, const Framebuffer& framebuffer) override
    {
        uploads.push_back(framebuffer.addressStart);
        // The id 77 only has to be recognised later in the RamChanges operation.
        return {changedPixels, 77};
    }

    // Draws a small picture, and then another one with the first as its texture. Its rows have 16 words.
    static List drawWithDrawn(u8 fmt = RGBA, u8 siz = Bits16)
    {
        // Tile 7 loads the upper 16 rows and tile 0 describes the same words for drawing, perhaps
        // in another format. The caller has to append the rectangle that uses them.
        return {fill_cycle,
                colorImage(picture, Bits16, 64),
                fillRect(0, 0, 63 * 4, 31 * 4),
                otherMode(0, 0),
                colorImage(free, Bits16, 64),
                one_texture,
                textureImage(picture, RGBA, Bits16, 64),
                tile(7, RGBA, Bits16, 16),
                area(load_tile, 7, 0, 0, 63 * 4, 15 * 4),
                tile(0, fmt, siz, 16),
                area(tile_size, 0, 0, 0, 63 * 4, 15 * 4)};
    }
};

}

TEST_F(Framebuffers, BecomeTexturesWithoutMemory)
{
    const Workload& workload = record(drawWithDrawn() + texRect(0, 0, 64 * 4, 16 * 4));
    ASSERT_EQ(workload.framebufferPairs.size(), 2);
    const auto& operations = workload.framebufferPairs[1].startOperations;
    ASSERT_EQ(operations.size(), 1);
    const TileCopy copy = std::get<TileCopy>(operations[0]);
    EXPECT_EQ(copy.source.address, picture);
    EXPECT_EQ((std::array{copy.source.left, copy.source.top, copy.source.right, copy.source.bottom}),
              (std::array{0u, 0u, 64u, 16u}));
    EXPECT_TRUE(workload.drawCallTiles.at(0).usesTileCopy);
    // The tile carries the id of the copy as its hash. The copy has to wait until the first pair
    // is drawn, so it is a start operation of the second.
    EXPECT_EQ(workload.drawCallTiles.at(0).hash, copy.id);
    EXPECT_TRUE(workload.textureUploads.empty());
    EXPECT_EQ(record(drawWithDrawn() + texRect(0, 0, 64 * 4, 16 * 4)).framebufferPairs[1].startOperations.size(), 1)
        << "the next frame has a new picture";
}

TEST_F(Framebuffers, AreCopiedAgainOnceTheyAreDrawnAgain)
{
    const List once = drawWithDrawn() + texRect(0, 0, 64 * 4, 16 * 4);
    const Workload& workload = record(once + once);
    // The commands are the same both times, but the picture was drawn again in between. With an
    // equal hash the second rectangle would show the old copy.
    EXPECT_NE(workload.drawCallTiles.at(0).hash, workload.drawCallTiles.at(1).hash);
}

TEST_F(Framebuffers, AreReadAsOtherFormats)
{
    // Read with 8 bits, a row of 16 words has 128 texels, so 64 pixels need a step of 2048, two
    // texels each.
    const Workload& workload = record(drawWithDrawn(IntensityAlpha, Bits8) + texRect(0, 0, 64 * 4, 16 * 4, 0, 2048));
    const auto& operations = workload.framebufferPairs[1].startOperations;
    ASSERT_EQ(operations.size(), 2);
    const Reinterpretation& other = std::get<Reinterpretation>(operations[1]);
    // The operations form a chain: the copy is made first, the reinterpretation reads it by its
    // id, and the draw call uses the id of the last.
    EXPECT_EQ(other.sourceId, std::get<TileCopy>(operations[0]).id);
    EXPECT_EQ(other.siz, Bits8);
    // 0u - 2 is 0xFFFFFFFE, which clears the lowest bit of a coordinate: 5 becomes 4.
    EXPECT_EQ(other.texelMask[0], 0u - 2) << "every second byte is skipped";
    EXPECT_EQ(workload.drawCallTiles.at(0).hash, other.id);
}

// A game that reads its own pictures: they are drawn before textures are loaded from them, and its own writes are seen.
TEST_F(Framebuffers, GoThroughMemoryWhenTheGameReadsThem)
{
    state.settings.emulator.renderToRam = true;
    state.settings.emulator.copyWithGpu = false;
    const Workload& workload = record(drawWithDrawn() + texRect(0, 0, 64 * 4, 16 * 4));
    // The first call is drawn by itself because the load that follows reads its memory. The rest
    // is drawn up to call 2.
    EXPECT_EQ(drawnInPlace, (std::vector<u32>{1, 2}));
    ASSERT_EQ(workload.textureUploads.size(), 1);
    EXPECT_EQ(workload.textureUploads[0].tmem[5], drawn);

    const List nothing{full_sync, end};
    run(nothing);
    // What the renderer wrote to memory itself must not pass for a change by the game.
    EXPECT_TRUE(uploads.empty());
    // A single word, 36 bytes into the picture, is enough to be noticed. The framebuffer is kept
    // and gets the change as an operation.
    memory[picture / 4 + 9] = 1;
    run(nothing);
    EXPECT_EQ(uploads, std::vector<u32>{picture});
    const auto& operations = workloads.back().framebufferPairs[0].startOperations;
    EXPECT_EQ(std::get<RamChanges>(operations.at(0)).textureId, 77);

    // 8192 changed pixels are more than the 64 * 32 = 2048 that were drawn, so the framebuffer is
    // given up and not patched.
    changedPixels = 64 * 128;
    memory[picture / 4 + 9] = 2;
    run(nothing);
    EXPECT_THAT(workloads.back().framebufferPairs[0].ramUploads, testing::Contains(picture)) << "the game drew it anew";
    EXPECT_FALSE(state.framebuffers.contains(picture));
}

TEST_F(Framebuffers, AreLoadedAgainOnceOthersWereDrawnOverThem)
{
    // Tells whether the chosen image was marked as overwritten. Asking has an effect: the scene is
    // drawn again, so the next call finds the image intact.
    const auto isOverwritten = [&](bool FramebufferPair::* image) {
        const FramebufferPair& pair = record(scene() + List{otherMode(0, 0x30), triangle(0, 1, 2)}).framebufferPairs[0];
        EXPECT_EQ(pair.needsSync, pair.*image);
        return pair.*image;
    };
    for (const auto& [place, image] :
         {std::pair{picture, &FramebufferPair::colorOverwritten}, {depth, &FramebufferPair::depthOverwritten}}) {
        record(scene() + List{otherMode(0, 0x30), triangle(0, 1, 2)});
        EXPECT_FALSE(isOverwritten(image));
        // This image begins 64 bytes further on, so it has another address but covers part of the
        // same memory.
        record({fill_cycle, colorImage(place + 64), fillRect(0, 0, 9, 9)});
        EXPECT_TRUE(isOverwritten(image));
        EXPECT_FALSE(isOverwritten(image));
    }
}

TEST_F(Framebuffers, AreDrawnBeforeTexturesComeFromThem)
{
    constexpr u32 compares = 0x10, updates = 0x20;
    const auto flushReason = [&](u32 mode, u32 image) {
        // Only row 400 / 4 = 100 is loaded, from within the image and not from its start.
        const List load{textureImage(image, RGBA, Bits16, 320), tile(7, RGBA, Bits16, 16),
                        area(load_tile, 7, 0, 400, 63 * 4, 400)};
        return record(scene() + List{otherMode(0, mode), triangle(0, 1, 2)} + load).framebufferPairs[0].flushReason;
    };
    EXPECT_EQ(flushReason(compares, picture), FramebufferPair::FlushReason::ColorIsSampled);
    EXPECT_EQ(flushReason(compares | updates, depth), FramebufferPair::FlushReason::DepthIsSampled);
    EXPECT_EQ(flushReason(compares, depth), FramebufferPair::FlushReason::ListsEnded) << "it has not changed";
}

TEST(FramebufferSizes, GrowUntilTheWidthIsAnother)
{
    FramebufferManager framebuffers;
    // At the same address and width the greatest height is kept, so 100 after 240 stays 240. A
    // width of 64 starts over with 32 rows.
    const auto heightOf = [&](u32 width, u32 height) { return framebuffers.acquire(0, Bits16, width, height).height; };
    EXPECT_EQ(heightOf(320, 240), 240);
    EXPECT_EQ(heightOf(320, 100), 240);
    EXPECT_EQ(heightOf(64, 32), 32);
}

// Texture memory as an array that remembers who wrote each word.
TEST_F(Framebuffers, AreFoundInTextureMemoryLikeInAModel)
{
    FramebufferManager framebuffers;
    // Each one takes 512 * 2 * 32 = 0x8000 bytes, so at a distance of 0x10000 they do not overlap.
    for (u32 i = 0; i < 4; ++i) framebuffers.acquire(i << 16, Bits16, 512, 32);
    // The id stays 0 for loads from elsewhere, and whole is lost as soon as one word is
    // overwritten.
    struct Load {
        u64 copyId = 0;
        bool whole = true;
    };
    // Entry 0 stands for words that nothing has written yet, which is what the zeros in writers
    // point to.
    std::vector<Load> loads(1);
    std::array<u32, 512> writers{};
    std::vector<FramebufferOperation> operations;
    // A fixed seed and a plain remainder give the same loads in each run, so the i of a failure
    // can be found again.
    std::mt19937 random(1);
    const auto choose = [&](u32 count) { return u32(random() % count); };

    for (int i = 0; i < 100'000; ++i) {
        const bool fromFramebuffer = choose(3);
        const u32 words = fromFramebuffer ? 8u << choose(4) : 1 + choose(512);
        LoadOperation load;
        load.tile.siz = load.image.siz = Bits16;
        load.tile.line = u16(words);
        // Loads from framebuffers end within the 512 words, while others may wrap around, which
        // the model follows with its remainder.
        load.tile.tmem = u16(choose(fromFramebuffer ? 513 - words : 512));
        // A word has four 16-bit texels, and the corner is inclusive: 8 words end at 31 * 4 = 124.
        load.tile.lrs = u16((words * 4 - 1) * 4);
        // Shifting by 10 chooses a row, as 512 pixels take 1024 bytes. The address 0x80000 lies
        // beyond all four framebuffers.
        load.image = {fromFramebuffer ? choose(4) << 16 | choose(4) << 10 : 0x80000, RGBA, Bits16, 512};
        framebuffers.recordLoad(load, true, operations);

        for (u32 k = 0; k < words; ++k) {
            u32& writer = writers[(load.tile.tmem + k) % 512];
            loads[writer].whole = false;
            // This is the index that the new entry gets below, so the loop has to run before
            // emplace_back. A load has at most 512 words and never meets its own index here.
            writer = u32(loads.size());
        }
        const u32 word = choose(512);
        loads.emplace_back();
        if (fromFramebuffer)
            loads.back().copyId = framebuffers.findTmemTile(load.tile, load.tile.tmem, load.tile.tmem + words, false).copyId;
        ASSERT_EQ(loads.back().copyId != 0, fromFramebuffer) << i;

        const Load& writer = loads[writers[word]];
        TileDescriptor tile = load.tile;
        for (const u32 line : {8u, 16u, 32u, 64u}) {
            tile.line = u16(line);
            // A miss is allowed. A hit must name the load that wrote the word last, and no word of
            // that load may have been overwritten since.
            if (const u64 copyId = framebuffers.findTmemTile(tile, word, word + 1, false).copyId) {
                ASSERT_TRUE(writer.whole) << i;
                ASSERT_EQ(copyId, writer.copyId) << i;
            }
        }
    }
}

// What the registers of a game's picture come to.
TEST(VideoInterface, ShowsFramebuffers)
{
    VI vi;
    vi.status = 2 | 8;
    vi.width = 320;
    // The origin lies one row of 320 * 2 = 640 bytes into the picture, which fbAddress has to take
    // back.
    vi.origin = 0x100000 + 640;
    vi.hVideo = 108 << 16 | 748;
    vi.vVideo = 37 << 16 | 511;
    vi.xScale = 0x200;
    vi.yScale = 0x400;
    vi.vSync = 525;
    EXPECT_TRUE(vi.visible());
    EXPECT_EQ(vi.fbAddress(), 0x100000);
    // The width is (748 - 108) * 0x200 / 0x400 = 320. The height comes to (511 - 37) / 2 = 237
    // lines and is expected as 240.
    EXPECT_EQ(vi.resolution(), (VI::Size{320, 240}));
    EXPECT_EQ(vi.pixelAspect(), 1);
    EXPECT_FLOAT_EQ(vi.gamma(), 1 / 2.2f);

    FramebufferManager framebuffers;
    EXPECT_EQ(framebuffers.findBestVI(vi), 0x100000);
    framebuffers.acquire(vi.origin, Bits16, 160, 220);
    EXPECT_EQ(framebuffers.findBestVI(vi), 0x100000) << "the other picture is narrower";
    framebuffers.acquire(vi.origin, Bits16, 320, 220);
    EXPECT_EQ(framebuffers.findBestVI(vi), vi.origin);
    framebuffers.acquire(0x100000, Bits16, 320, 220);
    EXPECT_EQ(framebuffers.findBestVI(vi), 0x100000);
    EXPECT_EQ(framebuffers.clampedVIRect(vi), (VI::Size{320, 220})) << "nobody sees that nothing is drawn at the edge";
    FramebufferManager half;
    half.acquire(0x100000, Bits16, 320, 110);
    // With only 110 rows drawn the gap is too large to hide, so all 237 lines remain.
    EXPECT_EQ(half.clampedVIRect(vi), (VI::Size{320, 237}));
    vi.heightLimit = 200;
    EXPECT_EQ(vi.resolution(), (VI::Size{320, 200}));
    // Start and end are equal, which leaves no lines and makes the whole size empty.
    vi.vVideo = 37 << 16 | 37;
    EXPECT_EQ(vi.resolution(), VI::Size());
    // A width of zero must give a usable aspect and not a division by zero.
    vi.width = 0;
    EXPECT_EQ(vi.pixelAspect(), 1);

    VIHistory history;
    for (int i = 0; i < 3; ++i) history.pushFrameVICount(3);
    // Three interrupts for each frame, at 60 a second, make 20 frames.
    EXPECT_EQ(history.gameFrameRate(), 20);
}

}
