// The pictures of texture packs on the GPU: loaded when they are due, and dropped when memory runs short.
#pragma once

#include "renderer/textures/pack_set.h"
#include "renderer/textures/texture.h"
#include "rhi/device.h"

#include <chrono>
#include <condition_variable>
#include <map>
#include <mutex>
#include <thread>

namespace Vantor {

struct Replacement {
    std::shared_ptr<const Texture> texture;  // null: the game's own is drawn
    bool halfShift = false;
};

// Any thread may use it, but only one sets the packs. Whoever holds a texture may sample it, also when the pool has dropped it.
class ReplacementPool {
public:
    struct Statistics {
        u64 used, cached, limit;  // bytes that must stay, that are on the GPU, and that should be at most
        std::chrono::microseconds averageLoadTime;
    };

    explicit ReplacementPool(rhi::RenderDevice& device) : device(device) {}

    // Returns when the low-mip pictures are there, and as many of those to preload as the limit has room for.
    void setPacks(const PackSet& next);

    // What a draw shows in the place of a texture now. A picture that is streamed is only asked for, and until it has come
    // its low-mip picture or nothing is given; any other is waited for. What was to be preloaded but found no room is streamed.
    Replacement find(u64 hash);

    // For each workload. Above the limit, the pictures that were not drawn for the longest go; those in sight never do.
    void evict(u64 workload);

    void setEnabled(bool enabled);        // to compare with the game's own textures
    void setTexturePoolLimit(u64 bytes);  // there is none at first
    Statistics getStatistics() const;

private:
    struct Picture {
        enum State { Absent, Queued, Loading, Loaded, Unusable };

        const std::shared_ptr<const FileSystem> files;
        const std::string path;
        State state = Absent;
        bool isPreloaded = false;  // then it stays as long as its pack
        u64 lastUsed = 0;
        std::shared_ptr<const Texture> texture = {}, lowMip = {};
        std::optional<u64> stamp = {};  // of the file that the texture was read from
    };
    using Pictures = std::unordered_map<std::string, std::shared_ptr<Picture>>;  // by path
    struct Choice {
        std::shared_ptr<Picture> picture;
        ReplacementOperation operation;
        bool halfShift;
    };
    using Choices = std::unordered_map<u64, Choice>;  // by the hash of the game's texture
    using Lock = std::unique_lock<std::mutex>;

    rhi::RenderDevice& device;

    // For whoever sets the packs.
    PackSet packs;
    std::map<const FileSystem*, Pictures> pictures;  // of each pack

    mutable std::mutex mutex;  // of all that follows; never held while a file is read or the GPU is given work
    std::condition_variable_any requested, arrived;
    Choices choices;                                 // of all packs together
    std::vector<std::shared_ptr<Picture>> requests;  // the newest is served first: it is the likeliest to be still in sight
    std::vector<std::shared_ptr<Picture>> loaded;
    bool isEnabled = true;
    u64 now = 0, cached = 0, limit = std::numeric_limits<u64>::max();
    std::chrono::microseconds loadTime{};
    u64 loadCount = 0;
    std::vector<std::jthread> workers;  // from the first request on

    Pictures uploadLowMips(const std::shared_ptr<const FileSystem>& files);
    Choices merge(const PackSet& next);

    // With the lock held.
    void keepUnchanged(const TexturePack& before, const TexturePack& now);
    void dropOthers(const PackSet& next);
    void request(const std::shared_ptr<Picture>& picture);
    void load(const std::shared_ptr<Picture>& picture, Lock& lock);
    void unload(Picture& picture);
    void forgetUnloaded();
    bool mustStay(const Picture& picture) const;

    void stream(const std::stop_token& stop);
};

}
