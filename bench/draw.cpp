// What a frame of 10,000 triangles costs the renderer's own threads, beside what the driver takes to be told of as many draws.

#include "bench/report.h"
#include "bench/time.h"
#include "renderer/draw/workload_renderer.h"
#include "renderer/record/state.h"

#include <functional>

using namespace Vantor;

// The median of the processor's time in milliseconds, once it is up to speed.
static double measure(std::size_t runs, const std::function<void()>& work)
{
    // Does the work twice as often as asked and keeps the second half: with 50 runs, the first 50
    // of 100 only warm up.
    std::vector<double> times;
    for (std::size_t i = 0; i < 2 * runs; ++i) {
        const double time = thread_milliseconds(work);
        if (i >= runs) times.push_back(time);
    }
    return median_of(times);
}

// Five hundred surfaces with 32 textures. Every other one changes a matrix, a colour and its texture, as a game's scenes do.
class Game : public WorkloadSink {
    // Byte addresses in the memory below. The array holds words, so they are divided by 4 wherever
    // it is indexed.
    static constexpr u32 memorySize = 1 << 20, text = 0x1000, data = 0x2000, start = 0x10000;
    static constexpr u32 matrices = 0x8000, viewport = 0x8100, vertices = 0x9000, texels = 0xA000;
    static constexpr int surfaces = 500, trianglesOfSurface = 20;

    // Must stay declared before state, which is given a pointer to these words when it is
    // constructed. The vector must not be resized afterwards either.
    std::vector<u32> memory = std::vector<u32>(memorySize / 4);
    State state{{reinterpret_cast<u8*>(memory.data()), memorySize}, *this};

    // Appends one command of two words and moves place on by its 8 bytes.
    void put(u32& place, u32 w0, u32 w1)
    {
        memory[place / 4] = w0;
        memory[place / 4 + 1] = w1;
        place += 8;
    }

public:
    static constexpr int triangles = surfaces * trianglesOfSurface;
    Workload workload;

    Game()
    {
        const std::string_view name = "RSP Gfx ucode F3DEX       fifo 2.08";
        // Each word is stored in the PC's byte order, so the characters go in reversed within
        // their word: the first one lands in byte 3, the fifth in byte 7.
        for (u32 i = 0; i < name.size(); ++i) reinterpret_cast<u8*>(memory.data())[(data + i) ^ 3] = u8(name[i]);
        constexpr u32 sixtyFourth = 1024;  // the screen is 128 wide
        // A matrix has the whole parts of its 16 numbers in the first eight words and the
        // fractions in the last eight, two numbers to a word. This one scales x, y and z by
        // 1024/65536, which is 1/64, and leaves w at 1.
        memory[matrices / 4 + 7] = 1;
        memory[matrices / 4 + 8] = memory[matrices / 4 + 13] = sixtyFourth << 16;
        memory[matrices / 4 + 10] = sixtyFourth;
        // The identity, 64 bytes after the first matrix. Only whole parts are needed.
        const u32 world = matrices / 4 + 16;
        memory[world] = memory[world + 5] = 1 << 16;
        memory[world + 2] = memory[world + 7] = 1;
        // Scale and offset are equal and count quarters of a pixel: 640 is 160 pixels, so x from
        // -1 to 1 covers 0 to 320. A vertex at x = 49 becomes 49/64 and lands at 282.5.
        for (const u32 place : {viewport, viewport + 8}) {
            memory[place / 4] = 640 << 16 | 480;
            memory[place / 4 + 1] = 511 << 16;
        }
        // A grid of eight by four vertices, 7 units apart: vertex 9 is at (7, 7).
        for (u32 i = 0; i < 32; ++i) {
            const u32 place = (vertices + 16 * i) / 4;
            memory[place] = (i % 8 * 7) << 16 | i / 8 * 7;
            memory[place + 3] = ~0u;
        }
        for (u32 i = 0; i < 0x4000; ++i) memory[texels / 4 + i] = i * 2654435761u;

        u32 place = start;
        put(place, 0xFF10013F, 0x40000);     // colour image
        put(place, 0xFE000000, 0x80000);     // depth image
        put(place, 0xED000000, 0x005003C0);  // scissor
        put(place, 0xDC080008, viewport);
        put(place, 0xDA380007, matrices);
        put(place, 0xD9000000, 0x200005);
        put(place, 0xD7000002, 0xFFFFFFFF);
        put(place, 0xEF082CF0, 0x00552078);
        put(place, 0xFC127E24, 0xFFFFF9FC);
        // The matrix and the colour are set for each surface, the texture only for the even ones,
        // so an odd surface keeps the texture of the one before it.
        for (u32 surface = 0; surface < surfaces; ++surface) {
            put(place, 0xDA380003, matrices + 64);
            if (surface % 2 == 0) {
                // A load takes 1024 texels of 16 bits, 0x800 bytes, which is just the distance
                // between two even surfaces. Surface 64 starts over at the first address, which
                // makes 32 textures.
                put(place, 0xFD100000, texels + surface % 64 * 0x400);
                put(place, 0xF5100000, 7 << 24);
                put(place, 0xF3000000, 7 << 24 | 1023 << 12 | 256);
                put(place, 0xF5101000, 5 << 14 | 5 << 4);
                put(place, 0xF2000000, 124 << 12 | 124);
            }
            put(place, 0xFA000000, surface * 0x01010101);
            put(place, 0x01020040, vertices);
            // Triangle i joins vertices i, i + 1 and i + 8, and the command wants the indices
            // doubled. The last one uses 19, 20 and 27, within the 32 that were loaded.
            for (u32 i = 0; i < trianglesOfSurface; ++i) put(place, 0x05000000 | i << 17 | (i + 1) << 9 | (i + 8) << 1, 0);
        }
        put(place, 0xE9000000, 0);
        put(place, 0xDF000000, 0);
    }

