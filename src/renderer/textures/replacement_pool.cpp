#include "renderer/textures/replacement_pool.h"

#include "base/log.h"
#include "base/threads.h"
#include "renderer/textures/low_mip_cache.h"

#include <ranges>
#include <set>

namespace Vantor {

using Clock = std::chrono::steady_clock;

namespace {

// Brings pictures to the GPU. They may be sampled once it has ended.
class Uploader {
    rhi::RenderDevice& device;
    const std::unique_ptr<rhi::RenderCommandList> list;
    std::vector<std::unique_ptr<rhi::RenderBuffer>> buffers;

public:
    explicit Uploader(rhi::RenderDevice& device) : device(device), list(device.createCommandList())
    {
        if (list) list->begin();
    }
    ~Uploader()
    {
        if (!list) return;
        list->end();
        list->execute();
        list->wait();
    }

    // Null when the GPU can't take it.
    std::shared_ptr<const Texture> add(const rhi::Image& image)
    {
        if (!list) return nullptr;
        const auto texture = std::make_shared<Texture>();
        std::unique_ptr<rhi::RenderBuffer>& upload = buffers.emplace_back();
        texture->colors = rhi::createTexture(device, *list, image, upload);
        if (!texture->colors) return nullptr;
        texture->mipmaps = image.mipLevels;
        texture->memorySize = upload->size;  // where the file has no alpha, more than its texels
        return texture;
    }
};

}

static std::shared_ptr<const Texture> loadTexture(rhi::RenderDevice& device, const FileSystem& files, const std::string& path)
try {
    const auto file = files.load(path);
    const std::optional<rhi::Image> image = file ? rhi::readImage(*file) : std::nullopt;
    return image ? Uploader(device).add(*image) : nullptr;
} catch (const std::bad_alloc&) {
    return nullptr;
}

static u64 sizeOf(const std::shared_ptr<const Texture>& texture) { return texture ? texture->memorySize : 0; }

ReplacementPool::Pictures ReplacementPool::uploadLowMips(const std::shared_ptr<const FileSystem>& files)
{
    const auto file = files->load(lowMipCacheName);
    if (!file) return {};
    const std::optional<LowMips> images = readLowMipCache(*file);
    if (!images) {
        base::log("Failed to load low mip cache.");
        return {};
    }
    Pictures made;
    u64 size = 0;
    {
        Uploader uploader(device);
        for (const auto& [path, image] : *images) {
            const auto& picture = made[path] = std::make_shared<Picture>(files, path);
            picture->lowMip = uploader.add(image);
            size += sizeOf(picture->lowMip);
        }
    }
    const Lock lock(mutex);
    cached += size;
    return made;
}

// A later pack wins.
ReplacementPool::Choices ReplacementPool::merge(const PackSet& next)
{
    Choices merged;
    for (const auto& pack : next.packs() | std::views::reverse)
        for (const auto& [hash, resolved] : pack->resolved) {
            if (merged.contains(hash)) continue;
            std::shared_ptr<Picture>& picture = pictures.at(pack->files.get())[resolved.path];
            if (!picture) picture = std::make_shared<Picture>(pack->files, resolved.path);
            merged[hash] = {picture, resolved.operation, resolved.shift == ReplacementShift::Half};
        }
    return merged;
}

// A pack that was read anew may have most of its pictures still.
void ReplacementPool::keepUnchanged(const TexturePack& before, const TexturePack& now)
{
    const Pictures& known = pictures.at(before.files.get());
    for (const auto& [path, kept] : pictures.at(now.files.get())) {
        const auto found = known.find(path);
        if (found == known.end()) continue;
        Picture& old = *found->second;
        if (!old.texture || !old.stamp || old.stamp != now.files->stampOf(path)) continue;
        kept->state = std::exchange(old.state, Picture::Absent);
        kept->texture = std::exchange(old.texture, nullptr);
        kept->stamp = old.stamp;
        kept->lastUsed = old.lastUsed;
        loaded.push_back(kept);
    }
}

// What a worker is still loading for a pack that leaves is thrown away when it comes.
void ReplacementPool::dropOthers(const PackSet& next)
{
    std::set<const FileSystem*> staying;
    for (const auto& pack : next.packs()) staying.insert(pack->files.get());
    for (auto& [files, ofPack] : pictures)
        for (auto& [path, picture] : ofPack) {
            picture->isPreloaded = false;
            if (staying.contains(files)) continue;
            unload(*picture);
            cached -= sizeOf(picture->lowMip);
            picture->state = Picture::Unusable;
        }
    std::erase_if(pictures, [&](const auto& ofPack) { return !staying.contains(ofPack.first); });
    forgetUnloaded();
}

void ReplacementPool::setPacks(const PackSet& next)
{
    for (const auto& pack : next.packs())
        if (!pictures.contains(pack->files.get())) pictures[pack->files.get()] = uploadLowMips(pack->files);
    Choices merged = merge(next);

    Lock lock(mutex);
    for (const auto& before : packs.packs())
        for (const auto& pack : next.packs())
            if (before->source == pack->source && before->files != pack->files) keepUnchanged(*before, *pack);
    dropOthers(next);
    packs = next;
    choices = std::move(merged);
    loadTime = {};
    loadCount = 0;

    std::vector<std::shared_ptr<Picture>> preloads;
    for (const auto& [hash, choice] : choices)
        if (choice.operation == ReplacementOperation::Preload) preloads.push_back(choice.picture);
    for (const auto& picture : preloads) {
        picture->isPreloaded = true;
        request(picture);
    }
    for (const auto& picture : preloads)
        arrived.wait(lock, [&] { return picture->state != Picture::Queued && picture->state != Picture::Loading; });
}

void ReplacementPool::request(const std::shared_ptr<Picture>& picture)
{
    if (picture->state != Picture::Absent) return;
    picture->state = Picture::Queued;
    requests.push_back(picture);
    requested.notify_one();
    static const std::size_t workerCount = std::max(std::thread::hardware_concurrency() / 4, 1u);
    while (workers.size() < workerCount) workers.emplace_back([this](const std::stop_token& stop) { stream(stop); });
}

void ReplacementPool::load(const std::shared_ptr<Picture>& picture, Lock& lock)
{
    picture->state = Picture::Loading;
    lock.unlock();
    const Clock::time_point start = Clock::now();
    const std::optional<u64> stamp = picture->files->stampOf(picture->path);
    const std::shared_ptr<const Texture> texture = loadTexture(device, *picture->files, picture->path);
    lock.lock();
    loadTime += std::chrono::duration_cast<std::chrono::microseconds>(Clock::now() - start);
    ++loadCount;
    arrived.notify_all();
    if (picture->state != Picture::Loading) return;  // its pack has left
    picture->state = texture ? Picture::Loaded : Picture::Unusable;
    if (!texture) return;
    picture->texture = texture;
    picture->stamp = stamp;
    cached += sizeOf(texture);
    loaded.push_back(picture);
}

void ReplacementPool::unload(Picture& picture)
{
    cached -= sizeOf(picture.texture);
    picture.texture.reset();
    picture.state = Picture::Absent;
}

void ReplacementPool::forgetUnloaded()
{
    std::erase_if(loaded, [](const auto& picture) { return !picture->texture; });
}

void ReplacementPool::stream(const std::stop_token& stop)
{
    base::name_thread("Vantor Stream");
    base::lower_priority(base::Priority::Low);
    for (Lock lock(mutex); requested.wait(lock, stop, [this] { return !requests.empty(); }) && !stop.stop_requested();) {
        const std::shared_ptr<Picture> picture = std::move(requests.back());
        requests.pop_back();
        if (picture->state != Picture::Queued) continue;
        if (!picture->isPreloaded || cached < limit) {
            load(picture, lock);
            continue;
        }
        picture->isPreloaded = false;
        picture->state = Picture::Absent;
        arrived.notify_all();
    }
}

Replacement ReplacementPool::find(u64 hash)
{
    Lock lock(mutex);
    const auto found = choices.find(hash);
    if (!isEnabled || found == choices.end()) return {};
    const auto [picture, operation, halfShift] = found->second;
    picture->lastUsed = now;
    const bool hasNoRoom = operation == ReplacementOperation::Preload && (!picture->isPreloaded || cached >= limit);
    if (operation == ReplacementOperation::Stream || hasNoRoom) request(picture);
    else if (picture->state == Picture::Absent || picture->state == Picture::Queued) load(picture, lock);
    else arrived.wait(lock, [&] { return picture->state != Picture::Loading; });
    return {picture->texture ? picture->texture : picture->lowMip, halfShift};
}

bool ReplacementPool::mustStay(const Picture& picture) const
{
    constexpr u64 patience = 8;  // workloads, of which some may be recorded but not yet drawn
    return picture.isPreloaded || picture.lastUsed + patience > now;
}

void ReplacementPool::evict(u64 workload)
{
    const Lock lock(mutex);
    now = workload;
    if (cached <= limit) return;
    std::ranges::sort(loaded, {}, [](const auto& picture) { return picture->lastUsed; });
    for (const auto& picture : loaded)
        if (cached > limit && !mustStay(*picture)) unload(*picture);
    forgetUnloaded();
}

void ReplacementPool::setEnabled(bool enabled)
{
    const Lock lock(mutex);
    isEnabled = enabled;
}

void ReplacementPool::setTexturePoolLimit(u64 bytes)
{
    const Lock lock(mutex);
    limit = bytes;
}

ReplacementPool::Statistics ReplacementPool::getStatistics() const
{
    const Lock lock(mutex);
    u64 used = cached;
    for (const auto& picture : loaded)
        if (!mustStay(*picture)) used -= sizeOf(picture->texture);
    return {used, cached, limit, loadTime / std::max<u64>(loadCount, 1)};
}

}
