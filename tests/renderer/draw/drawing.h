// A GPU with the renderer's fixed pipelines, for targets with one or with several samples.
#pragma once

#include "renderer/draw/targets/framebuffer_transfer.h"
#include "tests/gpu.h"

#include <random>

using namespace Vantor;

// Owns what the renderer needs around a target: the shaders, a worker with its command list, and a
// pool of textures for uploads. Derived tests call createLibrary again for other formats or sample
// counts, and must do so before they create targets, which take both from here.
class Drawing : public OnGpu {
protected:
    std::unique_ptr<ShaderLibrary> library;
    std::unique_ptr<RenderWorker> worker;
    ResourcePool pool;
    rhi::Multisampling samples;

    void SetUp() override
    {
        OnGpu::SetUp();
        worker = std::make_unique<RenderWorker>(*device);
        createLibrary(false);
    }
    void TearDown() override
    {
        // Pooled textures, library and worker are given up before the base class takes the device
        // away.
        pool = {};
        library.reset();
        worker.reset();
        OnGpu::TearDown();
    }

    void createLibrary(bool usesHDR, uint32_t sampleCount = 1, bool usesHardwareResolve = true)
    {
        // Set first, since setup builds its pipelines for this count and createTarget uses it
        // later.
        samples.sampleCount = sampleCount;
        library = std::make_unique<ShaderLibrary>(usesHDR, usesHardwareResolve);
        // Leaves just this function when it fails; the caller goes on with the test marked as
        // failed.
        ASSERT_TRUE(library->setup(*device, samples));
    }

    RenderTarget createTarget(RenderTarget::Kind kind) { return {1, kind, samples, library->usesHDR}; }

    // Pixels of the console's memory, over what the target shows. Gives how many have changed.
    uint32_t uploadPixels(FramebufferTransfer& transfer, RenderTarget& target, const PixelRows& rows,
                          std::span<const uint8_t> pixels)
    {
        const RenderWorkerScope scope(*worker);
        PooledTextures* const changes =
            pool.getTextures(*device, target.kind == RenderTarget::Depth, rows.width, rows.end - rows.first, library->usesHDR);
        const uint32_t changed = transfer.upload(*worker, *library, *changes, rows, pixels, true);
        // A resized target has no defined content, so it is cleared before the rows are copied.
        // Its height is the end of the rows, not their number: rows 10 to 20 need 20.
        if (target.resize(*worker, rows.width, rows.end)) target.clear(*worker);
        target.copyFromRam(*worker, *library, *changes, rows.width, rows.end - rows.first, rows.first);
        return changed;
    }

    std::vector<uint8_t> readBack(FramebufferTransfer& transfer, RenderTarget& target, const PixelRows& rows,
                                  const Dither& dither = {})
    {
        std::unique_ptr<rhi::RenderBuffer> pixels;
        {
            // The inner block ends the scope, and with it the worker's commands, before the buffer
            // is mapped.
            const RenderWorkerScope scope(*worker);
            pixels = transfer.recordReadback(*worker, *library, target, rows, dither);
        }
        // No buffer means that there was nothing to read, which the caller sees as an empty
        // result.
        if (!pixels) return {};
        const auto* const first = static_cast<const uint8_t*>(pixels->map());
        return {first, first + rows.bytes()};
    }
};

inline std::vector<uint8_t> random_bytes(std::size_t count)
{
    // The fixed seed gives the same bytes in each run of the program. The generator is shared, so
    // a second call goes on where the first stopped.
    static std::mt19937 random(1);
    std::vector<uint8_t> bytes(count);
    for (uint8_t& byte : bytes) byte = uint8_t(random());
    return bytes;
}
