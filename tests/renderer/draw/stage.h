// Draws the workloads of display lists into pictures that tests can look at.
#pragma once

#include "renderer/draw/targets/memory_renderer.h"
#include "tests/gpu.h"
#include "tests/renderer/draw/pixels.h"
#include "tests/renderer/record/recorder.h"

namespace Vantor {

// As the GPU shows it.
inline Color fromRGBA16(u32 color)
{
    // Five bits become eight by repeating their upper three below them: 31 gives 248 | 7 = 255,
    // and 16 gives 128 | 4 = 132. Bit 0 is left out.
    const auto channel = [&](u32 shift) { return u8((color >> shift & 31) << 3 | (color >> shift & 31) >> 2); };
    return {channel(11), channel(6), channel(1), 255};
}

// The device lasts for a suite and the resources pass from test to test, while each test gets a
// renderer of its own.
class Stage : public Recorder {
protected:
    inline static std::unique_ptr<rhi::RenderDevice> device;
    inline static std::unique_ptr<RenderResources> resources;
    std::unique_ptr<WorkloadRenderer> renderer;
    DrawSettings drawing;
    // While this is null, uploadRam answers with an empty upload. drawInPlace needs it set.
    MemoryRenderer* inPlace = nullptr;

    static void SetUpTestSuite() { device = UntidyDriver::createDevice(); }
    static void TearDownTestSuite()
    {
        // The resources were made from the device, so they have to go before it.
        resources.reset();
        device.reset();
    }

    static uint32_t usualSamples() { return device->capabilities().habits.hasSamplePositions ? 4 : 1; }

    // Those of the test before are taken over where they suit.
    void createResources(uint32_t samples)
    {
        // The old renderer refers to the resources, which may be replaced below, so it goes first.
        renderer.reset();
        if (!resources || resources->multisampling.sampleCount != samples) {
            resources.reset();
            resources = std::make_unique<RenderResources>(*device, rhi::Multisampling{samples}, false);
            ASSERT_TRUE(resources->isReady);
        }
        renderer = std::make_unique<WorkloadRenderer>(*resources);
        // Takes a power of two: 4 samples give a shift of 2, and 1 gives 0.
        state.settings.sampleCountShift = u32(std::countr_zero(samples));
    }

    void SetUp() override
    {
        Recorder::SetUp();
        ASSERT_TRUE(device) << "install the packages that packages/ lists";
        createResources(usualSamples());
    }

    // Address, width and siz are parts of the key, so they have to be those that the list has
    // drawn with.
    Pixels show(u32 address = picture, u32 siz = Bits16, u32 width = 320)
    {
        return download(*resources, renderer->images.targets.get({address, width, siz, RenderTarget::Color}));
    }

    // Records and draws.
    void draw(const List& commands)
    {
        record(commands);
        ASSERT_TRUE(renderer->draw(workloads.back(), drawing));
    }

    void finish(Workload& workload, const SyncInfo& sync) override
    {
        resources->textures.add(workload);
        // What was evicted has to be forgotten by the recording side too, or a later list would
        // count on a texture that is gone.
        state.forgetTextures(resources->textures.evict(workload.id));
        Recorder::finish(workload, sync);
    }
    void drawInPlace(Workload& workload, u32 end) override { inPlace->drawInPlace(workload, end, state.settings.emulator); }
    RamUpload uploadRam(Workload& workload, const Framebuffer& framebuffer) override
    {
        return inPlace ? inPlace->uploadRam(workload, framebuffer) : RamUpload{0, 0};
    }
};

// More commands of the game's own microcode.
namespace list {

constexpr u32 depth_buffer = 1, shade = 4, fog = 0x10000, lighting = 0x20000, smooth = 0x200000;
constexpr u32 fill_color = 0xF7, fog_color = 0xF8, primitive_color = 0xFA;
constexpr DisplayListCommand word(u32 index, u32 offset, u32 value) { return {0xDB000000 | index << 16 | offset, value}; }
constexpr DisplayListCommand light(u32 number, u32 address) { return {0xDC08000A | (number + 1) * 3 << 8, address}; }
constexpr DisplayListCommand color(u32 opcode, u32 color) { return {opcode << 24, color}; }
constexpr DisplayListCommand moveVertex(u32 vertex, u32 x, u32 y)
{
    // The position is in quarters of a pixel with x in the upper half: (10, 5) becomes 40 << 16 |
    // 20.
    return {word(opcodes::f3dex2::ModifyVertex) | 24 << 16 | vertex << 1, x << 18 | y << 2};
}
constexpr DisplayListCommand scissor(u32 width, u32 height) { return {0xED000000, width << 14 | height << 2}; }
constexpr DisplayListCommand repeatingTile(u32 fmt, u32 siz, u32 line, u32 mask)
{
    // The mask is the power of two after which the texture repeats, in both directions: 5 stands
    // for 32 texels.
    return {0xF5000000 | fmt << 21 | siz << 19 | line << 9, mask << 14 | mask << 4};
}

// What stands there is drawn as it is, in one cycle.
constexpr DisplayListCommand plain_cycle = otherMode(0x000CF0, 0x0F0A4000);

// Fills all of a picture.
inline List fill(u32 address, u32 siz, u32 width, u32 height, u32 value)
{
    // The rectangle includes its last pixel, hence 319 for a width of 320. For 16-bit pictures the
    // value holds two pixels side by side.
    return {colorImage(address, siz, width), scissor(width, height), fill_cycle, color(fill_color, value),
            fillRect(0, 0, width - 1, height - 1)};
}

}

}
