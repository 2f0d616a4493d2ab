// How fast a frame's display list is recorded, beside a loop that only reads its words and its textures.

#include "bench/report.h"
#include "bench/time.h"
#include "renderer/record/lists/opcodes.h"
#include "renderer/record/state.h"

#include <random>

using namespace Vantor;

// Writes a display list of 10,000 triangles into a made-up guest memory and times how a State
// records it, once with pipelinedSync and once without. This is done for three kinds of texture
// loads, each beside a loop that merely reads the same words. Memory holds the microcode's name, a
// matrix, vertices and random texels at fixed places, and main must fill them before the first
// list runs. Each list is written over the one before.
constexpr u32 triangles = 10'000, state_changes = 500, vertices_in_load = 32;
// The texels fill the upper 2 MiB. A list has at most 5 + 500 * 21 + 2 = 10,507 commands of 8
// bytes, about 84 KB, and so ends far below them.
constexpr u32 microcode = 0x1000, list_start = 0x10000, matrix = 0x8000, vertices = 0x9000, texels = 2 << 20,
              bytes_of_memory = 4 << 20;
constexpr int runs = 200;

// Takes the finished workload and draws nothing, so that only recording is timed.
struct Forget : WorkloadSink {
    std::size_t drawCalls = 0;
    void finish(Workload& workload, const SyncInfo&) override { drawCalls = workload.drawCallCount; }
};

// Each index is stored doubled in a byte of its own: triangle(4) has the corners 4, 5 and 6 and
// gives 0x080A0C.
static u32 triangle(u32 first) { return first << 17 | (first + 1) << 9 | (first + 2) << 1; }

// What each state change loads, each time from another place.
struct Textures {
    const char* name;
    u32 otherMode;
    std::vector<DisplayListCommand> load;  // a texture image is named by where it lies in the change's memory
};

// In the last kind the palette has the offset 2048 and the indices 0, so it lies right behind
// their 2 KiB.
static const Textures kinds[] = {
    {"no textures", 0, {}},
    {"4 KiB of RGBA16",
     0,
     {{0xFD100000, 0}, {0xF5100000, 0x07000000}, {0xF3000000, 0x077FF080}, {0xF5102000, 0}, {0xF2000000, 0x000FC07C}}},
    {"2 KiB of CI8 and a palette",
     PaletteRGBA16,
     {{0xFD100000, 2048},
      {0xF5000100, 0x07000000},
      {0xF0000000, 0x073FC000},
      {0xFD500000, 0},
      {0xF5500000, 0x07000000},
      {0xF3000000, 0x073FF100},
      {0xF5481000, 0},
      {0xF2000000, 0x000FC07C}}},
};

static std::vector<DisplayListCommand> makeFrame(const Textures& textures)
{
    std::vector<DisplayListCommand> list{{0xFF10013F, 0x100000},
                                         {0xDA380007, matrix},
                                         {0xFC127E24, 0xFFFFF9FC},
                                         {0xEF000000 | textures.otherMode, 0},
                                         {0xD7000002, 0xFFFFFFFF}};
    for (u32 change = 0; change < state_changes; ++change) {
        // A copy, because the address is moved for this change only and the table must keep its
        // offsets.
        for (DisplayListCommand command : textures.load) {
            if (command.opcode() == opcodes::rdp::SetTextureImage) command.w1 += texels + change * Tmem::size;
            list.push_back(command);
        }
        list.push_back({0xFA000000, change});  // another colour
        list.push_back({0xDA380003, matrix});  // another place
        // The number of vertices stands in the word twice, the second time as the doubled end of
        // the range: 0x01020040 for 32.
        list.push_back({0x01000000 | vertices_in_load << 12 | vertices_in_load << 1, vertices});
        // Each change draws 20 triangles, two to a command. The last has the corners 19, 20 and
        // 21, well within the 32 vertices loaded.
        for (u32 i = 0; i < triangles / state_changes; i += 2) list.push_back({0x06000000 | triangle(i), triangle(i + 1)});
    }
    list.push_back({0xE9000000, 0});
    list.push_back({0xDF000000, 0});
    return list;
}

static void measure(std::vector<u32>& memory, const Textures& textures)
{
    const std::vector<DisplayListCommand> frame = makeFrame(textures);
    std::copy(frame.begin(), frame.end(), reinterpret_cast<DisplayListCommand*>(&memory[list_start / 4]));
    Forget sink;
    State state({reinterpret_cast<u8*>(memory.data()), bytes_of_memory}, sink);
    const auto record = [&](bool pipelined) {
        state.settings.pipelinedSync = pipelined;
        const auto task = [&] {
            state.resetTask();
            state.setupUcode(microcode, microcode);
            state.runDisplayListHLE(list_start);
        };
        double best = 1e9;
        for (int i = 0; i < runs; ++i) {
            best = std::min(best, milliseconds(task));
            // Ends the run before the next one begins, but after its time was taken: what is
            // waited for here isn't in the figure.
            state.completeSync();
        }
        return best;
    };
    const double whole = record(false), sending = record(true);

    // Being volatile, it keeps the compiler from dropping the loops whose result nobody uses.
    volatile u32 sum = 0;
    const auto read = [&] {
        u32 words = 0;
        for (const DisplayListCommand& command : frame) words += command.w0 ^ command.w1;
        for (u32 i = texels / 4; !textures.load.empty() && i < memory.size(); ++i) words += memory[i];
        sum = words;
    };
    report("recording 10,000 triangles, " + std::string(textures.name), sending, "ms", at_most(2));
    report("the same without the worker", whole, "ms", beside("reading the same memory", fastest(runs, read)));
}

int main()
{
    std::vector<u32> memory(bytes_of_memory / 4);
    const char name[] = "RSP F3DEX fifo 2.08\n";
    // Guest bytes lie reversed within each word of the host, hence the ^ 3: the first letter goes
    // to 0x1003. The size includes the closing zero.
    for (u32 i = 0; i < sizeof name; ++i) reinterpret_cast<u8*>(memory.data())[(microcode + i) ^ 3] = u8(name[i]);
    // Sets the words 0, 2, 5 and 7. Two 16-bit whole parts share a word, so the diagonal's ones
    // fall in turn into the upper half, 0x10000, and the lower half, 1.
    for (u32 i = 0; i < 4; ++i) memory[matrix / 4 + i * 5 / 2] = i % 2 ? 1 : 0x10000;  // the identity
    for (u32 i = 0; i < vertices_in_load * 4; ++i) memory[vertices / 4 + i] = i * 0x01234567;
    std::generate(memory.begin() + texels / 4, memory.end(), std::mt19937(1));
    for (const Textures& textures : kinds) measure(memory, textures);
}
