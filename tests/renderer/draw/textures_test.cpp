#include "tests/renderer/draw/stage.h"

#include <random>
#include <semaphore>
#include <thread>

namespace Vantor {

class Textures : public Stage {
protected:
    static constexpr u32 size = 32, texels = free, palette = free + 0x4000;

    // Draws a texture as large as it is.
    List show32(u32 fmt, u32 siz, u32 line, u32 otherMode = 0)
    {
        List commands = list::fill(picture, Bits16, 320, 240, 0x00010001) + List{list::plain_cycle, list::one_texture};
        commands[commands.size() - 2].w0 |= otherMode;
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
    std::mt19937 random(3);
    for (u32 i = 0; i < size * size * 4; ++i) writeByte(texels + i, u8(random()));
    for (u32 i = 0; i < 512; ++i) writeByte(palette + i, u8(random()));
    const auto byte = [&](u32 address) { return u32(state.rdram.byte(address)); };
    const auto half = [&](u32 address) { return byte(address) << 8 | byte(address + 1); };

    constexpr u32 palette_mode = 0x8000;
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
        EXPECT_EQ(pixels.at(size, 0), (Color{0, 0, 0, 255})) << name;
    }
}

// As letters are drawn, which must stay readable.
TEST_F(Textures, KeepTheirShapeInAWiderPicture)
{
    std::mt19937 random(4);
    for (u32 i = 0; i < size * size * 2; ++i) writeByte(texels + i, u8(random()));
    drawing.resolutionScale = {4.5f, 3};
    drawing.targetAspect = 2;
    draw(show32(RGBA, Bits16, 8));
    const Pixels pixels = show();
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
    const u64 hash = workloads.back().drawCallTiles[0].hash;
    const std::shared_ptr<const Texture> texture = resources->textures.find(hash);
    ASSERT_TRUE(texture);
    draw(commands);
    EXPECT_EQ(resources->textures.find(hash), texture) << "it was made twice";
    for (int i = 0; i < 7; ++i) record({});
    EXPECT_TRUE(resources->textures.find(hash));
    record({});
    EXPECT_FALSE(resources->textures.find(hash));
    draw(commands);
    EXPECT_EQ(show().at(5, 5), (Color{255, 0, 0, 255}));
}

// One thread records up to four workloads ahead of the one that draws. Each shows a texture of its own, and some come back when
// they were long forgotten.
TEST_F(Textures, CrossFromThreadToThread)
{
    constexpr u32 count = 200, colors = 31;
    const auto textureOf = [](u32 workload) { return workload % 40 == 0 ? 0 : 1 + workload % (colors - 1); };
    std::counting_semaphore<4> room(4), ready(0);
    std::array<Workload, 4> queue;
    std::thread drawer([&] {
        for (u32 i = 0; i < count; ++i) {
            ready.acquire();
            EXPECT_TRUE(renderer->draw(queue[i % 4], drawing));
            EXPECT_EQ(show().at(9, 9), fromRGBA16(textureOf(i) << 11 | 1)) << i;
            room.release();
        }
    });
    for (u32 i = 0; i < count; ++i) {
        for (u32 texel = 0; texel < size * size; ++texel) write(texels + 2 * texel, {s32(textureOf(i) << 11 | 1)});
        record(show32(RGBA, Bits16, 8));
        room.acquire();
        queue[i % 4] = std::move(workloads.back());
        workloads.clear();
        ready.release();
    }
    drawer.join();
}

}
