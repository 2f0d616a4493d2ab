/*
 * Lends out pairs of textures, one for values and one for the mask of changes, with the descriptor
 * sets to write and to read them. An entry is made when no free one fits, and is lent again once
 * its inUse is cleared.
 */
#include "renderer/draw/targets/resource_pool.h"

#include "renderer/record/framebuffers/picture_sizes.h"

#include <algorithm>

namespace Vantor {

static bool create(rhi::RenderDevice& device, PooledTextures& entry, bool usesHDR)
{
    const rhi::Format format = entry.isDepth ? rhi::Format::R32_FLOAT : colorBufferFormat(usesHDR);
    entry.values = device.createTexture({entry.width, entry.height, format, rhi::StorageTexture});
    entry.changes = device.createTexture({entry.width, entry.height, rhi::Format::R8_UINT, rhi::StorageTexture});
    entry.drawSet = device.createDescriptorSet(changesDrawSet);
    entry.writeSet = device.createDescriptorSet(changesWriteSet);
    if (!entry.values || !entry.changes || !entry.drawSet || !entry.writeSet) return false;
    // Colours and depths are bound to the same texture, so no binding stays empty whichever kind
    // the entry is.
    for (const u32 binding : {bindChangedColors, bindChangedDepths, bindChangeMask}) {
        const rhi::RenderTexture& texture = binding == bindChangeMask ? *entry.changes : *entry.values;
        entry.drawSet->setTexture(binding, texture);
        entry.writeSet->setTexture(binding, texture, rhi::TextureLayout::General);
    }
    return true;
}

PooledTextures* ResourcePool::getTextures(rhi::RenderDevice& device, bool isDepth, u32 width, u32 height, bool usesHDR)
{
    // The entry can differ in size from what was asked, so WrittenPixels notes the wanted size
    // beside it.
    width = roundUpTexture(width);
    height = roundUpTexture(height);
    auto entry = std::ranges::find_if(entries, [&](const PooledTextures& other) {
        return !other.inUse && other.isDepth == isDepth && other.width == width && other.height == height;
    });
    if (entry == entries.end()) {
        // Entries are never removed, so this id is new.
        PooledTextures fresh{entries.size() + 1, isDepth, width, height, {}, {}, {}, {}};
        if (!create(device, fresh, usesHDR)) return nullptr;
        // A deque that grows at its end leaves pointers to older entries valid.
        entry = entries.insert(entries.end(), std::move(fresh));
    }
    entry->inUse = true;
    return &*entry;
}

void ResourcePool::resetUsage()
{
    for (PooledTextures& entry : entries) entry.inUse = false;
}

}
