#include "renderer/present/pictures/picture_copy.h"

#include <cmath>

namespace Vantor {

void PictureCopy::record(RenderWorker& worker, rhi::RenderTexture& texture, const Float2& scale, const VI& vi,
                         uint32_t lineOffset)
{
    const bool has16Bits = texture.format == rhi::Format::R16G16B16A16_UNORM;
    const uint32_t pixelBytes = has16Bits ? 8 : 4;
    const auto scaled = [&](std::size_t axis, uint32_t size, uint32_t most) {
        return std::min(uint32_t(std::lround(float(size) * scale[axis])), most);
    };
    const VI::Size shown = vi.resolution();
    const uint32_t top = scaled(1, lineOffset, texture.height);
    const uint32_t width = scaled(0, shown.width, texture.width), height = scaled(1, shown.height, texture.height - top);
    const uint64_t size = uint64_t(width) * height * pixelBytes;
    if (size && (!buffer || buffer->size < size)) buffer = worker.device.createBuffer({size, rhi::Heap::Readback});
    if (!size || !buffer) return;
    worker.list->barrier(texture, rhi::TextureLayout::CopySource, rhi::Copy);
    worker.list->copyToBuffer({*buffer, 0, width, height, width}, texture, 0, int32_t(top));
    picture = {static_cast<const u8*>(buffer->map()), width, height, width * pixelBytes, has16Bits, 0, 0, 0, 0};
}

void PictureCopy::tell(FrameWatcher& watcher, const Present& present, const ShownFrame& frame)
{
    if (!picture) return;
    picture->present = present.id;
    picture->index = frame.index;
    picture->count = frame.count;
    picture->workload = frame.workload;
    watcher.noteShown(*picture);
}

}
