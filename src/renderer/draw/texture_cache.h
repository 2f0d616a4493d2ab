// The game's textures on the GPU, each decoded once.
#pragma once

#include "renderer/draw/pipelines/shader_library.h"
#include "renderer/draw/worker.h"
#include "renderer/record/workload.h"
#include "renderer/textures/replacement_pool.h"

#include <condition_variable>
#include <mutex>
#include <thread>

namespace Vantor {

// The thread that records adds, a thread of the cache's own makes the textures, and the one that draws takes them. Whoever holds a
// texture may sample it, also when the cache has forgotten it.
class TextureCache {
    struct Entry {
        std::shared_ptr<const TextureUpload> source;
        std::shared_ptr<const Texture> texture;  // null until it is uploaded
        u64 created, lastUsed;                   // workloads
    };

    const ShaderLibrary& library;
    RenderWorker worker;

    mutable std::mutex mutex;  // never held while the GPU is given work
    std::condition_variable_any changed;
    std::unordered_map<u64, Entry> entries;
    u64 requested = 0, uploaded = 0;  // calls that brought new textures
    std::jthread thread;

    void use(u64 hash, u64 workload);
    void run(const std::stop_token& stop);
    void upload(std::span<Entry> batch);
    std::unique_ptr<rhi::RenderTexture> createTmem(std::span<const u8> bytes);
    std::unique_ptr<rhi::RenderTexture> decode(const TextureUpload& upload);

public:
    TextureCache(rhi::RenderDevice& device, const ShaderLibrary& library);

    ReplacementPool replacements;  // what texture packs show in their place

    // For each workload: takes the textures that are new, and notes which ones are in use.
    void add(Workload& workload);

    // What another cache needs to take the place of this one, and how it is given to it.
    std::vector<TextureUpload> sources() const;
    void add(std::vector<TextureUpload> uploads, u64 workload);

    // Forgets what was not used for some time, the longer the more it was used. The recorder must bring it again.
    // What the workloads that are still undrawn may sample stays.
    std::vector<u64> evict(u64 workload, std::span<const u64> undrawn = {});

    // What is submitted afterwards may sample all that was added before.
    void waitForUploads();

    // Null when there is none.
    std::shared_ptr<const Texture> find(u64 hash) const;
    std::shared_ptr<const TextureUpload> findSource(u64 hash) const;
};

}
