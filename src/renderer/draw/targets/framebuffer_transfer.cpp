/*
 * Carries rows of pixels both ways through one GPU buffer, known, which mirrors the image's memory
 * from its first row on. An upload decodes new bytes into textures with a compute shader, can
 * count how many pixels differ from known, and then copies the bytes over it. A readback encodes
 * the render target into known and copies the rows on to a buffer that the CPU can read. Since
 * both leave known up to date, a later upload can tell what has changed in memory since.
 */
#include "renderer/draw/targets/framebuffer_transfer.h"

#include <algorithm>
#include <cstring>

namespace Vantor {

using rhi::BufferAccess;
using rhi::TextureLayout;

std::vector<u8> toConsoleOrder(std::span<const u8> memory)
{
    std::vector<u8> bytes(memory.size());
    // i ^ 3 mirrors the index within its word: bytes 0, 1, 2, 3 come from 3, 2, 1, 0, so 44 33 22
    // 11 becomes 11 22 33 44. The memory must therefore begin at a word. Of 6 bytes only the first
    // 4 are converted, and the rest stay zero.
    for (std::size_t i = 0; i < bytes.size() / 4 * 4; ++i) bytes[i] = memory[i ^ 3];
    return bytes;
}

// Shaders read whole words.
static u64 roomFor(u64 size) { return (size + 3) / 4 * 4; }

// Pixels that nobody has seen yet count as zeros.
bool FramebufferTransfer::makeRoom(RenderWorker& worker, u64 size)
{
    // The buffer only grows, so rows from earlier transfers survive a smaller one.
    if (known && size <= known->size) return true;
    std::shared_ptr<rhi::RenderBuffer> larger = worker.device.createBuffer({roomFor(size), rhi::Heap::Device, rhi::Storage});
    if (!larger) return false;
    worker.list->barrier(*larger, BufferAccess::Write, rhi::Copy);
    worker.list->fillBuffer(*larger, 0);
    if (known) {
        worker.list->barrier(*known, BufferAccess::Read, rhi::Copy);
        // The fill and the copy both write to the larger buffer. Without this second barrier the
        // zeros could land after the old pixels and wipe them out.
        worker.list->barrier(*larger, BufferAccess::Write, rhi::Copy);
        worker.list->copyBuffer(*larger, 0, *known, 0, known->size);
        worker.keep(std::move(known));
    }
    known = std::move(larger);
    return true;
}

u32 FramebufferTransfer::countChanges(RenderWorker& worker, const std::shared_ptr<rhi::RenderBuffer>& count)
{
    const auto result = worker.device.createBuffer({4, rhi::Heap::Readback});
    if (!result) return ~0u;  // all of them, for all that is known
    worker.list->barrier(*count, BufferAccess::Read, rhi::Copy);
    worker.list->copyBuffer(*result, 0, *count, 0, 4);
    // The number is only in mapped memory after the GPU has run the list. As the list begins anew,
    // whatever the caller had bound is gone, and it has to bind again before it draws or
    // dispatches.
    worker.execute();
    worker.wait();
    worker.list->begin();
    u32 value;
    std::memcpy(&value, result->map(), 4);
    return value;
}

u32 FramebufferTransfer::upload(RenderWorker& worker, const ShaderLibrary& library, PooledTextures& changes,
                                const PixelRows& rows, std::span<const u8> pixels, bool countsChanges)
{
    if (rows.bytes() == 0 || rows.bytes() > pixels.size()) return 0;
    const u32 height = rows.end - rows.first, everything = rows.width * height;
    // This must be settled before makeRoom, which creates known: an image that was never seen
    // would otherwise be compared with zeros.
    const bool compares = countsChanges && known;

    const std::shared_ptr<rhi::RenderBuffer> fresh =
        worker.device.createBuffer({roomFor(rows.bytes()), rhi::Heap::Upload, rhi::Storage});
    const std::shared_ptr<rhi::RenderBuffer> count = worker.device.createBuffer({4, rhi::Heap::Device, rhi::Storage});
    const std::shared_ptr<rhi::RenderDescriptorSet> set = worker.device.createDescriptorSet(framebufferUploadSet);
    // The room is counted from row 0, not from rows.first. Rows 10 to 20 of a picture 320 wide
    // with siz 2 have 640 bytes each, so they start at 6400 and need 12800.
    if (!fresh || !count || !set || !makeRoom(worker, rows.offset() + rows.bytes())) return 0;
    std::memcpy(fresh->map(), pixels.data(), rows.bytes());
    set->setBuffer(bindNewPixels, *fresh);
    // Bound only after makeRoom, which may have put another buffer in its place.
    set->setBuffer(bindOldPixels, *known);
    set->setBuffer(bindChangedCount, *count);

    rhi::RenderCommandList& list = *worker.list;
    list.barrier(*count, BufferAccess::Write, rhi::Copy);
    // A new buffer has undefined content, and the shader adds to this count.
    list.fillBuffer(*count, 0);
    list.barrier(*count, BufferAccess::Write, rhi::Compute);
    list.barrier(*known, BufferAccess::Read, rhi::Compute);
    for (rhi::RenderTexture* const texture : {changes.values.get(), changes.changes.get()})
        list.barrier(*texture, TextureLayout::General, rhi::Compute);
    list.setPipeline(compares ? *library.fbUploadCompare : *library.fbUpload);
    list.setDescriptorSet(0, *set);
    list.setDescriptorSet(1, *changes.writeSet);
    list.setPushConstants(FbCommonCB{{0, rows.first}, {rows.width, height}, rows.fmt, rows.siz, 0, 0, library.usesHDR});
    list.dispatch((rows.width + 7) / 8, (height + 7) / 8);
    for (rhi::RenderTexture* const texture : {changes.values.get(), changes.changes.get()})
        list.barrier(*texture, TextureLayout::ShaderRead, rhi::AllStages);

    // The shader compares with the old pixels, so the new ones may only replace them once it is
    // done. This barrier makes the copy wait.
    list.barrier(*known, BufferAccess::Write, rhi::Copy);
    list.copyBuffer(*known, rows.offset(), *fresh, 0, rows.bytes());
    worker.keep(fresh);
    worker.keep(count);
    worker.keep(set);
    // The worker shares known, so the buffer outlasts this object if that goes before the list has
    // run.
    worker.keep(known);
    // The minimum also turns the ~0u of a failed count into the real number of pixels, such as
    // 76800 for 320x240.
    return compares ? std::min(countChanges(worker, count), everything) : everything;
}

std::unique_ptr<rhi::RenderBuffer> FramebufferTransfer::recordReadback(RenderWorker& worker, const ShaderLibrary& library,
                                                                       RenderTarget& target, const PixelRows& rows,
                                                                       const Dither& dither)
{
    if (target.isEmpty() || rows.bytes() == 0) return nullptr;
    const std::shared_ptr<rhi::RenderDescriptorSet> set = worker.device.createDescriptorSet(framebufferReadbackSet);
    auto result = worker.device.createBuffer({rows.bytes(), rhi::Heap::Readback});
    if (!set || !result || !makeRoom(worker, rows.offset() + rows.bytes())) return nullptr;
    set->setBuffer(bindReadbackPixels, *known);

    target.resolve(worker, library);
    const bool isDepth = rows.fmt == Depth;
    // After resolve, colors have one sample per pixel. Depth has no resolved texture, so with
    // multisampling its shader must read the samples themselves.
    const auto& pipeline = !isDepth                   ? library.fbReadbackColor
                           : target.sampleCount() > 1 ? library.fbReadbackDepthMS
                                                      : library.fbReadbackDepth;
    rhi::RenderCommandList& list = *worker.list;
    list.barrier(*target.readTexture(), TextureLayout::ShaderRead, rhi::Compute);
    list.barrier(*known, BufferAccess::Write, rhi::Compute);
    list.setPipeline(*pipeline);
    list.setDescriptorSet(0, *set);
    list.setDescriptorSet(1, target.readSet());
    list.setPushConstants(FbCommonCB{{0, rows.first},
                                     {rows.width, rows.end - rows.first},
                                     rows.fmt,
                                     rows.siz,
                                     dither.pattern,
                                     dither.seed,
                                     library.usesHDR});
    list.dispatch((rows.width + 7) / 8, (rows.end - rows.first + 7) / 8);
    list.barrier(*known, BufferAccess::Read, rhi::Copy);
    // The result begins with rows.first at byte 0, while known has that row at its offset.
    list.copyBuffer(*result, 0, *known, rows.offset(), rows.bytes());
    worker.keep(set);
    worker.keep(known);
    return result;
}

}
