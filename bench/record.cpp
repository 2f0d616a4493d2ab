// How fast a frame's display list is recorded, beside a loop that only reads its words.

#include "bench/time.h"
#include "renderer/record/state.h"

#include <cstdio>

using namespace Vantor;

constexpr u32 triangles = 10'000, state_changes = 500, vertices_in_load = 32;
constexpr u32 microcode = 0x1000, list_start = 0x10000, matrix = 0x8000, vertices = 0x9000, memory_size = 4 << 20;

struct Forget : WorkloadSink {
    std::size_t drawCalls = 0;
    void finish(Workload& workload, const SyncInfo&) override { drawCalls = workload.drawCallCount; }
};

static u32 triangle(u32 first) { return first << 17 | (first + 1) << 9 | (first + 2) << 1; }

static std::vector<DisplayListCommand> makeFrame()
{
    std::vector<DisplayListCommand> list{{0xFF10013F, 0x100000}, {0xDA380007, matrix}, {0xFC127E24, 0xFFFFF9FC}};
    for (u32 change = 0; change < state_changes; ++change) {
        list.push_back({0xFA000000, change});  // another colour
        list.push_back({0xDA380003, matrix});  // another place
        list.push_back({0x01000000 | vertices_in_load << 12 | vertices_in_load << 1, vertices});
        for (u32 i = 0; i < triangles / state_changes; i += 2) list.push_back({0x06000000 | triangle(i), triangle(i + 1)});
    }
    list.push_back({0xE9000000, 0});
    list.push_back({0xDF000000, 0});
    return list;
}

// In seconds.
template <class Action> static double fastest(const Action& action)
{
    double best = 1e9;
    for (int i = 0; i < 200; ++i) best = std::min(best, milliseconds(action));
    return best / 1e3;
}

int main()
{
    std::vector<u32> memory(memory_size / 4);
    const std::vector<DisplayListCommand> frame = makeFrame();
    std::copy(frame.begin(), frame.end(), reinterpret_cast<DisplayListCommand*>(&memory[list_start / 4]));
    const char name[] = "RSP F3DEX fifo 2.08\n";
    for (u32 i = 0; i < sizeof name; ++i) reinterpret_cast<u8*>(memory.data())[(microcode + i) ^ 3] = u8(name[i]);
    for (u32 i = 0; i < 4; ++i) memory[matrix / 4 + i * 5 / 2] = i % 2 ? 1 : 0x10000;  // the identity
    for (u32 i = 0; i < vertices_in_load * 4; ++i) memory[vertices / 4 + i] = i * 0x01234567;

    Forget sink;
    State state({reinterpret_cast<u8*>(memory.data()), memory_size}, sink);
    const double recorded = fastest([&] {
        state.resetTask();
        state.setupUcode(microcode, microcode);
        state.runDisplayListHLE(list_start);
    });
    volatile u32 sum = 0;
    const double read = fastest([&] {
        u32 words = 0;
        for (const DisplayListCommand& command : frame) words += command.w0 ^ command.w1;
        sum = words;
    });
    std::printf("display list: %.2f ms for %u triangles in %zu draw calls (at most 2), %.1f million commands and %.1f million "
                "triangles a second, %.0f times as long as reading its words\n",
                recorded * 1e3, triangles, sink.drawCalls, double(frame.size()) / recorded / 1e6, triangles / recorded / 1e6,
                recorded / read);
}
