/*
 * Follows textures from the game's memory to the drawn picture. Most tests write texels into
 * memory, record a list that loads and draws them, and compare the picture with colours worked out
 * from the same memory. Further tests look at filtering, detail, noise and wide pictures, at how
 * long textures are kept, and at recording on one thread while another draws. The tests of
 * Replaced first record the texture to learn its hash, then build packs that name this hash and
 * expect the pack's picture in place of the texture.
 */
#include "tests/output_of.h"
#include "tests/renderer/draw/stage.h"
#include "tests/renderer/textures/pack_files.h"

#include <random>
#include <semaphore>
#include <thread>

namespace Vantor {

class Textures : public Stage {
protected:
    // The largest texture takes 32 * 32 * 4 = 0x1000 bytes, so it ends well before the palette.
    static constexpr u32 size = 32, texels = free, palette = free + 0x4000;

    // Draws a texture as large as it is.
    List show32(u32 fmt, u32 siz, u32 line, u32 otherMode = 0)
    {
        List commands = list::fill(picture, Bits16, 320, 240, 0x00010001) + List{list::plain_cycle, list::one_texture};
        // The second command from the end is the cycle mode, so commands may be added only in
        // front of it.
        commands[commands.size() - 2].w0 |= otherMode;
        // Texels of four bits are loaded as half as many of eight bits, and tile 0 then reads them
        // with their real size. Tile 7 serves the loading alone. Ends of areas are inclusive and
        // in quarters of a texel, so 32 texels end at 31 * 4 = 124.
        return commands +
               List{list::textureImage(texels, fmt, siz == Bits4 ? u32(Bits8) : siz, siz == Bits4 ? size / 2 : size),
                    list::tile(7, fmt, siz == Bits4 ? u32(Bits8) : siz, line),
                    list::area(list::load_tile, 7, 0, 0, (siz == Bits4 ? size / 2 - 1 : size - 1) * 4, (size - 1) * 4),
                    list::tile(0, fmt, siz, line, 0, 1), list::area(list::tile_size, 0, 0, 0, (size - 1) * 4, (size - 1) * 4)} +
               list::texRect(0, 0, size * 4, size * 4);
    }
};

TEST_F(Textures, ShowWhatTheGameLoads)
{
    // A fixed seed makes each run load the same texels.
    std::mt19937 random(3);
    for (u32 i = 0; i < size * size * 4; ++i) writeByte(texels + i, u8(random()));
    for (u32 i = 0; i < 512; ++i) writeByte(palette + i, u8(random()));
    const auto byte = [&](u32 address) { return u32(state.rdram.byte(address)); };
    const auto half = [&](u32 address) { return byte(address) << 8 | byte(address + 1); };

    constexpr u32 palette_mode = 0x8000;
    // Palettes start at word 256 of the texture memory, and each colour fills a word. 16 words
    // further on is palette 1, which is the one that tile 0 of show32 names.
    const List colors{list::textureImage(palette, RGBA, Bits16, 1), list::tile(6, RGBA, Bits4, 0, 256 + 16),
                      list::area(list::load_palette, 6, 0, 0, 15 * 4, 0)};
    const struct {
        const char* name;
        List commands;
        std::function<Color(u32 texel)> expected;
    } cases[] = {
        {"RGBA16", show32(RGBA, Bits16, 8), [&](u32 i) { return fromRGBA16(half(texels + 2 * i)); }},
        {"RGBA32", show32(RGBA, Bits32, 8),
         [&](u32 i) {
             return Color{u8(byte(texels + 4 * i)), u8(byte(texels + 4 * i + 1)), u8(byte(texels + 4 * i + 2)), 255};
         }},
        {"I8", show32(Intensity, Bits8, 4),
         [&](u32 i) {
             const u8 value = u8(byte(texels + i));
             return Color{value, value, value, 255};
         }},
        {"CI4", colors + show32(ColorIndex, Bits4, 2, palette_mode),
         [&](u32 i) { return fromRGBA16(half(palette + 2 * (byte(texels + i / 2) >> (i % 2 ? 0 : 4) & 15))); }},
    };
    for (const auto& [name, commands, expected] : cases) {
        draw(commands);
        const Pixels pixels = show();
        for (u32 i = 0; i < size * size; ++i) ASSERT_EQ(pixels.at(i % size, i / size), expected(i)) << name << ' ' << i;
        // The first pixel beside the rectangle has to keep the black of the fill, so the texture
        // ends after 32 pixels.
        EXPECT_EQ(pixels.at(size, 0), (Color{0, 0, 0, 255})) << name;
    }
}

// Some games draw with whatever is there.
TEST_F(Textures, AreBlackWhereTheGameHasLoadedNone)
{
    constexpr u32 never_set = 5;
    // The picture is red at first, so the black can only come from the rectangle.
    draw(list::fill(picture, Bits16, 320, 240, 0xF801F801) + List{list::plain_cycle, list::one_texture} +
         list::texRect(0, 0, size * 4, size * 4, never_set));
    EXPECT_EQ(show().at(9, 9), (Color{0, 0, 0, 255}));
}

TEST_F(Textures, RepeatAlsoWithTheGpusOwnFilter)
{
    std::mt19937 random(5);
    // The mask sets the alpha bit and the highest bits of green and blue, so no texel is
    // transparent or black.
    for (u32 i = 0; i < size * size; ++i) write(texels + 2 * i, {s32(random() | 0x0421)});
    state.settings.threePointFiltering = false;
    constexpr u32 bilinear = 0x2000;
    List commands = show32(RGBA, Bits16, 8, bilinear);
    // The last three commands are the rectangle. They make way for a tile that repeats after 2^5 =
    // 32 texels and for a rectangle three times as wide.
    commands.resize(commands.size() - 3);
    draw(commands + List{list::repeatingTile(RGBA, Bits16, 8, 5)} + list::texRect(0, 0, 3 * size * 4, size * 4));
    const Pixels pixels = show();
    for (u32 x = 1; x < 2 * size; ++x) ASSERT_EQ(pixels.at(x + size, 9), pixels.at(x, 9)) << x;
    // Makes sure that the third repetition shows colour, since an all black picture would have
    // passed the loop.
    EXPECT_GT(pixels.at(2 * size + 9, 9)[0], 0);
}

// It mixes into the surface's own texture only where that would be magnified.
TEST_F(Textures, HaveDetailNearby)
{
    // The first texture is 8 by 8 texels of 16 bits and takes 16 words, so the second one at word
    // 64 doesn't touch it.
    constexpr u32 two_cycles = 0x100000, lod = 0x10000, detail = 0x40000, corners = free + 0x8000, tmem_of_own = 64;
    // The detail is pure red and the surface's own texture pure green, so the channels tell how
    // much of each was mixed in.
    for (u32 i = 0; i < 64; ++i) write(texels + 2 * i, {s32(0xF801)});
    for (u32 i = 0; i < 64; ++i) write(texels + 0x100 + 2 * i, {0x07C1});
    const auto load = [&](u32 place, u32 number, u32 tmem) {
        // repeatingTile describes tile 0 at the start of the memory. The place and the number of
        // the tile are put into bits that it leaves zero.
        DisplayListCommand tile = list::repeatingTile(RGBA, Bits16, 2, 3);
        tile.w0 |= tmem;
        tile.w1 |= number << 24;
        return List{list::textureImage(texels + place, RGBA, Bits16, 8), list::tile(7, RGBA, Bits16, 2, tmem),
                    list::area(list::load_tile, 7, 0, 0, 7 * 4, 7 * 4), tile,
                    list::area(list::tile_size, number, 0, 0, 7 * 4, 7 * 4)};
    };
    // Mixes the first texture with the second by how near it is.
    constexpr DisplayListCommand near =
        list::combine(2 << 20 | 13 << 15 | 2 << 12 | 0 << 9 | 15 << 5 | 31,
                      1u << 28 | 15 << 24 | 7 << 21 | 7 << 18 | 1 << 15 | 1 << 12 | 1 << 9 | 0 << 6 | 7 << 3 | 0);
    const auto show = [&](s32 texelsOfSurface) {
        // Texture coordinates are in 32nds of a texel. The more texels lie on the same surface,
        // the smaller they appear.
        const s32 end = texelsOfSurface * 32;
        List commands = list::fill(picture, Bits16, 320, 240, 0x00010001) + scene();
        write(corners, {-64, -48, 0, 0, 0, 0, -1, -1, 64, -48, 0, 0, end, 0, -1, -1, -64, 48, 0, 0, 0, end, -1, -1});
        DisplayListCommand mode = list::plain_cycle;
        mode.w0 |= two_cycles | lod | detail;
        draw(commands + load(0, 0, 0) + load(0x100, 1, tmem_of_own) +
             List{mode, near, list::texture(0, 0xFFFF), list::geometryMode(list::shade), list::vertices(corners, 3),
                  list::triangle(0, 1, 2)});
        // The name has to be qualified, as the lambda hides the method.
        return Stage::show().at(110, 130);
    };
    EXPECT_EQ(show(320), (Color{0, 255, 0, 255})) << "two texels for each pixel";
    const Color mixed = show(80);
    EXPECT_NEAR(mixed[0], 255 / 9, 2) << "nine pixels high for eight texels, and so nearly all its own";
    EXPECT_EQ(mixed[2], 0);
}

TEST_F(Textures, GetNoiseWhereTheConsoleAddsIt)
{
    for (u32 i = 0; i < size * size; ++i) write(texels + 2 * i, {s32(0x8421)});
    List commands = show32(RGBA, Bits16, 8);
    // Finds the mode by its first word, which works because show32 was called without further mode
    // bits.
    for (DisplayListCommand& command : commands)
        if (command.w0 == list::plain_cycle.w0) command.w0 &= ~0x40u;  // from no dither to noise
    // It has three bits, half of them above the colour unless it only darkens.
    const struct {
        bool isWanted, onlyDarkens;
        f32 below, above;
    } cases[] = {{false, false, 0, 0}, {true, false, 3.5f, 3.5f}, {true, true, 7, 0}};
    // Three bits reach from 0 to 7. Around the colour that is 3.5 to either side, and if it only
    // darkens, 7 below and nothing above. The many pixels make it all but certain that both ends
    // occur.
    for (const auto& [isWanted, onlyDarkens, below, above] : cases) {
        drawing.postBlendNoise = isWanted;
        drawing.postBlendNoiseNegative = onlyDarkens;
        draw(commands);
        const Pixels pixels = show();
        std::vector<int> reds;
        // The texel 0x8421 has 16 in red, which shows as 132 without noise. That leaves room on
        // both sides, so nothing is clamped.
        for (u32 i = 0; i < size * size; ++i) reds.push_back(pixels.at(i % size, i / size)[0] - fromRGBA16(0x8421)[0]);
        EXPECT_NEAR(std::ranges::min(reds), -below, 1);
        EXPECT_NEAR(std::ranges::max(reds), above, 1);
    }
}

// As letters are drawn, which must stay readable.
TEST_F(Textures, KeepTheirShapeInAWiderPicture)
{
    std::mt19937 random(4);
    for (u32 i = 0; i < size * size * 2; ++i) writeByte(texels + i, u8(random()));
    drawing.resolutionScale = {4.5f, 3};
    draw(show32(RGBA, Bits16, 8));
    const Pixels pixels = show();
    // The rectangle is scaled by 3 in both directions and not by 4.5 in width. The 320 pixels
    // become 960 in the middle of 1440, which leaves 480 to share.
    constexpr u32 border = 240;  // on each side, 1440 pixels wide as the picture is
    for (u32 y = 0; y < 3 * size; ++y)
        for (u32 x = 0; x < 3 * size; ++x) {
            const u32 texel = texels + (y / 3 * size + x / 3) * 2;
            ASSERT_EQ(pixels.at(border + x, y), fromRGBA16(state.rdram.byte(texel) << 8 | state.rdram.byte(texel + 1)))
                << x << ' ' << y;
        }
}

TEST_F(Textures, AreForgottenWhenNobodyDrawsThem)
{
    for (u32 i = 0; i < size * size; ++i) write(texels + 2 * i, {0xF801});
    const List commands = show32(RGBA, Bits16, 8);
    draw(commands);
    // The hash is what the textures are found by, here and after they were evicted.
    const u64 hash = workloads.back().drawCallTiles[0].hash;
    const std::shared_ptr<const Texture> texture = resources->textures.find(hash);
    ASSERT_TRUE(texture);
    draw(commands);
    EXPECT_EQ(resources->textures.find(hash), texture) << "it was made twice";
    // Seven workloads without the texture leave it in place, and the eighth evicts it. The pointer
    // held by the test doesn't keep it findable.
    for (int i = 0; i < 7; ++i) record({});
    EXPECT_TRUE(resources->textures.find(hash));
    record({});
    EXPECT_FALSE(resources->textures.find(hash));
    // The texture has to be provided anew, for which Stage::finish has told the recording state
    // what was evicted. The list fills the picture with black first, so the red is newly drawn.
    draw(commands);
    EXPECT_EQ(show().at(5, 5), (Color{255, 0, 0, 255}));
}

// One thread records up to four workloads ahead of the one that draws. Each shows a texture of its own, and some come back when
// they were long forgotten.
TEST_F(Textures, CrossFromThreadToThread)
{
    constexpr u32 count = 200, colors = 31;
    // Texture 0 comes back after 40 workloads and the others mostly after 30, both long after the
    // eight that evict an unused texture.
    const auto textureOf = [](u32 workload) { return workload % 40 == 0 ? 0 : 1 + workload % (colors - 1); };
    // room counts the free places of the queue and ready the filled ones. A place belongs to the
    // recording thread from room.acquire to ready.release, and to the drawing one from
    // ready.acquire to room.release.
    std::counting_semaphore<4> room(4), ready(0);
    std::array<Workload, 4> queue;
    std::thread drawer([&] {
        for (u32 i = 0; i < count; ++i) {
            ready.acquire();
            // An ASSERT would leave the thread at a failure, and the recording one would then wait
            // for room without end.
            EXPECT_TRUE(renderer->draw(queue[i % 4], drawing));
            EXPECT_EQ(show().at(9, 9), fromRGBA16(textureOf(i) << 11 | 1)) << i;
            room.release();
        }
    });
    for (u32 i = 0; i < count; ++i) {
        for (u32 texel = 0; texel < size * size; ++texel) write(texels + 2 * texel, {s32(textureOf(i) << 11 | 1)});
        record(show32(RGBA, Bits16, 8));
        room.acquire();
        // The workload is moved out before the list is cleared, and the place is announced as
        // ready only after that.
        queue[i % 4] = std::move(workloads.back());
        workloads.clear();
        ready.release();
    }
    // The thread uses the queue and the semaphores of this function, so it has to end before they
    // do.
    drawer.join();
}

// A texture of 32 by 32 texels, and packs with pictures of four times its size.
class Replaced : public Textures {
protected:
    static constexpr u32 fine = 4 * size, bilinear = 0x2000;

