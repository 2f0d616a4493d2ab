// Display lists written word by word, and the workloads that come of them.
#pragma once

#include "guest/extended_commands.h"
#include "renderer/record/hash.h"
#include "renderer/record/lists/opcodes.h"
#include "renderer/record/state.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <bit>
#include <string_view>

namespace Vantor {

using List = std::vector<DisplayListCommand>;

// The game's own microcode, by the names of its commands.
namespace list {

using namespace opcodes;
constexpr u32 word(u32 opcode) { return opcode << 24; }

constexpr DisplayListCommand end{word(f3dex2::EndList), 0}, full_sync{word(rdp::FullSync), 0},
    fill_cycle{word(f3dex2::SetOtherModeH) | 0xA01, 0x00300000};
constexpr DisplayListCommand call(u32 address) { return {word(f3dex2::CallList), address}; }
constexpr DisplayListCommand jump(u32 address) { return {word(f3dex2::CallList) | 0x10000, address}; }
constexpr DisplayListCommand matrix(u32 address, u32 parameters)
{
    // The console's push bit is inverted, so push = 1 clears it here: projection | load is 6 and
    // becomes 7.
    return {word(f3dex2::Matrix) | 0x380000 | (parameters ^ 1), address};
}
constexpr DisplayListCommand vertices(u32 address, u32 count, u32 first = 0)
{
    // The command holds the slot behind the last one, not the first: four vertices from slot 0
    // give 4 << 12 and 4 << 1.
    return {word(f3dex2::Vertices) | count << 12 | (first + count) << 1, address};
}
constexpr DisplayListCommand triangle(u32 a, u32 b, u32 c) { return {word(f3dex2::Triangle) | a << 17 | b << 9 | c << 1, 0}; }
constexpr DisplayListCommand viewport(u32 address) { return {word(f3dex2::MoveMemory) | 0x80008, address}; }
// The low 24 bits are a mask of what to keep. They are 0 here, so the mode replaces the old one as
// a whole.
constexpr DisplayListCommand geometryMode(u32 mode) { return {word(f3dex2::GeometryMode), mode}; }
constexpr DisplayListCommand texture(u32 tile, u16 scale)
{
    return {word(f3dex2::Texture) | 0x2 | tile << 8, u32(scale) << 16 | scale};
}
constexpr DisplayListCommand otherMode(u32 high, u32 low) { return {word(rdp::SetOtherMode) | high, low}; }
constexpr DisplayListCommand combine(u32 w0, u32 w1) { return {word(rdp::SetCombine) | w0, w1}; }
constexpr DisplayListCommand colorImage(u32 address, u32 siz = Bits16, u32 width = 320)
{
    return {word(rdp::SetColorImage) | siz << 19 | (width - 1), address};
}
constexpr DisplayListCommand depthImage(u32 address) { return {word(rdp::SetDepthImage), address}; }
constexpr DisplayListCommand textureImage(u32 address, u32 fmt, u32 siz, u32 width)
{
    return {word(rdp::SetTextureImage) | fmt << 21 | siz << 19 | (width - 1), address};
}
constexpr DisplayListCommand tile(u32 number, u32 fmt, u32 siz, u32 line, u32 tmem = 0, u32 palette = 0)
{
    return {word(rdp::SetTile) | fmt << 21 | siz << 19 | line << 9 | tmem, number << 24 | palette << 20};
}
// Of tile size and load commands; in quarter texels.
constexpr DisplayListCommand area(u32 opcode, u32 tile, u32 uls, u32 ult, u32 lrs, u32 lrt)
{
    return {word(opcode) | uls << 12 | ult, tile << 24 | lrs << 12 | lrt};
}
constexpr u32 tile_size = rdp::SetTileSize, load_block = rdp::LoadBlock, load_tile = rdp::LoadTile,
              load_palette = rdp::LoadPalette;
constexpr DisplayListCommand fillRect(u32 left, u32 top, u32 right, u32 bottom)
{
    // Takes whole pixels, while the command wants quarters, hence shifts by 14 and 2 instead of 12
    // and 0.
    return {word(rdp::FillRect) | right << 14 | bottom << 2, left << 14 | top << 2};
}

constexpr u32 projection = 4, load = 2, push = 1;
constexpr u32 cull_front = 0x200, cull_back = 0x400;
// Shows the first texture, or only the vertices' colours.
constexpr DisplayListCommand one_texture = combine(0xFFFFFF, 0xFFFCF279), no_texture = combine(0xFFFFFF, 0xFFFE793C);

// In quarter pixels, with one texel for each pixel.
inline List texRect(u32 left, u32 top, u32 right, u32 bottom, u32 tile = 0, s16 step = 1024)
{
    return {{word(rdp::TexRect) | right << 12 | bottom, tile << 24 | left << 12 | top},
            {word(f3dex2::Half1), 0},
            {word(f3dex2::Half2), u32(step) << 16 | 1024}};
}

// The upper left part of a picture of 16 bits becomes the texture.
inline List usePicture(u32 address, u32 width, u32 columns, u32 rows)
{
    // A line counts words of 64 bits with four of these texels each, so columns must be a multiple
    // of 4. For 32 columns the line is 8 and the right edge 31 * 4 = 124 quarter texels.
    const u32 line = columns / 4, right = (columns - 1) * 4, bottom = (rows - 1) * 4;
    return {one_texture,
            textureImage(address, RGBA, Bits16, width),
            tile(7, RGBA, Bits16, line),
            area(load_tile, 7, 0, 0, right, bottom),
            tile(0, RGBA, Bits16, line),
            area(tile_size, 0, 0, 0, right, bottom)};
}

}

// Holds a console's memory and a State that reads it, and collects the workloads that the State
// hands over. A test may first change the microcode, then fills memory with write() and scene(),
// and ends with record() or run(). Memory is declared before the State, which gets a pointer to it
// while being made, so it must not be resized.
class Recorder : public testing::Test, public WorkloadSink {
protected:
    static constexpr u32 memory_size = 4 << 20;
    // The regions must not overlap: scene() takes 0x8000 to 0x823F, between data and the lists,
    // and 320 * 240 pixels of 16 bits need 0x25800 bytes each for picture and depth.
    static constexpr u32 text = 0x1000, data = 0x2000, list_start = 0x10000, picture = 0x100000, depth = 0x180000;
    static constexpr u32 free = 0x200000;

