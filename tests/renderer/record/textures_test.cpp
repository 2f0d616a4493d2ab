#include "tests/folder.h"
#include "tests/output_of.h"
#include "tests/renderer/record/recorder.h"

#include <filesystem>
#include <fstream>
#include <set>

namespace Vantor {

namespace {

struct Kind {
    std::string name;
    u8 fmt, siz;
    u32 rowWords;
};

class Textures : public Recorder {
protected:
    static constexpr u32 palette = free, texels = free + 0x1000;

    bool wantsTexture(u64, u32) override { return true; }

    // Draws a texture of 32 x 32 texels, whatever way it was loaded.
    List draw(const Kind& kind, const List& load)
    {
        const u32 tlut = kind.fmt == ColorIndex ? PaletteRGBA16 : NoPalette;
        const u32 line = kind.siz == Bits32 ? kind.rowWords / 2 : kind.rowWords;
        return List{list::colorImage(picture), list::one_texture, list::otherMode(tlut, 0)} + load +
               List{list::tile(0, kind.fmt, kind.siz, line), list::area(list::tile_size, 0, 0, 0, 31 * 4, 31 * 4)} +
               list::texRect(0, 0, 32 * 4, 32 * 4);
    }
};

}

// A picture loaded row by row and one loaded as a whole are the same, and still what they were.
TEST_F(Textures, ComeBackFromTextureMemory)
{
    const std::string command = "/usr/bin/python3 tests/renderer/record/textures.py ";
    const auto file = std::filesystem::temp_directory_path() / ("tmem" + std::to_string(getpid()));
    for (const Kind& kind : {Kind{"rgba16", RGBA, Bits16, 8},
                             {"ci4", ColorIndex, Bits4, 2},
                             {"ia8", IntensityAlpha, Bits8, 4},
                             {"rgba32", RGBA, Bits32, 16}}) {
        SCOPED_TRACE(kind.name);
        std::istringstream packed = output_of(command + "pack " + kind.name);
        for (const u32 place : {palette, texels}) {
            u32 count = 0, byte;
            packed >> count;
            for (u32 i = 0; i < count && packed >> byte; ++i) writeByte(place + i, u8(byte));
        }

        const u32 line = kind.siz == Bits32 ? kind.rowWords / 2 : kind.rowWords;
        const List loadPalette{list::textureImage(palette, RGBA, Bits16, 1), list::tile(7, RGBA, Bits4, 0, 256),
                               list::area(list::load_palette, 7, 0, 0, 15 * 4, 0)};
        // Texels of 4 bits are loaded as if they had 8.
        const u8 siz = std::max<u8>(kind.siz, Bits8);
        const u32 width = kind.siz == Bits4 ? 16 : 32;
        const List byTile{list::textureImage(texels, kind.fmt, siz, width), list::tile(6, kind.fmt, siz, line),
                          list::area(list::load_tile, 6, 0, 0, (width - 1) * 4, 31 * 4)};
        const u8 blockSize = kind.siz == Bits32 ? Bits32 : Bits16;
        const u32 blockTexels = kind.rowWords * 32 * 8 / (blockSize == Bits32 ? 4 : 2);
        const List asBlock{list::textureImage(texels, kind.fmt, blockSize, 1), list::tile(6, kind.fmt, blockSize, 0),
                           list::area(list::load_block, 6, 0, 0, blockTexels - 1, 2048 / kind.rowWords)};

        std::vector<TextureUpload> uploads;
        for (const List& load : {byTile, asBlock}) {
            const Workload& workload = record(draw(kind, loadPalette + load));
            ASSERT_EQ(workload.textureUploads.size(), 1);
            uploads.push_back(workload.textureUploads[0]);
            EXPECT_EQ(workload.drawCallTiles.at(0).hash, uploads[0].hash);
            state.forgetTextures(std::array{uploads[0].hash});
        }
        EXPECT_EQ(uploads[0].tmem, uploads[1].tmem);
        std::ofstream(file, std::ios::binary).write(reinterpret_cast<const char*>(uploads[0].tmem.data()), 4096);
        EXPECT_EQ(output_of(command + "find " + kind.name + " " + file.string()).str(), "0\n");
    }
    std::filesystem::remove(file);
}

TEST_F(Textures, StayInTextureMemoryBehindTheLastDrawCall)
{
    std::fill_n(&memory[texels / 4], 32 * 32 / 2, 0x07C107C1);
    const List load{list::textureImage(texels, RGBA, Bits16, 32), list::tile(7, RGBA, Bits16, 8),
                    list::area(list::load_tile, 7, 0, 0, 31 * 4, 31 * 4)};
    record(List{list::fill_cycle, list::colorImage(picture), list::fillRect(0, 0, 9, 9)} + load);
    const Workload& next = record(draw({"of the frame before", RGBA, Bits16, 8}, {}));
    EXPECT_EQ(next.textureUploads.at(0).tmem.at(0), 0x07);
}

TEST_F(Textures, AreNewWhenTheirTexelsOrColorsAre)
{
    const Kind kind{"", ColorIndex, Bits8, 4};
    const auto drawWith = [&](u32 colors) {
        return draw(kind,
                    {list::textureImage(colors, RGBA, Bits16, 1), list::tile(7, RGBA, Bits4, 0, 256),
                     list::area(list::load_palette, 7, 0, 0, 255 * 4, 0), list::textureImage(texels, kind.fmt, kind.siz, 32),
                     list::tile(6, kind.fmt, kind.siz, 4), list::area(list::load_tile, 6, 0, 0, 31 * 4, 31 * 4)});
    };
    const auto names = [&] {
        std::vector<u64> hashes;
        for (const DrawCallTile& tile : record(drawWith(palette) + drawWith(palette + 2)).drawCallTiles)
            hashes.push_back(tile.hash);
        return hashes;
    };
    for (u32 i = 0; i < 1024; ++i) {
        writeByte(texels + i, u8(i));
        writeByte(palette + i, u8(i * i / 7));
    }
    const std::vector<u64> before = names();
    EXPECT_NE(before.at(0), before.at(1));
    EXPECT_EQ(names(), before);
    writeByte(texels, 1);
    EXPECT_NE(names().at(0), before[0]);

    // Texels of 32 bits lie in both halves of texture memory.
    using namespace list;
    const Kind deep{"", RGBA, Bits32, 16};
    const List whole{textureImage(texels, RGBA, Bits32, 32), tile(6, RGBA, Bits32, 8),
                     area(load_tile, 6, 0, 0, 31 * 4, 31 * 4)};
    const List upper{textureImage(palette, RGBA, Bits16, 4), tile(6, RGBA, Bits16, 1, 256), area(load_tile, 6, 0, 0, 3 * 4, 0)};
    const auto tiles = record(draw(deep, whole) + draw(deep, upper)).drawCallTiles;
    EXPECT_NE(tiles.at(0).hash, tiles.at(1).hash);
}

// Texture packs name their pictures by these.
TEST_F(Textures, KeepTheirNames)
{
    for (u32 i = 0; i < 4096; ++i) writeByte(texels + i, u8(i * i));
    const auto name = [&](u8 fmt, u8 siz, u32 tlut) {
        TileDescriptor tile{fmt, siz, 8};
        LoadOperation load{LoadOperation::Tile, tile, {texels, fmt, siz, u16(64 << 1 >> siz)}};
        load.tile.lrs = u16((load.image.width - 1) * 4);
        load.tile.lrt = 15 * 4;
        Tmem tmem;
        tmem.load(state.rdram, load, 1);
        return hashTmemTexture(tmem, tile, load.image.width, 16, tlut);
    };
    EXPECT_EQ(name(RGBA, Bits16, NoPalette), 0xBB142BA515AF0668);
    EXPECT_EQ(name(RGBA, Bits32, NoPalette), 0xFB768D1BAB63114A);
    EXPECT_EQ(name(ColorIndex, Bits8, PaletteRGBA16), 0x1E3C1325518D0569);
    std::vector<TextureUpload> uploads;
    EXPECT_EQ(TextureManager(uploads).useTMEMRange(Tmem(), 0, Tmem::size, 64, 64), 0xF5D9BEF96A25260B);
}

// Its rows overlap, so it has more texels than texture memory has room for.
TEST_F(Textures, HaveTheirOwnNamesWhenWiderThanTheirRows)
{
    const auto name = [&](TileDescriptor tile, u32 changedByte) {
        for (u32 i = 0; i < Tmem::size; ++i) writeByte(texels + i, u8(i * i / 7 + (i == changedByte)));
        Tmem tmem;
        tmem.load(state.rdram, {LoadOperation::Block, {.siz = Bits16, .lrs = 2047}, {texels, RGBA, Bits16, 1}}, 1);
        return hashTmemTexture(tmem, tile, 256, 64, tile.fmt == ColorIndex ? PaletteRGBA16 : NoPalette);
    };
    constexpr u32 read = 1000, unread = 1200;
    const TileDescriptor plain{Intensity, Bits4, 2};
    const std::set names{name(plain, unread),
                         name(plain, read),
                         name({Intensity, Bits4, 2, 256}, unread),
                         name({Intensity, Bits4, 3}, unread),
                         name({IntensityAlpha, Bits4, 2}, unread),
                         name({ColorIndex, Bits4, 2, 0, 0}, unread),
                         name({ColorIndex, Bits4, 2, 0, 1}, unread)};
    EXPECT_EQ(names.size(), 7);
    EXPECT_EQ(name(plain, unread), name(plain, unread + 1));
}

TEST_F(Textures, MayBeginWithinAWord)
{
    for (u32 i = 0; i < 256; ++i) writeByte(texels + i, u8(i));
    for (const auto& [start, width] : {std::pair{3u, 16u}, {0u, 17u}}) {
        Tmem tmem;
        const Image image{texels + start, Intensity, Bits8, u16(width)};
        tmem.load(state.rdram, {LoadOperation::Tile, {.siz = Bits8, .line = 1, .lrs = 7 * 4, .lrt = 2 * 4}, image}, 1);
        for (u32 i = 0; i < 8; ++i) EXPECT_EQ(tmem.bytes()[2 * 8 + i], start + 2 * width + i);
    }
}

TEST_F(Textures, AreWhatMemoryHeldAtTheSyncAlsoWhenLoadedLater)
{
    using namespace list;
    const Kind kind{"", Intensity, Bits8, 4};
    const auto drawFrom = [&](u32 address) {
        return draw(kind, {textureImage(address, Intensity, Bits8, 35), tile(6, Intensity, Bits8, 4),
                           area(load_tile, 6, 0, 0, 31 * 4, 31 * 4)});
    };
    const List commands = drawFrom(texels + 601) + drawFrom(texels + 3) + drawFrom(texels + 2002) + List{full_sync, end};
    for (u32 i = 0; i < 4096; ++i) writeByte(texels + i, u8(i * i / 7));
    run(commands);

    state.settings.pipelinedSync = true;
    run(commands);
    ASSERT_TRUE(state.isSyncPending());
    EXPECT_EQ(workloads.size(), 1);
    std::fill_n(&memory[texels / 4], 1024, 0);
    state.completeSync();
    for (u32 i = 0; i < 3; ++i) EXPECT_EQ(workloads.at(1).drawCallTiles.at(i).hash, workloads[0].drawCallTiles.at(i).hash);

    const std::pair<const char*, List> finishedAtOnce[] = {
        {"the list goes on", {full_sync, no_texture, end}},
        {"it reads what it drew", drawFrom(texels) + drawFrom(picture) + List{full_sync, end}},
    };
    for (const auto& [why, other] : finishedAtOnce) {
        run(other);
        EXPECT_FALSE(state.isSyncPending()) << why;
    }
    state.settings.emulator.renderToRam = true;
    run(commands);
    EXPECT_EQ(workloads.size(), 5) << "the game may read the picture at once";
}

// Once, with everything that it was made of.
// A page of a font has four bits for each texel, and what lies behind it sixteen.
TEST_F(Textures, AreSeenAsPartsOfTheirOwnImage)
{
    constexpr u32 page = free, next = page + 32 * 32 / 2;
    state.notes.wantedImages = std::make_shared<WantedImages>(
        WantedImages{{.address = page, .width = 32, .height = 32}, {.address = next, .width = 32, .height = 32}});
    const Workload& workload =
        record(List{list::colorImage(picture), list::one_texture, list::textureImage(next, RGBA, Bits16, 32),
                    list::tile(7, RGBA, Bits16, 8), list::area(list::load_tile, 7, 0, 8 * 4, 31 * 4, 15 * 4),
                    list::tile(0, RGBA, Bits16, 8), list::area(list::tile_size, 0, 0, 8 * 4, 31 * 4, 15 * 4)} +
               list::texRect(0, 0, 32, 32));
    ASSERT_EQ(workload.seenTextures.size(), 1);
    EXPECT_EQ(workload.seenTextures[0].image, 1);
    EXPECT_EQ(workload.seenTextures[0].top, 8);
}

TEST_F(Textures, CanBeDumped)
{
    const TestFolder folder;
    constexpr u32 paletteNumber = 3, colors = 16;
    for (u32 i = 0; i < 512; i += 2) write(texels + i, {s32(i * 12345)});
    const List commands = List{list::colorImage(picture),
                               list::one_texture,
                               list::otherMode(PaletteRGBA16, 0),
                               list::textureImage(palette, RGBA, Bits16, 1),
                               list::tile(7, RGBA, Bits4, 0, 256 + colors * paletteNumber),
                               list::area(list::load_palette, 7, 0, 0, (colors - 1) * 4, 0),
                               list::textureImage(texels, ColorIndex, Bits8, 16),
                               list::tile(6, ColorIndex, Bits8, 2),
                               list::area(list::load_tile, 6, 0, 0, 15 * 4, 31 * 4),
                               list::tile(0, ColorIndex, Bits4, 2, 0, paletteNumber),
                               list::area(list::tile_size, 0, 0, 0, 31 * 4, 31 * 4)} +
                          list::texRect(0, 0, 32 * 4, 32 * 4);
    state.textureDump.start(folder.path);
    const u64 hash = record(commands).drawCallTiles.at(0).hash;
    char name[32];
    std::snprintf(name, sizeof(name), "%016llx.v5", static_cast<unsigned long long>(hash));
    const auto read = [&](const char* end) {
        return base::read_file(folder.path / (name + std::string(end))).value_or("missing");
    };

    const auto inMemory = [&](u32 address, u32 size) {
        const auto bytes = state.rdram.bytes(address, size);
        return std::string(bytes.begin(), bytes.end());
    };
    EXPECT_EQ(read(".tmem").size(), Tmem::size);
    EXPECT_EQ(read(".rice.rdram"), inMemory(texels, 512));
    EXPECT_EQ(read(".rice.palette.rdram"), inMemory(palette, colors * 8)) << "as the console counts a palette";
    EXPECT_NE(read(".rice.json").find("\"type\": \"Tile\""), std::string::npos);
    EXPECT_NE(read(".rice.palette.json").find("\"type\": \"TLUT\""), std::string::npos);
    const std::string tile = read(".tile.json");
    EXPECT_TRUE(tile.starts_with("{\n    \"height\": 32,\n    \"tile\": {\n        \"cms\": 0,")) << tile;
    EXPECT_TRUE(tile.ends_with("    },\n    \"tlut\": \"RGBA16\",\n    \"width\": 32\n}\n")) << tile;

    std::filesystem::remove(folder.path / (name + std::string(".tmem")));
    record(commands);
    EXPECT_EQ(read(".tmem"), "missing") << "it was written twice";

    testing::internal::CaptureStderr();
    state.textureDump.start(folder.path / "missing");
    record(commands);
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "Textures can't be dumped to " + (folder.path / "missing").string() + "\n");
    state.textureDump.stop();
}

}