    const PackFolder folder;
    PackSet packs;
    u64 hash = 0;

    void SetUp() override
    {
        Textures::SetUp();
        // Gives each texel a value of its own, from 1 to 63427. As 62 is even, the alpha bit
        // remains set.
        for (u32 i = 0; i < size * size; ++i) write(texels + 2 * i, {s32(i * 62 + 1)});
        hash = record(show32(RGBA, Bits16, 8)).drawCallTiles.at(0).hash;
    }
    // The resources outlive the test, so without this the next one would still find the
    // replacements.
    void TearDown() override { load({}); }

    void load(const std::vector<TexturePackSource>& sources)
    {
        ASSERT_TRUE(packs.loadReplacementDirectories(sources));
        resources->textures.replacements.setPacks(packs);
    }

    // Noise, of which no detail can be lost unseen.
    TexturePackSource paint(const std::string& name, const std::string& file, const std::string& options = "")
    {
        const TexturePackSource pack = folder.make(name, {manifest({entry(hash, file, stalls)})});
        // The seed is the length of the name, so packs that should differ need names of different
        // lengths.
        output_of("convert -size 128x128 -seed " + std::to_string(name.size()) + " xc: +noise Random -depth 8 " + options +
                  ' ' + (pack.path / file).string());
        return pack;
    }

