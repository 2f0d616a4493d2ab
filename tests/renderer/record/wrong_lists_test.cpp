#include "renderer/record/limits.h"
#include "tests/renderer/record/recorder.h"

#include <random>
#include <sys/resource.h>

namespace Vantor {

namespace {

#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
constexpr f64 most_seconds = 60;  // what looks for races and bad memory takes its time
#else
constexpr f64 most_seconds = 1;
#endif

// Without the system's time: on a busy virtual machine, fresh pages cost it several times as much.
f64 own_seconds()
{
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    return f64(usage.ru_utime.tv_sec) + f64(usage.ru_utime.tv_usec) / 1e6;
}

class WrongLists : public Recorder {
protected:
    // What would go between the GPU and the console's memory.
    u64 copiedBytes = 0;
    void drawInPlace(Workload& workload, u32 end) override
    {
        if (end < workload.framebufferPairs.size()) return;
        for (const FramebufferPair& pair : workload.framebufferPairs)
            copiedBytes += pair.colorImage.rowBytes() * u32(pair.drawColorArea.ceilBottom());
    }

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

    List newFramebuffers = fill, newLights = scene() + List{geometryMode(0x20000), {0xDB020000, 7 * 24}};
    for (u32 i = 0; i < 55'000; ++i)
        newFramebuffers.insert(newFramebuffers.end(), {colorImage(free + 32 * i, Bits16, 8), fillRect(0, 0, 1, 1)});
    constexpr u32 directions = 0x280000, sprites = 0x9000, background = 0x9100;
    for (u32 i = 0; i < 20'000; ++i) {
        for (u32 slot = 0; slot < 7; ++slot) {
            const u32 light = directions + 8 * (7 * i + slot);
            memory[light / 4 + 2] = light << 5;
            newLights.push_back({0xDC08000A | (slot + 2) * 3 << 8, light});
        }
        newLights.insert(newLights.end(), {vertices(0x8200, 3), triangle(0, 1, 2)});
    }
    List scattered = fill;
    for (u32 i = 0; i < 60'000; ++i)
        scattered.push_back(fillRect(i * 37 % 300, i * 53 % 230, i * 37 % 300 + 1, i * 53 % 230 + 1));
    scattered.push_back(end);
    newFramebuffers.push_back(end);
    newLights.push_back(end);
    writeBytes(sprites, "RSP Gfx ucode S2DEX  2.07\n");
    write(background, {0, 320 * 4, 0, 320 * 4, 0, 240 * 4, 0, 240 * 4, free >> 16, 0, 0, Bits16});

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
        {"makes ever new framebuffers", newFramebuffers},
        {"has ever new lights", newLights},
        {"fills a HUD with crumbs", scattered},
        {"looks at a background for ever",
         {{0xE1000000, sprites}, {0xDD0007FF, text}, {0x0A000000, background}, jump(list_start + 16)}},
        {"loads microcodes for ever",
         {{0xE1000000, sprites}, {0xDD0007FF, text}, {0xE1000000, ucode}, {0xDD0007FF, text}, jump(list_start)}},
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
    state.notes = {.sides = FrameNotes::Sides::Shared, .widened = 320, .hud = {{0, 0, 160, 240}, {160, 0, 320, 240}}};
    for (const auto& [name, commands] : lists) {
        const f64 start = own_seconds();
        run(commands);
        run({full_sync, end});
        EXPECT_LT(own_seconds() - start, most_seconds) << name;
        expectGoodListDraws(name);
    }
}

// What has grown too large is dropped when the next list begins.
TEST_F(WrongLists, MayNeverSync)
{
    using namespace list;
    const DisplayListCommand twoTriangles{0x06000204, 0x00000406};
    for (const DisplayListCommand command : {vertices(free, 64), twoTriangles}) {
        write(free + 0x1000, List(15, command) + List{jump(free + 0x1000)});
        for (int i = 0; i < 4; ++i) run(scene() + List{call(free + 0x1000)});
        const Workload& workload = record({});
        EXPECT_LT(workload.positions.size() * 64 + workload.faceIndices.size() * sizeof(u32), largest_workload);
        expectGoodListDraws("after lists without a sync");
    }
}

TEST_F(WrongLists, ShowWhatTheyDrewUntilTheyWereCut)
{
    using namespace list;
    write(free, List(1000, triangle(0, 1, 2)) + List{end});
    run(scene() + List(2000, call(free)) + List{full_sync, end});
    ASSERT_EQ(workloads.size(), 1);
    EXPECT_GT(workloads[0].faceIndices.size(), 1'000'000);
    expectGoodListDraws("after a list that was cut");
}

// Each makes the GPU wait.
TEST_F(WrongLists, TestOnlySoManyVertices)
{
    run(scene() + List{enableExtendedGBI, encode(ExtendedGbiCommand::BeginVertexDepthTest, 0), list::triangle(0, 1, 2),
                       encode(ExtendedGbiCommand::EndVertexDepthTest), list::jump(list_start)});
    ASSERT_EQ(workloads.size(), 1);
    EXPECT_LT(workloads[0].drawCallCount, 5000);
}

TEST_F(WrongLists, MakeTheOldestFramebufferForgotten)
{
    List commands{list::fill_cycle};
    for (u32 i = 0; i <= most_framebuffers; ++i)
        commands = commands + List{list::colorImage(free + 1024 * i), list::fillRect(0, 0, 1, 0)};
    record(commands);
    EXPECT_FALSE(state.framebuffers.contains(free));
    EXPECT_TRUE(state.framebuffers.contains(free + 1024));
}

TEST_F(WrongLists, CopyOnlySoManyPicturesToMemory)
{
    using namespace list;
    constexpr u32 megabyte = 1 << 20;
    const auto large = [](u32 number) {
        return List{fill_cycle,
                    {0xED000000, 1023 << 14 | 512 << 2},
                    colorImage(free + 64 * number, Bits16, 1024),
                    fillRect(0, 0, 1022, 511)};
    };
    state.settings.emulator.renderToRam = true;
    for (const List& more : {List{full_sync, jump(list_start)}, large(1) + List{jump(list_start)}}) {
        run(large(0) + more);
        run({full_sync, end});
        EXPECT_LT(std::exchange(copiedBytes, 0), 64 * megabyte);
    }

    for (u32 i = 0; i < 40; ++i) record(large(i));
    EXPECT_EQ(copiedBytes, 40 * megabyte) << "each list has its own share";
    EXPECT_FALSE(state.framebuffers.contains(free)) << "not all of them are hashed before each list";
    EXPECT_TRUE(state.framebuffers.contains(free + 64 * 10));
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
        constexpr DisplayListCommand enableInOldOnes{list::word(list::f3d::NoOperation) | extended_escape,
                                                     enableExtendedGBI.w1};
        List commands = List{enableExtendedGBI, enableInOldOnes} + scene();
        for (int k = 0; k < 500; ++k) {
            u32 opcode = choose(3) ? 0xC0 + choose(0x40) : choose(256);
            if ((opcode >= 0xDD && opcode <= 0xDF) || opcode == 0xB8) opcode = 0xF5;  // else it is soon over
            if (choose(8) == 0) opcode = extended_opcode;
            const u32 address = choose(4) ? choose(memory_size) : u32(random());
            commands.push_back({opcode << 24 | (opcode == extended_opcode ? choose(60) : choose(1 << 24)), address});
            if (choose(4) == 0) commands.push_back(list::triangle(choose(4), choose(4), choose(4)));
        }
        useMicrocode(names[i % std::size(names)]);
        state.settings.emulator.renderToRam = i % 2;
        state.settings.developerMode = i % 3 == 0;
        state.rdram.write(0, 0);
        write(list_start, commands);
        state.resetTask();
        state.setupUcode(text, ucode);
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