    // Swapping instead of copying keeps the time of a copy out of the measurement. The state gets
    // the previous workload back in exchange.
    void finish(Workload& finished, const SyncInfo&) override { std::swap(workload, finished); }

    void record()
    {
        state.resetTask();
        state.setupUcode(text, data);
        state.runDisplayListHLE(start);
    }
};

int main()
{
    const auto device = rhi::RenderDevice::create();
    if (!device) return 1;
    RenderResources resources(*device, {}, false);
    if (!resources.isReady) return 1;
    WorkloadRenderer renderer(resources);
    Game game;

    // Has to come before the drawing, which uses the workload that the last of these runs leaves
    // in game.
    const double recording = measure(1000, [&] {
        game.record();
        resources.textures.add(game.workload);
    });
    const double drawing = measure(50, [&] { renderer.draw(game.workload, {}); });

    // The driver's share: the list is never run.
    const auto list = device->createCommandList();
    const auto texture = device->createTexture({.width = 1, .format = rhi::Format::R8G8B8A8_UNORM});
    const auto set = device->createDescriptorSet(textureSet);
    set->setTexture(bindSource, *texture);
    RenderTarget& target = renderer.images.targets.get({0x40000, 320, Bits16, RenderTarget::Color});
    // Repeats the same few commands once for each draw call of the recorded workload, so both
    // sides tell the driver of equally many draws.
    const double driver = measure(50, [&] {
        list->begin();
        list->setFramebuffer({target.texture()});
        list->setViewport({0, 0, 320, 240});
        for (u32 i = 0; i < game.workload.drawCallCount; ++i) {
            list->setPipeline(*resources.library.textureCopy);
            list->setDescriptorSet(0, *set);
            list->setScissor({0, 0, 320, 240});
            list->setPushConstants(TextureCopyCB{});
            list->draw(3);
        }
        list->end();
    });
    report("frame of " + std::to_string(Game::triangles) + " triangles, told to the GPU", recording + drawing, "ms",
           beside("the driver's part", driver));
}
