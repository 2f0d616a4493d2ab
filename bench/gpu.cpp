// What it costs to bring a picture to the GPU and back, beside copying its bytes, to transform vertices there, beside a plain
// loop, and to make a shader for a state of the console, beside one that only copies texels. On the software driver the GPU is
// the same processor.

#include "bench/report.h"
#include "bench/time.h"
#include "renderer/draw/pipelines/raster_shader_cache.h"
#include "renderer/draw/targets/framebuffer_transfer.h"

#include <cstring>

using namespace Vantor;

// The median of many runs, in microseconds.
template <class Work> static double measure(const Work& work)
{
    // With an odd number of runs there is one in the middle. Milliseconds times 1000 are
    // microseconds.
    std::vector<double> times;
    for (int i = 0; i < 101; ++i) times.push_back(milliseconds(work) * 1e3);
    return median_of(times);
}

static void compare_pictures(RenderWorker& worker, const ShaderLibrary& library)
{
    // The copy starts out as zeros and the pixels as 0x5A, so a readback that brings nothing can't
    // pass the comparison below.
    const PixelRows rows{0, 2, 320, 0, 220};
    std::vector<uint8_t> pixels(rows.bytes(), 0x5A), copy(rows.bytes());
    ResourcePool pool;
    FramebufferTransfer transfer;
    RenderTarget target(1, RenderTarget::Color, {}, false);
    // The whole way is timed: the bytes go up, the target gets its size, and the picture is copied
    // into it. The last run leaves the target filled for the readback.
    const double upload = measure([&] {
        const RenderWorkerScope scope(worker);
        PooledTextures& changes = *pool.getTextures(worker.device, false, rows.width, rows.end, false);
        transfer.upload(worker, library, changes, rows, pixels, false);
        target.resize(worker, rows.width, rows.end);
        target.copyFromRam(worker, library, changes, rows.width, rows.end, 0);
        pool.resetUsage();
    });
    const double readback = measure([&] {
        // Declared outside the inner block because the buffer is still needed after the worker's
        // scope has ended. The bytes are read only then.
        std::unique_ptr<rhi::RenderBuffer> result;
        {
            const RenderWorkerScope scope(worker);
            result = transfer.recordReadback(worker, library, target, rows, {});
        }
        std::memcpy(copy.data(), result->map(), copy.size());
    });
    // Must come before the bare copy, which writes the same pixels into copy and would hide a
    // wrong readback.
    if (copy != pixels) give_up("wrong pixels");
    const double bare = measure([&] { std::memcpy(copy.data(), pixels.data(), copy.size()); });
    report("picture of 320 x 220 to the GPU", upload, "us", beside("copying its bytes", bare));
    report("the same back", readback, "us");
}

constexpr uint32_t vertexCount = 100'000;
using Matrix = std::array<Float4, 4>;

// Multiplies each position as a row vector, divides by w and maps the result to the screen; y is
// negated because it grows downwards there. With the projection below, (0, 0, -500) has z 480 and
// w 500 and becomes (160, 110, 1003.52, 500). The result must already be as long as the positions,
// since it is written by index.
static void transform(const std::vector<Float3>& positions, const Matrix& matrix, std::vector<Float4>& result)
{
    for (std::size_t i = 0; i < positions.size(); ++i) {
        const auto [x, y, z] = positions[i];
        Float4 clip;
        for (std::size_t j = 0; j < 4; ++j) clip[j] = x * matrix[0][j] + y * matrix[1][j] + z * matrix[2][j] + matrix[3][j];
        result[i] = {clip[0] / clip[3] * 160 + 160, clip[1] / -clip[3] * 110 + 110, clip[2] / clip[3] * 512 + 512, clip[3]};
    }
}

