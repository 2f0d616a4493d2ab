// Turns workloads into pictures.
#pragma once

#include "renderer/draw/pair_recorder.h"
#include "renderer/draw/targets/drawn_images.h"
#include "renderer/draw/timing/gpu_timestamps.h"

namespace Vantor {

// It belongs to one thread at a time.
class WorkloadRenderer {
public:
    explicit WorkloadRenderer(RenderResources& resources);

    // Draws a workload that the texture cache knows, and waits for the GPU. False when the GPU has no room for it.
    bool draw(const Workload& workload, const DrawSettings& settings) { return draw(workload, workload, settings); }
    bool draw(const Workload& workload, const MovingRecords& between, const DrawSettings& settings);

    // Of the last workload. Null unless the records in between said where its matrices were before.
    const WorldVertices* worldVertices() const { return buffers.worldVertices(); }

    DrawnImages images;
    std::vector<PictureScale> pictures;  // of the last workload's framebuffer pairs; without a width where nothing is drawn
    std::optional<GpuTimes> gpuTimes;    // of the last workload, when it was measured

private:
    // What the shaders know of a framebuffer pair.
    struct PairResources {
        std::unique_ptr<rhi::RenderBuffer> params;
        std::unique_ptr<rhi::RenderDescriptorSet> writeSet, readSet;

        bool isReady() const { return params && writeSet && readSet; }
    };

    void prepareOperations(const Workload& workload, u32 pair, const std::vector<FramebufferOperation>& operations,
                           const DrawSettings& settings);
    bool prepare(const Workload& workload, const MovingRecords& between, const DrawSettings& settings, u32 first, u32 end);
    bool prepareNoDepth();
    PairResources* preparePair(std::size_t number, const DrawnImages::Pair& pair);
    void record(const FramebufferOperation& operation);
    void drawPair(const DrawSources& sources, u32 pair, u32 callLimit);

    RenderResources& resources;
    const ShaderLibrary& library;
    RenderWorker worker;
    GpuTimestamps timestamps{worker};
    WorkloadBuffers buffers;
    FramebufferCopies copies;
    TileTextures tileTextures;
    std::unique_ptr<rhi::RenderTexture> noDepth;
    std::vector<PairResources> pairResources;
    FrameParams frame{};
};

}
