#include "renderer/present/pictures/picture_copy.h"

#include <cmath>

namespace Vantor {

void PictureCopy::record(RenderWorker& worker, rhi::RenderTexture& texture, const Float2& scale, const VI& vi, u32 lineOffset)
{
    const bool has16Bits = texture.format == rhi::Format::R16G16B16A16_UNORM;
    const u32 pixelBytes = has16Bits ? 8 : 4;
    const auto scaled = [&](std::size_t axis, u32 size, u32 most) {
        return std::min(u32(std::lround(float(size) * scale[axis])), most);
    };
    const VI::Size shown = vi.resolution();
    const u32 top = scaled(1, lineOffset, texture.height);
    const u32 width = scaled(0, shown.width, texture.width), height = scaled(1, shown.height, texture.height - top);
    const u64 size = u64(width) * height * pixelBytes;
    if (size && (!buffer || buffer->size < size)) buffer = worker.device.createBuffer({size, rhi::Heap::Readback});
    if (!size || !buffer) return;
    worker.list->barrier(texture, rhi::TextureLayout::CopySource, rhi::Copy);
    worker.list->copyToBuffer({*buffer, 0, width, height, width}, texture, 0, s32(top));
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
