#include "renderer/textures/replacement_pool.h"

#include "base/log.h"
#include "base/threads.h"
#include "renderer/textures/low_mip_cache.h"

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
        texture->colors = rhi::createTexture(device, *list, image, buffers.emplace_back());
        texture->mipmaps = image.mipLevels;
        texture->memorySize = image.texels.size();
        return texture->colors ? texture : nullptr;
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

static uint64_t sizeOf(const std::shared_ptr<const Texture>& texture) { return texture ? texture->memorySize : 0; }

ReplacementPool::Pictures ReplacementPool::uploadLowMips(const std::shared_ptr<const FileSystem>& files) const
{
    const auto file = files->load(lowMipCacheName);
    if (!file) return {};
    const std::optional<LowMips> images = readLowMipCache(*file);
    if (!images) {
        base::log("Failed to load low mip cache.");
        return {};
    }
    Pictures made;
    Uploader uploader(device);
    for (const auto& [path, image] : *images)
        (made[path] = std::make_shared<Picture>(files, path))->lowMip = uploader.add(image);
    return made;
}

const std::shared_ptr<ReplacementPool::Picture>& ReplacementPool::pictureOf(const TexturePack& pack, const std::string& path)
{
    std::shared_ptr<Picture>& picture = pictures.at(pack.files.get())[path];
    if (!picture) picture = std::make_shared<Picture>(pack.files, path);
    return picture;
}

// A pack that was read anew may have most of its pictures still.
void ReplacementPool::keepUnchanged(const TexturePack& before, const TexturePack& now)
{
    for (const auto& [path, old] : pictures.at(before.files.get())) {
        if (!old->texture || !old->stamp || old->stamp != now.files->stampOf(path)) continue;
        Picture& kept = *pictureOf(now, path);
        kept.state = std::exchange(old->state, Picture::Absent);
        kept.texture = std::exchange(old->texture, nullptr);
        kept.stamp = old->stamp;
        kept.lastUsed = old->lastUsed;
    }
}

// What a worker is still loading for a pack that leaves is thrown away when it comes.
void ReplacementPool::replacePacks(const PackSet& next)
{
    std::set<const FileSystem*> staying;
    for (const auto& pack : next.packs()) staying.insert(pack->files.get());
    for (const auto& before : packs.packs())
        for (const auto& pack : next.packs())
            if (before->source == pack->source && before->files != pack->files) keepUnchanged(*before, *pack);
    for (auto& [files, ofPack] : pictures)
        for (auto& [path, picture] : ofPack) {
            picture->isPreloaded = false;
            if (staying.contains(files)) continue;
            unload(*picture);
            cached -= sizeOf(picture->lowMip);
            picture->state = Picture::Unusable;
        }
    std::erase_if(pictures, [&](const auto& ofPack) { return !staying.contains(ofPack.first); });
    packs = next;
    loadTime = {};
    loadCount = 0;
}

void ReplacementPool::setPacks(const PackSet& next)
{
    Lock lock(mutex);
    for (const auto& pack : next.packs()) {
        if (pictures.contains(pack->files.get())) continue;
        lock.unlock();
        Pictures lowMips = uploadLowMips(pack->files);
        lock.lock();
        for (const auto& [path, picture] : lowMips) cached += sizeOf(picture->lowMip);
        pictures[pack->files.get()] = std::move(lowMips);
    }
    replacePacks(next);

    std::vector<std::shared_ptr<Picture>> preloads;
    for (const auto& pack : packs.packs())
        for (const auto& [hash, resolved] : pack->resolved)
            if (resolved.operation == ReplacementOperation::Preload) preloads.push_back(pictureOf(*pack, resolved.path));
    for (const auto& picture : preloads) {
        picture->isPreloaded = true;
        request(picture);
    }
    for (const auto& picture : preloads)
        changed.wait(lock, [&] { return picture->state != Picture::Queued && picture->state != Picture::Loading; });
}

