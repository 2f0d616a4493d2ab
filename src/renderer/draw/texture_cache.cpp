#include "renderer/draw/texture_cache.h"

#include <algorithm>
#include <atomic>

namespace Vantor {

using rhi::TextureLayout;

uint64_t nextTextureId()
{
    static std::atomic<uint64_t> last = 0;
    return ++last;
}

void TextureCache::use(u64 hash, uint64_t workload)
{
    const auto entry = entries.find(hash);
    if (entry != entries.end()) entry->second.lastUsed = workload;
}

void TextureCache::add(Workload& workload)
{
    const std::lock_guard lock(mutex);
    for (TextureUpload& upload : workload.textureUploads) {
        entries.insert_or_assign(upload.hash, Entry{nullptr, workload.id, workload.id});
        waiting.push_back(std::move(upload));
    }
    workload.textureUploads.clear();
    for (const DrawCallTile& tile : workload.drawCallTiles)
        if (!tile.usesTileCopy) use(tile.hash, workload.id);
    for (const FramebufferPair& pair : workload.framebufferPairs)
        for (const FramebufferOperation& operation : pair.startOperations)
            if (const auto* const reading = std::get_if<Reinterpretation>(&operation)) use(reading->paletteHash, workload.id);
}

std::vector<u64> TextureCache::evict(uint64_t workload)
{
    const std::lock_guard lock(mutex);
    std::vector<u64> evicted;
    std::erase_if(entries, [&](const auto& pair) {
        const auto& [hash, entry] = pair;
        const uint64_t patience = std::clamp<uint64_t>(entry.lastUsed - entry.created, 8, 128);
        const bool isOld = workload > entry.lastUsed && workload - entry.lastUsed >= patience;
        if (isOld) evicted.push_back(hash);
        return isOld;
    });
    return evicted;
}

std::unique_ptr<rhi::RenderTexture> TextureCache::createTmem(std::span<const u8> bytes)
{
    const uint32_t size = uint32_t(bytes.size());
    auto texture = worker.device.createTexture({.width = size, .format = rhi::Format::R8_UINT, .dimension = 1});
    const std::shared_ptr<rhi::RenderBuffer> buffer = worker.device.createBuffer({size, rhi::Heap::Upload});
    if (!texture || !buffer) return nullptr;
    std::ranges::copy(bytes, static_cast<u8*>(buffer->map()));
    worker.list->barrier(*texture, TextureLayout::CopyDestination, rhi::Copy);
    worker.list->copyToTexture(*texture, {*buffer, 0, size, 1, size});
    worker.list->barrier(*texture, TextureLayout::ShaderRead, rhi::Compute);
    worker.keep(buffer);
    return texture;
}

std::unique_ptr<rhi::RenderTexture> TextureCache::decode(const TextureUpload& upload)
{
    const std::shared_ptr<rhi::RenderTexture> tmem = createTmem(upload.tmem);
    const std::shared_ptr<rhi::RenderDescriptorSet> set = worker.device.createDescriptorSet(textureDecodeSet);
    auto colors = worker.device.createTexture({upload.width, upload.height, rhi::Format::R8G8B8A8_UNORM, rhi::StorageTexture});
    if (!tmem || !set || !colors) return nullptr;
    set->setTexture(bindSource, *tmem);
    set->setTexture(bindResult, *colors, TextureLayout::General);

    rhi::RenderCommandList& list = *worker.list;
    const TileDescriptor& tile = upload.tile;
    list.barrier(*colors, TextureLayout::General, rhi::Compute);
    list.setPipeline(*library.textureDecode);
    list.setDescriptorSet(0, *set);
    list.setPushConstants(TextureDecodeCB{
        {upload.width, upload.height}, tile.fmt, tile.siz, tile.tmem * 8u, tile.line * 8u, upload.tlut, tile.palette});
    list.dispatch((upload.width + 7u) / 8, (upload.height + 7u) / 8);
    list.barrier(*colors, TextureLayout::ShaderRead, rhi::Graphics | rhi::Compute);
    worker.keep(tmem);
    worker.keep(set);
    return colors;
}

void TextureCache::upload()
{
    const std::lock_guard lock(mutex);
    if (waiting.empty() || !worker.list) return;
    worker.wait();
    worker.list->begin();
    for (TextureUpload& upload : waiting) {
        const auto entry = entries.find(upload.hash);
        if (entry == entries.end()) continue;
        const auto texture = std::make_shared<Texture>();
        if (upload.decode) {
            texture->colors = decode(upload);
        } else if (!upload.tmem.empty()) {
            texture->tmem = createTmem(upload.tmem);
            texture->bytes = std::move(upload.tmem);
        }
        worker.keep(texture);
        entry->second.texture = texture;
    }
    waiting.clear();
    worker.execute();
}

std::shared_ptr<const Texture> TextureCache::find(u64 hash) const
{
    const std::lock_guard lock(mutex);
    const auto entry = entries.find(hash);
    return entry == entries.end() ? nullptr : entry->second.texture;
}

}