    // Words in the host's order. On a little endian host the console's byte n is therefore at n ^
    // 3, while whole words and commands can be copied as they are.
    std::vector<u32> memory = std::vector<u32>(memory_size / 4);
    std::vector<Workload> workloads;
    SyncInfo info;
    State state{{reinterpret_cast<u8*>(memory.data()), memory_size}, *this};

    void finish(Workload& workload, const SyncInfo& sync) override
    {
        workloads.push_back(std::move(workload));
        info = sync;
    }

    // Bytes as the console has them.
    void writeByte(u32 address, u8 value) { reinterpret_cast<u8*>(memory.data())[address ^ 3] = value; }
    void writeBytes(u32 address, std::string_view bytes)
    {
        for (const char byte : bytes) writeByte(address++, u8(byte));
    }
    void write(u32 address, std::initializer_list<s32> halves)
    {
        // Only the low 16 bits count, high byte first, so 0xFFFF and -1 write the same.
        for (const s32 half : halves) {
            writeByte(address++, u8(half >> 8));
            writeByte(address++, u8(half));
        }
    }
    void write(u32 address, const Matrix& matrix)
    {
        // The 16 integer halves come first and the 16 fractions 32 bytes later. The shift rounds
        // down, so -0.5 is stored as -1 and 0x8000, which add up again.
        for (u32 i = 0; i < 16; ++i) {
            const s32 value = s32(std::lround(f64(matrix[i / 4][i % 4]) * 0x10000));
            write(address + 2 * i, {value >> 16});
            write(address + 32 + 2 * i, {value});
        }
    }
    void write(u32 address, const List& commands) { std::copy(commands.begin(), commands.end(), at(address)); }
    DisplayListCommand* at(u32 address) { return reinterpret_cast<DisplayListCommand*>(&memory[address / 4]); }

    void SetUp() override { useMicrocode("RSP Gfx ucode F3DEX       fifo 2.08\n"); }
    void useMicrocode(std::string_view name)
    {
        // Being static, the place carries on from test to test, so ucode and not data tells where
        // the current name lies.
        static u32 place = data;  // a new one for each, since it is only looked at when it moves
        place = place == data ? data + 0x100 : data;
        writeBytes(place, name);
        ucode = place;
    }

    // One graphics task.
    void run(const List& commands)
    {
        // The commands must bring their own end, as none is added here. State has to be reset and
        // told its microcode before the list is run.
        write(list_start, commands);
        state.resetTask();
        state.setupUcode(text, ucode);
        state.runDisplayListHLE(list_start);
    }

    // Draws with a full sync, and gives what came of it.
    Workload& record(List commands)
    {
        // The sync passes the workload to finish() before run() returns. The reference given back
        // holds until the next sync, when the vector may move its elements.
        commands.push_back(list::full_sync);
        commands.push_back(list::end);
        run(commands);
        return workloads.back();
    }

    // A picture to draw on, and a camera that sees x and y from -128 to 128, with four vertices halfway.
    List scene()
    {
        constexpr u32 matrices = 0x8000, viewports = 0x8100, corners = 0x8200;
        // x and y shrink by 128, so a corner at 64 lands at 0.5, and the viewport's 640 quarters
        // make that 160 + 80 = 240 pixels.
        Matrix lens = identity;
        lens[0][0] = lens[1][1] = 1 / 128.0f;
        lens[2][2] = -1 / 1024.0f;
        write(matrices, lens);
        write(matrices + 64, identity);
        write(viewports, {640, 480, 511, 0, 640, 480, 511, 0});
        for (u32 i = 0; i < 4; ++i) write(corners + 16 * i, {i % 2 ? 64 : -64, i / 2 ? 64 : -64, 0, 0, 0, 0, -1, -1});
        return {list::colorImage(picture),
                list::depthImage(depth),
                list::viewport(viewports),
                list::matrix(matrices, list::projection | list::load),
                list::matrix(matrices + 64, list::load),
                list::vertices(corners, 4)};
    }

    u32 ucode = data;
};

inline List operator+(List a, const List& b)
{
    a.insert(a.end(), b.begin(), b.end());
    return a;
}

inline const DrawCall& onlyCall(const Workload& workload)
{
    // EXPECT rather than ASSERT, as the latter cannot stand in a function that returns a value. If
    // the projection has no call at all, at(0) throws.
    EXPECT_EQ(workload.drawCallCount, 1);
    return workload.framebufferPairs[0].projections[0].drawCalls.at(0);
}

}