static void compare_vertices(RenderWorker& worker, const ShaderLibrary& library)
{
    std::vector<Float3> positions(vertexCount);
    // z stays between -500 and -451, so w is 451 to 500 and the division never meets zero.
    for (uint32_t i = 0; i < vertexCount; ++i) positions[i] = {float(i % 100), float(i % 77), float(i % 50) - 500};
    const Matrix identity{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
    const Matrix projection{{{1.2f, 0, 0, 0}, {0, 1.6f, 0, 0}, {0, 0, -1, -1}, {0, 0, -20, 0}}};
    // The same scale and offset as the numbers written out in transform. Change both together, or
    // the comparison at the end fails.
    const RSPViewport viewport{{160, 110, 512}, 0, {160, 110, 512}, 0};

    // What isn't looked at here is zero: there are no lights, no fog, no motion.
    const auto set = worker.device.createDescriptorSet(rspProcessSet);
    // Owns the buffers that the descriptor set refers to, so it has to live until the last
    // dispatch is done. Their order is that of the calls to bind.
    std::vector<std::unique_ptr<rhi::RenderBuffer>> buffers;
    const auto bind = [&](uint32_t binding, const void* data, std::size_t size) {
        buffers.push_back(worker.device.createBuffer({size, rhi::Heap::Upload, rhi::Storage}));
        // Cleared first, so that a binding without data reads as zeros.
        std::memset(buffers.back()->map(), 0, size);
        if (data) std::memcpy(buffers.back()->map(), data, size);
        set->setBuffer(binding, *buffers.back());
    };
    bind(1, positions.data(), vertexCount * sizeof(Float3));
    for (const uint32_t binding : {2u, 3u, 4u}) bind(binding, nullptr, vertexCount * sizeof(Float3));
    bind(5, nullptr, vertexCount * 4);
    for (uint32_t binding = 7; binding <= 12; ++binding) bind(binding, nullptr, vertexCount * 2);
    bind(13, &viewport, sizeof viewport);
    for (const uint32_t binding : {14u, 15u, 16u}) bind(binding, nullptr, 64);
    bind(17, &projection, sizeof projection);
    bind(18, &identity, sizeof identity);
    for (const uint32_t binding : {19u, 20u, 21u}) bind(binding, nullptr, vertexCount * sizeof(Float4));

    const double gpu = measure([&] {
        const RenderWorkerScope scope(worker);
        worker.list->setPipeline(*library.rspProcess);
        worker.list->setDescriptorSet(0, *set);
        worker.list->setPushConstants(RSPProcessCB{0, vertexCount, 0, 1});
        // Rounded up to whole groups of 64: 100,000 vertices take 1563 groups, the last of them
        // partly filled.
        worker.list->dispatch((vertexCount + 63) / 64);
    });
    std::vector<Float4> result(vertexCount);
    const double loop = measure([&] { transform(positions, projection, result); });
    // Buffer 17 is the one at binding 19, because binding 6 is left out and the list starts with
    // binding 1. Adding or moving a bind call above shifts this index. Vertex 777 is (77, 7,
    // -473), whose x on the screen is about 191.26.
    const float found = static_cast<const Float4*>(buffers[17]->map())[777][0];
    if (std::abs(found - result[777][0]) > 0.01f) give_up("wrong vertices");
    report("100,000 vertices on the GPU", gpu, "us", beside("in a loop, without light and fog", loop));
}

static void compare_shaders(rhi::RenderDevice& device, ShaderLibrary& library)
{
    RasterShaderCache cache(device, library, {});
    // Two textures, mixed and lit, then fog: as much as games usually want.
    const RenderParams state{0x262A04, 0x1F0C93FF, 0xC8112078, 0x182CF0, renderUsesTexel0 | renderUsesTexel1 | renderUpscale};
    // Done once outside the measurement; only create is timed.
    cache.findGeneral(state);
    const double own = measure([&] { cache.create(state); });
    // One setup is timed as a whole and shared out among its four pipelines: 8000 us would count
    // as 2000 us for each.
    constexpr double copiesInSetup = 4;
    const double plain = measure([&] { (void)library.setupMultisamplingPipelines(device, {}); }) / copiesInSetup;
    report("shader for a state", own / 1000, "ms", beside("one that copies texels", plain / 1000));
}

int main()
{
    const auto device = rhi::RenderDevice::create();
    if (!device) return 1;
    RenderWorker worker(*device);
    ShaderLibrary library(false);
    // Without a device or the library's pipelines the program ends with 1, before anything is
    // reported.
    if (!library.setup(*device, {})) return 1;
    compare_pictures(worker, library);
    compare_vertices(worker, library);
    compare_shaders(*device, library);
}
