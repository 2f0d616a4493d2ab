#include "diagnostics/list_text.h"

#include "game/core/graphics_commands.h"
#include "guest/display_list_command.h"

namespace dravik {

using enum game::gfx::Opcode;
using guest::Ptr;
using Vantor::DisplayListCommand;

namespace {

constexpr u8 PopMatrix = 0xD8;  // which no routine of ours writes

class ListWriter {
    static constexpr s32 deepest = 12, most_of_a_list = 20'000, most_of_all = 200'000;

    std::FILE* const file;
    u32 segments[16] = {};

    template <class... Values> void print(const char* format, Values... values) { std::fprintf(file, format, values...); }

    // The port keeps the lists above the game's own 8 MiB, so all 24 bits count.
    u32 resolve(u32 address) const
    {
        const u32 top = address >> 24;
        return top >= 0x80 && top < 0xA0 ? address : guest::memory_start | ((segments[top & 0xF] + address) & 0xFFFFFF);
    }

    // A list may name the very end of the memory.
    static s16 halfword(u32 address, u32 number)
    {
        return *Ptr<s16>(guest::memory_start | ((address + 2 * number) % guest::memory_size & ~1u));
    }

    void write_vertices(const DisplayListCommand& command)
    {
        const u32 count = command.p0(12, 8), address = resolve(command.w1);
        print("  VTX n=%u at %u ->", count, command.p0(1, 7) - count);
        for (u32 at = 0; at < 8 * count; at += 8)
            print(" (%d,%d,%d)", halfword(address, at), halfword(address, at + 1), halfword(address, at + 2));
    }

    void write_matrix(const DisplayListCommand& command, s32 indentation)
    {
        const u32 address = resolve(command.w1);
        print("  MTX %s %s %s", command.p0(2, 1) ? "PROJ" : "MODELVIEW", command.p0(1, 1) ? "LOAD" : "MUL",
              command.p0(0, 1) ? "NOPUSH" : "PUSH");
        for (u32 row = 0; row < 16; row += 4) {
            print("\n%*s    [", indentation, "");
            for (u32 at = row; at < row + 4; ++at)
                print(" %10.4f", halfword(address, at) + u16(halfword(address, 16 + at)) / 65536.0);
            print("%s", " ]");
        }
    }

    void write_word(const DisplayListCommand& command)
    {
        constexpr u32 segment = 6;
        if (command.p0(16, 8) != segment) return print("%s", "  MOVEWORD");
        segments[command.p0(2, 4)] = command.p1(0, 24);
        print("  SEGMENT %u = %08X", command.p0(2, 14), command.w1);
    }

    void write_memory(const DisplayListCommand& command)
    {
        constexpr u32 viewport = 8;
        if (command.p0(0, 8) != viewport) return print("  MOVEMEM idx %u", command.p0(0, 8));
        const auto pixels = [address = resolve(command.w1)](u32 number) { return halfword(address, number) / 4; };
        print("  VIEWPORT scale (%d,%d) trans (%d,%d)", pixels(0), pixels(1), pixels(4), pixels(5));
    }

    void write_meaning(const DisplayListCommand& c, s32 indentation)
    {
        switch (c.opcode()) {
        case LoadVertices: return write_vertices(c);
        case Triangle: return print("  TRI1 %u %u %u", c.p0(17, 7), c.p0(9, 7), c.p0(1, 7));
        case TwoTriangles:
            return print("  TRI2 %u %u %u, %u %u %u", c.p0(17, 7), c.p0(9, 7), c.p0(1, 7), c.p1(17, 7), c.p1(9, 7), c.p1(1, 7));
        case Quad: return print("%s", "  QUAD");
        case PopMatrix: return print("%s", "  POPMTX");
        case LoadMatrix: return write_matrix(c, indentation);
        case MoveWord: return write_word(c);
        case MoveMemory: return write_memory(c);
        case CallList: return print("  DL %s", c.p0(16, 1) ? "BRANCH" : "CALL");
        case EndList: return print("%s", "  ENDDL");
        case TexturedRectangle:
            return print("  TEXRECT (%.2f,%.2f)-(%.2f,%.2f) tile %u", c.p1(12, 12) / 4.0, c.p1(0, 12) / 4.0, c.p0(12, 12) / 4.0,
                         c.p0(0, 12) / 4.0, c.p1(24, 3));
        case SetScissor: return print("  SCISSOR (%u,%u)-(%u,%u)", c.p0(14, 10), c.p0(2, 10), c.p1(14, 10), c.p1(2, 10));
        case Fill: return print("  FILLRECT (%u,%u)-(%u,%u)", c.p1(14, 10), c.p1(2, 10), c.p0(14, 10), c.p0(2, 10));
        case SetImage: return print("  SETTIMG %08X", c.w1);
        }
    }

public:
    s32 commands = 0;

    explicit ListWriter(std::FILE* file) : file(file) {}

    void write_list(u32 list, s32 depth)
    {
        constexpr u32 last_command = guest::memory_start + guest::memory_size - sizeof(DisplayListCommand);
        if (depth > deepest) return;
        u32 address = resolve(list);
        for (s32 i = 0; i < most_of_a_list && commands < most_of_all && address <= last_command; ++i) {
            const DisplayListCommand command = *Ptr<DisplayListCommand>(address & ~3u);
            print("%*s%08X: %08X %08X", 2 * depth, "", address, command.w0, command.w1);
            write_meaning(command, 2 * depth);
            std::fputc('\n', file);
            if (command.opcode() == EndList) return;

            ++commands;
            address += sizeof command;
            if (command.opcode() != CallList) continue;
            if (command.p0(16, 1)) address = resolve(command.w1);
            else write_list(command.w1, depth + 1);
        }
    }
};

}

s32 dump_display_list(std::FILE* file, u32 address)
{
    ListWriter writer(file);
    writer.write_list(address, 0);
    return writer.commands;
}

}
