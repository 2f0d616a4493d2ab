#include "tests/renderer/record/recorder.h"

#include <ctime>
#include <random>

namespace Vantor {

namespace {

#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
constexpr f64 most_seconds = 60;  // what looks for races and bad memory takes its time
#else
constexpr f64 most_seconds = 1;
#endif

class WrongLists : public Recorder {
protected:
    // Whatever a list did, the next one draws, and nothing took long.
    void expectGoodListDraws(const std::string& name)
    {
        SCOPED_TRACE(name);
        const Workload& workload = record(scene() + List{list::no_texture, list::triangle(0, 1, 2)});
        EXPECT_EQ(workload.faceIndices.size(), 3);
        EXPECT_EQ(workload.framebufferPairs[0].colorImage.address, picture);
        workloads.clear();
    }
};

}

TEST_F(WrongLists, EndOrSkip)
{
    using namespace list;
    constexpr u32 outside = 0xFFFF00;  // where the console's addresses end, beyond this memory
    const List fill = List{fill_cycle, colorImage(picture)};
    const std::pair<const char*, List> lists[] = {
        {"calls itself", {call(list_start)}},
        {"jumps to itself", {jump(list_start)}},
        {"draws for ever", scene() + List{triangle(0, 1, 2), colorImage(picture + 64), fillRect(0, 0, 9, 9), jump(list_start)}},
        {"loads vertices for ever", {vertices(free, 64), jump(list_start)}},
        {"loads textures for ever",
         List{colorImage(picture), one_texture, textureImage(free, RGBA, Bits16, 512), tile(7, RGBA, Bits16, 0),
              tile(0, RGBA, Bits16, 128), area(load_tile, 7, 0, 0, 2044, 4092)} +
             texRect(0, 0, 99, 99) + List{jump(list_start)}},
        {"syncs for ever", fill + List{fillRect(0, 0, 9, 9), full_sync, jump(list_start)}},
        {"makes framebuffers for ever",
         {fill_cycle, colorImage(picture), fillRect(0, 0, 9, 9), colorImage(free), fillRect(0, 0, 9, 9), jump(list_start)}},
        {"has no end", {call(memory_size - 8)}},
        {"calls a list outside memory", {call(outside), end}},
        {"loads from outside memory",
         {matrix(outside, load),
          viewport(outside),
          vertices(outside, 32),
          vertices(memory_size - 16, 2),
          {0xDC08000A, outside},
          textureImage(memory_size - 64, RGBA, Bits16, 32),
          tile(7, RGBA, Bits16, 8),
          area(load_tile, 7, 0, 0, 124, 124),
          area(load_palette, 7, 0, 0, 4092, 0),
          end}},
        {"draws vertices that it never loaded", {triangle(0, 1, 2), triangle(70, 127, 127), end}},
        {"indexes beyond tables",
         {vertices(free, 255, 100),
          {0xDB0AFFFF, 1},
          {0xDB02FFFF, 0xFFFFFFFF},
          {0xDB04FFFF, 1},
          {0xDC08FF0A, free},
          {0x0210FFFF, 1},
          {0x0400FFFF, 0},
          {0x03000000, 0x3FF},
          {0x0300FFFF, 0xFFFF},
          {0xD8000000, 0xFFFFFFFF},
          end}},
        {"has nothing in its rectangles and loads",
         scene() + List{texture(0, 0xFFFF), one_texture, area(tile_size, 0, 400, 400, 0, 0), triangle(0, 1, 2),
                        area(load_tile, 0, 400, 0, 0, 0), area(load_tile, 0, 0, 400, 0, 0), area(load_block, 0, 9, 0, 0, 0),
                        area(load_palette, 0, 0, 9, 0, 0), fillRect(9, 9, 0, 0), end}},
        {"draws into a picture without width",
         scene() + List{colorImage(picture, Bits4, 1), triangle(0, 1, 2), full_sync, end}},
    };
    for (const auto& [name, commands] : lists) {
        const std::clock_t start = std::clock();
        run(commands);
        run({full_sync, end});
        EXPECT_LT(f64(std::clock() - start) / CLOCKS_PER_SEC, most_seconds) << name;
        expectGoodListDraws(name);
    }
}

TEST_F(WrongLists, MayNeverSync)
{
    for (int i = 0; i < 4; ++i) run({list::vertices(free, 64), list::jump(list_start)});
    EXPECT_LT(state.workload.positions.size(), 3 << 20);
    run({list::full_sync, list::end});
    expectGoodListDraws("after lists without a sync");
}

// Commands that are almost right get further than those of one mistake.
TEST_F(WrongLists, MayHoldAnything)
{
    std::mt19937 random(1);
    const auto choose = [&](u32 count) { return u32(random() % count); };
    for (u32& word : memory) word = u32(random());
    const std::string_view names[] = {"RSP F3DEX fifo 2.08\n", "RSP F3DEX.NoN 1.23\n", "RSP S2DEX 1.07\n",
                                      "RSP S2DEX fifo 2.08\n", "RSP F3DZEX.NoN fifo 2.08\n"};
    u32 drawCalls = 0;
    for (int i = 0; i < 100; ++i) {
        List commands = scene();
        for (int k = 0; k < 500; ++k) {
            u32 opcode = choose(3) ? 0xC0 + choose(0x40) : choose(256);
            if ((opcode >= 0xDD && opcode <= 0xDF) || opcode == 0xB8) opcode = 0xF5;  // else it is soon over
            if (choose(8) == 0) opcode = extended_opcode;
            const u32 address = choose(4) ? choose(memory_size) : u32(random());
            commands.push_back({opcode << 24 | (opcode == extended_opcode ? choose(60) : choose(1 << 24)), address});
            if (choose(4) == 0) commands.push_back(list::triangle(choose(4), choose(4), choose(4)));
        }
        useMicrocode(names[i % std::size(names)]);
        state.settings.renderToRam = i % 2;
        state.settings.developerMode = i % 3 == 0;
        state.rdram.write(0, 0);
        write(list_start, commands);
        state.resetTask();
        state.setupUcode(text, ucode);
        state.extendedOpcode = extended_opcode;
        state.runDisplayListHLE(list_start);
        state.runRDPCommands(free, free + 4096);
        state.fullSync();
        for (const Workload& workload : workloads) drawCalls += workload.drawCallCount;
        workloads.clear();
    }
    EXPECT_GT(drawCalls, 1000);
    SetUp();
    state.settings = {};
    expectGoodListDraws("after random lists");
}

}