    // Filtered, on 160 by 120 pixels in the middle of the picture.
    List surface(f32 firstTexel, f32 pixelsPerTexel)
    {
        // Texture coordinates lie 8 bytes into a vertex of 16 bytes, so just they are replaced and
        // the positions stay.
        constexpr u32 corners = 0x8200, rectangle_commands = 3;
        List commands = show32(RGBA, Bits16, 8, bilinear);
        commands.resize(commands.size() - rectangle_commands);
        commands = commands + List{list::texture(0, 0x8000)} + scene() + List{list::triangle(0, 1, 2), list::triangle(1, 3, 2)};
        // The scale of 0x8000 halves the coordinates, hence 64 and not 32 for a texel. With 8
        // pixels per texel the right edge is at 64 * 160 / 8 = 1280.
        const auto coordinate = [&](f32 pixels) { return s32(64 * (firstTexel + pixels / pixelsPerTexel)); };
        for (u32 i = 0; i < 4; ++i) write(corners + 16 * i + 8, {coordinate(i % 2 ? 160 : 0), coordinate(i / 2 ? 0 : 120)});
        return commands;
    }

    // Three bytes make a pixel, so i / 3 counts pixels and i % 3 channels. The height may be less
    // than the file's, of which then only the upper rows are compared.
    void expectPicture(const base::Path& file, u32 left, u32 top, u32 height, int tolerance)
    {
        const std::string expected = output_of("convert " + file.string() + " -depth 8 rgb:-").str();
        const Pixels pixels = show();
        for (u32 i = 0; i < fine * height * 3; ++i)
            ASSERT_NEAR(pixels.at(left + i / 3 % fine, top + i / 3 / fine)[i % 3], u8(expected.at(i)), tolerance)
                << i / 3 % fine << ' ' << i / 3 / fine;
    }
};

TEST_F(Replaced, ShowAllDetailOnRectangles)
{
    // At four times the size, 32 texels cover 128 pixels, one for each pixel of the pack's
    // picture.
    drawing.resolutionScale = {4, 4};
    draw(show32(RGBA, Bits16, 8));
    const Pixels original = show();
    const auto png = paint("first", "a.png"), compressed = paint("second", "a.dds", "-define dds:compression=dxt5");
    for (const u32 filter : {0u, bilinear}) {
        SCOPED_TRACE(filter);
        // Both packs replace the same texture, and the later one wins. The reversed order below
        // has to show the other picture.
        load({compressed, png});
        draw(show32(RGBA, Bits16, 8, filter));
        expectPicture(png.path / "a.png", 0, 0, fine, filter ? 1 : 0);
    }
    load({png, compressed});
    draw(show32(RGBA, Bits16, 8));
    expectPicture(compressed.path / "a.dds", 0, 0, fine, 2);

    load({});
    draw(show32(RGBA, Bits16, 8));
    EXPECT_TRUE(show().colors == original.colors);
}

// Four pixels for each of the game's texels. The first pixel lies on the middle of the first quarter of a texel.
TEST_F(Replaced, ShowAllDetailOnModels)
{
    const auto pack = paint("pack", "a.png");
    load({pack});
    draw(surface(-0.375f, 4));
    // The surface begins at ((320 - 160) / 2, (240 - 120) / 2) and is 120 pixels high, so the last
    // 8 rows of the picture aren't seen.
    expectPicture(pack.path / "a.png", 80, 60, 120, 2);
}

// Only the shader that is made for a state reads mipmaps, and it takes a while to come.
TEST_F(Replaced, HaveTheirMipmapsInTheDistance)
{
    constexpr u32 levels = 8;
    constexpr Color red{255, 0, 0, 255}, green{0, 255, 0, 255};
    std::string colors;
    // Level 0 has 128 * 128 pixels and each further one a quarter of that, down to a single pixel
    // at level 7. Just the first is red, so the colour tells whether a smaller level was read.
    for (u32 level = 0; level < levels; ++level)
        for (u32 i = 0; i < fine * fine >> 2 * level; ++i) colors += little_endian(std::bit_cast<u32>(level ? green : red), 4);
    load({folder.make("pack", {manifest({entry(hash, "a", stalls)}), {"a.dds", dds(fine, colors, levels)}})});
    // Draws again until the shader has come, for at least 20 seconds before giving up.
    for (int tries = 0; tries < 1000; ++tries, std::this_thread::sleep_for(std::chrono::milliseconds(20))) {
        draw(surface(0, 0.5f));
        if (show().at(84, 64) == green) break;
    }
    EXPECT_EQ(show().at(84, 64), green);
    // At 8 pixels per texel each pixel of the pack's picture covers two on the screen, so the
    // largest level is the right one.
    draw(surface(0, 8));
    EXPECT_EQ(show().at(84, 64), red);
}

}
