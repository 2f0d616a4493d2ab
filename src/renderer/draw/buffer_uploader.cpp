/*
 * Moves arrays in two steps: submit copies the new elements into mapped memory, and record then
 * puts the copies to the device's buffers on a command list. Elements keep their offsets in both
 * buffers, so those before begin must have arrived with earlier uploads. The source data is read
 * only in submit, but the targets must last until record.
 */
#include "renderer/draw/buffer_uploader.h"

#include <cstring>

namespace Vantor {

static bool makeRoom(rhi::RenderDevice& device, BufferUploader::Upload& upload)
{
    BufferPair& pair = *upload.target;
    const u64 size = upload.end * upload.stride;
    if (pair.uploadBuffer && pair.deviceBuffer && size <= pair.deviceBuffer->size) return true;
    // New buffers hold nothing, so everything is copied again from element 0. The data must
    // therefore reach back to the first element, not just to the new ones.
    upload.begin = 0;
    pair.uploadBuffer = device.createBuffer({capacityFor(size), rhi::Heap::Upload});
    pair.deviceBuffer = device.createBuffer({capacityFor(size), rhi::Heap::Device, upload.usage});
    return pair.uploadBuffer && pair.deviceBuffer;
}

bool BufferUploader::submit(rhi::RenderDevice& device, std::vector<Upload> uploads)
{
    batch = std::move(uploads);
    for (Upload& upload : batch) {
        if (!makeRoom(device, upload)) {
            // A record after a failure then copies nothing.
            batch.clear();
            return false;
        }
        const u64 start = upload.begin * upload.stride, end = upload.end * upload.stride;
        if (start < end)
            std::memcpy(static_cast<std::byte*>(upload.target->uploadBuffer->map()) + start,
                        static_cast<const std::byte*>(upload.data) + start, end - start);
    }
    // Uploads without new elements leave only now, after their buffers were made.
    std::erase_if(batch, [](const Upload& upload) { return upload.begin >= upload.end; });
    return true;
}

void BufferUploader::record(rhi::RenderCommandList& list) const
{
    for (const Upload& upload : batch) list.barrier(*upload.target->deviceBuffer, rhi::BufferAccess::Write, rhi::Copy);
    for (const Upload& upload : batch) {
        const u64 start = upload.begin * upload.stride;
        list.copyBuffer(*upload.target->deviceBuffer, start, *upload.target->uploadBuffer, start,
                        upload.end * upload.stride - start);
    }
    for (const Upload& upload : batch) list.barrier(*upload.target->deviceBuffer, rhi::BufferAccess::Read, rhi::AllStages);
}

}
