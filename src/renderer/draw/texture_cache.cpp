/*
 * Turns the texture data that a workload brings into GPU textures on a thread of its own. add
 * stores the sources under their hashes and raises requested; run wakes up, collects the entries
 * without a texture, has upload record and submit them as one batch, and then sets uploaded.
 * waitForUploads compares these two counters. The mutex guards the entries and the counters, and
 * is released while a batch is made, so entries may come and go meanwhile.
 */
#include "renderer/draw/texture_cache.h"

#include "base/threads.h"

#include <algorithm>
#include <atomic>

namespace Vantor {

using rhi::TextureLayout;

// For GPU debuggers.
static std::atomic<u64> tmem_count = 0, colors_count = 0;

// Members are built in the order of their declaration. The thread therefore starts after the
// mutex, the entries and the worker, but before replacements, which run must not touch. On
// destruction the thread is joined before what it uses goes away.
TextureCache::TextureCache(rhi::RenderDevice& device, const ShaderLibrary& library)
    : library(library), worker(device), thread([this](const std::stop_token& stop) { run(stop); }), replacements(device)
{}

// The caller holds the mutex. A hash without an entry is ignored.
void TextureCache::use(u64 hash, u64 workload)
{
    const auto entry = entries.find(hash);
    if (entry != entries.end()) entry->second.lastUsed = workload;
}

std::vector<TextureUpload> TextureCache::sources() const
{
    const std::lock_guard lock(mutex);
    std::vector<TextureUpload> uploads;
    for (const auto& [hash, entry] : entries) uploads.push_back(*entry.source);
    return uploads;
}

void TextureCache::add(std::vector<TextureUpload> uploads, u64 workload)
{
    if (uploads.empty()) return;
    const std::lock_guard lock(mutex);
    for (TextureUpload& upload : uploads) {
        const auto source = std::make_shared<const TextureUpload>(std::move(upload));
        // A hash that is already known gets a new entry without a texture, so it is uploaded again
        // and its age starts anew.
        entries.insert_or_assign(source->hash, Entry{source, nullptr, workload, workload});
    }
    ++requested;
    // The upload thread and those in waitForUploads share this condition, so waking just one could
    // wake the wrong one.
    changed.notify_all();
}

void TextureCache::add(Workload& workload)
{
    // This comes before the lock, since the other add takes the same mutex, which can't be locked
    // twice. It also puts new textures into the map before their use is noted.
    add(std::exchange(workload.textureUploads, {}), workload.id);
    const std::lock_guard lock(mutex);
    // The hash of a tile copy names a framebuffer copy, not an entry here.
    for (const DrawCallTile& tile : workload.drawCallTiles)
        if (!tile.usesTileCopy) use(tile.hash, workload.id);
    for (const FramebufferPair& pair : workload.framebufferPairs)
        for (const FramebufferOperation& operation : pair.startOperations)
            if (const auto* const reading = std::get_if<Reinterpretation>(&operation)) use(reading->paletteHash, workload.id);
}

std::vector<u64> TextureCache::evict(u64 workload, std::span<const u64> undrawn)
{
    replacements.evict(workload);
    const std::lock_guard lock(mutex);
    std::vector<u64> evicted;
    std::erase_if(entries, [&](const auto& pair) {
        const Entry& entry = pair.second;
        // An undrawn workload between the first and the last known use may sample the texture,
        // even if a newer one doesn't.
        const auto mayNeedIt = [&](u64 older) { return entry.created <= older && older <= entry.lastUsed; };
        if (std::ranges::any_of(undrawn, mayNeedIt)) return false;
        // Used from workload 100 to 150, a texture is kept for 50 more and goes at 200. Used from
        // 100 to 103, it gets the least patience, 8, and goes at 111.
        const u64 patience = std::clamp<u64>(entry.lastUsed - entry.created, 8, 128);
        // The first comparison keeps the unsigned subtraction from wrapping when the last use is
        // newer than this workload.
        const bool isOld = workload > entry.lastUsed && workload - entry.lastUsed >= patience;
        if (isOld) evicted.push_back(pair.first);
        return isOld;
    });
    return evicted;
}

std::unique_ptr<rhi::RenderTexture> TextureCache::createTmem(std::span<const u8> bytes)
{
    const u32 size = u32(bytes.size());
    auto texture = worker.device.createTexture({.width = size, .format = rhi::Format::R8_UINT, .dimension = 1});
    const std::shared_ptr<rhi::RenderBuffer> buffer = worker.device.createBuffer({size, rhi::Heap::Upload});
    if (!texture || !buffer) return nullptr;
    texture->setName("Texture Cache TMEM #" + std::to_string(tmem_count++));
    std::ranges::copy(bytes, static_cast<u8*>(buffer->map()));
    worker.list->barrier(*texture, TextureLayout::CopyDestination, rhi::Copy);
    worker.list->copyToTexture(*texture, {*buffer, 0, size, 1, size});
    worker.list->barrier(*texture, TextureLayout::ShaderRead, rhi::Compute);
    // The list has only recorded the copy, so the buffer must outlive this method.
    worker.keep(buffer);
    return texture;
}

std::unique_ptr<rhi::RenderTexture> TextureCache::decode(const TextureUpload& upload)
{
    const std::shared_ptr<rhi::RenderTexture> tmem = createTmem(upload.tmem);
    worker.keep(tmem);
    const std::shared_ptr<rhi::RenderDescriptorSet> set = worker.device.createDescriptorSet(textureDecodeSet);
    auto colors = worker.device.createTexture({upload.width, upload.height, rhi::Format::R8G8B8A8_UNORM, rhi::StorageTexture});
    if (!tmem || !set || !colors) return nullptr;
    colors->setName("Texture Cache RGBA32 #" + std::to_string(colors_count++));
    set->setTexture(bindSource, *tmem);
    set->setTexture(bindResult, *colors, TextureLayout::General);

    rhi::RenderCommandList& list = *worker.list;
    const TileDescriptor& tile = upload.tile;
    list.barrier(*colors, TextureLayout::General, rhi::Compute);
    list.setPipeline(*library.textureDecode);
    list.setDescriptorSet(0, *set);
    list.setPushConstants(TextureDecodeCB{
        {upload.width, upload.height}, tile.fmt, tile.siz, tile.tmem * 8u, tile.line * 8u, upload.tlut, tile.palette});
    // Rounds up, so that a partly filled group at the edge is run too: a width of 33 takes 5
    // groups.
    list.dispatch((upload.width + 7u) / 8, (upload.height + 7u) / 8);
    list.barrier(*colors, TextureLayout::ShaderRead, rhi::Graphics | rhi::Compute);
    worker.keep(set);
    return colors;
}

void TextureCache::upload(std::span<Entry> batch)
{
    if (!worker.list) return;
    // The list and what it keeps are used again for each batch, so the one before must be
    // finished.
    worker.wait();
    worker.list->begin();
    for (Entry& entry : batch) {
        const TextureUpload& source = *entry.source;
        const auto texture = std::make_shared<Texture>();
        if (source.decode) {
            texture->colors = decode(source);
        } else if (!source.tmem.empty()) {
            texture->tmem = createTmem(source.tmem);
            // The bytes stay on the CPU as well, because TileTextures copies them into its
            // tmemPool for tiles that read raw TMEM.
            texture->bytes = source.tmem;
        }
        worker.keep(texture);
        // Set even when decoding failed. Such a texture has no colors, and run doesn't try it
        // again.
        entry.texture = texture;
    }
    worker.execute();
}

void TextureCache::run(const std::stop_token& stop)
{
    base::name_thread("Vantor Texture");
    for (std::unique_lock lock(mutex); changed.wait(lock, stop, [this] { return uploaded < requested; });) {
        // Read under the same lock as the entries. If an add makes requested 4 while a batch for 3
        // is uploaded, uploaded becomes 3 and the loop runs once more.
        const u64 request = requested;
        std::vector<Entry> batch;
        for (const auto& [hash, entry] : entries)
            if (!entry.texture) batch.push_back(entry);
        lock.unlock();
        upload(batch);
        lock.lock();
        for (const Entry& made : batch)
            if (const auto entry = entries.find(made.source->hash); entry != entries.end())
                entry->second.texture = made.texture;
        uploaded = request;
        changed.notify_all();
    }
}

void TextureCache::waitForUploads()
{
    std::unique_lock lock(mutex);
    // The count is taken once, at the call, so textures that are added later don't prolong the
    // wait.
    changed.wait(lock, [this, request = requested] { return uploaded >= request; });
}

std::shared_ptr<const Texture> TextureCache::find(u64 hash) const
{
    const std::lock_guard lock(mutex);
    const auto entry = entries.find(hash);
    // Also null while the entry still waits for its upload.
    return entry == entries.end() ? nullptr : entry->second.texture;
}

std::shared_ptr<const TextureUpload> TextureCache::findSource(u64 hash) const
{
    const std::lock_guard lock(mutex);
    const auto entry = entries.find(hash);
    return entry == entries.end() ? nullptr : entry->second.source;
}

}
