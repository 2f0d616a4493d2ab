// What the renderer has drawn, for tests to look at.
#pragma once

#include "renderer/draw/workload_renderer.h"

#include <cstring>
#include <fstream>

namespace Vantor {

using Color = std::array<u8, 4>;

// Colours of a render target in ordinary memory, row after row without gaps, so pixel (x, y) is at
// y * width + x. download() resolves a target, has the GPU copy it into a buffer and then copies
// that into colors.
struct Pixels {
    uint32_t width, height;
    std::vector<Color> colors;

    const Color& at(uint32_t x, uint32_t y) const { return colors.at(y * width + x); }

    // For people to look at.
    void save(const std::string& path) const
    {
        std::ofstream file(path, std::ios::binary);
        file << "P6 " << width << ' ' << height << " 255\n";
        // The format has no alpha, so three of the four bytes go out.
        for (const Color& color : colors) file.write(reinterpret_cast<const char*>(color.data()), 3);
    }
};

inline Pixels download(RenderResources& resources, RenderTarget& target)
{
    RenderWorker worker(resources.device);
    rhi::RenderTexture& texture = *target.readTexture();
    const auto copy = resources.device.createBuffer({texture.width * texture.height * 4, rhi::Heap::Readback});
    {
        const RenderWorkerScope scope(worker);
        target.resolve(worker, resources.library);
        worker.list->barrier(texture, rhi::TextureLayout::CopySource, rhi::Copy);
        worker.list->copyToBuffer({*copy, 0, texture.width, texture.height, texture.width}, texture);
    }
    Pixels pixels{texture.width, texture.height, {}};
    pixels.colors.resize(texture.width * texture.height);
    // The scope above has to end before this, as the copy is only recorded there. Both sides have
    // four bytes for each pixel.
    std::memcpy(pixels.colors.data(), copy->map(), copy->size);
    return pixels;
}

}