void ReplacementPool::request(const std::shared_ptr<Picture>& picture)
{
    if (picture->state != Picture::Absent) return;
    picture->state = Picture::Queued;
    requests.push_back(picture);
    changed.notify_all();
    static const std::size_t workerCount = std::max(std::thread::hardware_concurrency() / 4, 1u);
    while (workers.size() < workerCount) workers.emplace_back([this](const std::stop_token& stop) { stream(stop); });
}

void ReplacementPool::load(Picture& picture, Lock& lock)
{
    picture.state = Picture::Loading;
    lock.unlock();
    const Clock::time_point start = Clock::now();
    const std::optional<uint64_t> stamp = picture.files->stampOf(picture.path);
    const std::shared_ptr<const Texture> texture = loadTexture(device, *picture.files, picture.path);
    lock.lock();
    loadTime += std::chrono::duration_cast<std::chrono::microseconds>(Clock::now() - start);
    ++loadCount;
    changed.notify_all();
    if (picture.state != Picture::Loading) return;  // its pack has left
    picture.state = texture ? Picture::Loaded : Picture::Unusable;
    picture.texture = texture;
    picture.stamp = stamp;
    cached += sizeOf(texture);
}

void ReplacementPool::unload(Picture& picture)
{
    cached -= sizeOf(picture.texture);
    picture.texture.reset();
    picture.state = Picture::Absent;
}

void ReplacementPool::stream(const std::stop_token& stop)
{
    base::name_thread("Vantor Stream");
    base::lower_priority(base::Priority::Low);
    for (Lock lock(mutex); changed.wait(lock, stop, [this] { return !requests.empty(); }) && !stop.stop_requested();) {
        const std::shared_ptr<Picture> picture = std::move(requests.back());
        requests.pop_back();
        if (picture->state == Picture::Queued && picture->isPreloaded && cached >= limit) {
            picture->isPreloaded = false;  // it is loaded when it is drawn
            picture->state = Picture::Absent;
        }
        if (picture->state == Picture::Queued) load(*picture, lock);
        changed.notify_all();
    }
}

Replacement ReplacementPool::find(uint64_t hash)
{
    Lock lock(mutex);
    const std::optional<PackSet::Match> match = isEnabled ? packs.findReplacement(hash) : std::nullopt;
    if (!match) return {};
    const bool halfShift = match->resolved.shift == ReplacementShift::Half;
    const std::shared_ptr<Picture> picture = pictureOf(match->pack, match->resolved.path);
    picture->lastUsed = now;
    if (match->resolved.operation == ReplacementOperation::Stream) request(picture);
    else if (picture->state == Picture::Absent || picture->state == Picture::Queued) load(*picture, lock);
    else changed.wait(lock, [&] { return picture->state != Picture::Loading; });
    return {picture->texture ? picture->texture : picture->lowMip, halfShift};
}

bool ReplacementPool::mustStay(const Picture& picture) const
{
    constexpr uint64_t patience = 8;  // workloads, of which some may be recorded but not yet drawn
    return picture.isPreloaded || picture.lastUsed + patience > now;
}

void ReplacementPool::evict(uint64_t workload)
{
    const Lock lock(mutex);
    now = workload;
    if (cached <= limit) return;
    std::vector<Picture*> unused;
    for (const auto& [files, ofPack] : pictures)
        for (const auto& [path, picture] : ofPack)
            if (picture->texture && !mustStay(*picture)) unused.push_back(picture.get());
    std::ranges::sort(unused, {}, &Picture::lastUsed);
    for (Picture* const picture : unused)
        if (cached > limit) unload(*picture);
}

void ReplacementPool::setEnabled(bool enabled)
{
    const Lock lock(mutex);
    isEnabled = enabled;
}

void ReplacementPool::setTexturePoolLimit(uint64_t bytes)
{
    const Lock lock(mutex);
    limit = bytes;
}

ReplacementPool::Statistics ReplacementPool::getStatistics() const
{
    const Lock lock(mutex);
    uint64_t used = cached;
    for (const auto& [files, ofPack] : pictures)
        for (const auto& [path, picture] : ofPack)
            if (!mustStay(*picture)) used -= sizeOf(picture->texture);
    return {used, cached, limit, loadTime / std::max<uint64_t>(loadCount, 1)};
}

}
