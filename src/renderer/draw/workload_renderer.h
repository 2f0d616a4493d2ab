// Turns workloads into pictures.
#pragma once

#include "renderer/draw/framebuffer_transfer.h"
#include "renderer/draw/pair_recorder.h"
#include "renderer/draw/render_resources.h"
#include "renderer/draw/render_target_manager.h"

namespace Vantor {

// It belongs to one thread at a time.
class WorkloadRenderer {
public:
    explicit WorkloadRenderer(RenderResources& resources);

    // Draws a workload that the texture cache knows, and waits for the GPU. False when the GPU has no room for it.
    bool draw(const Workload& workload, const DrawSettings& settings);

    // The pictures that were drawn. A framebuffer's target has its address, width and pixel size.
    RenderTargetManager targets;
    FramebufferManager framebuffers;

private:
    // What a pair is drawn into.
    struct PairImages {
        Framebuffer *color = nullptr, *depth = nullptr;
        RenderTarget *colorTarget = nullptr, *depthTarget = nullptr;
        PictureScale picture;
        uint32_t scaledWidth = 0;
    };
    struct PairResources {
        std::unique_ptr<rhi::RenderBuffer> params;
        std::unique_ptr<rhi::RenderDescriptorSet> writeSet, readSet;
    };

    RenderTarget& targetOf(const Framebuffer& framebuffer, RenderTarget::Kind kind);
    PairImages findImages(const FramebufferPair& pair, const DrawSettings& settings);
    bool prepare(const Workload& workload, const DrawSettings& settings, std::span<const FramebufferPair> pairs);
    void prepareTargets(const FramebufferPair& pair, const DrawSettings& settings);
    void prepareOperations(const std::vector<FramebufferOperation>& operations);
    void record(const FramebufferOperation& operation);
    void convert(Framebuffer& framebuffer, RenderTarget& target);
    bool loadRows(const Workload& workload, uint32_t pair, Framebuffer& framebuffer, RenderTarget& target, u8 fmt);
    bool load(const Workload& workload, uint32_t pair, Framebuffer& framebuffer, RenderTarget& target, u8 fmt,
              bool isOverwritten);
    PairResources* preparePair(std::size_t number, const PairImages& images);
    void drawPair(const DrawSources& sources, uint32_t pair, uint32_t callLimit);

    RenderResources& resources;
    const ShaderLibrary& library;
    RenderWorker worker;
    WorkloadBuffers buffers;
    FramebufferCopies copies;
    TileTextures tileTextures;
    ResourcePool pool;
    FramebufferTransfer transfer;
    RenderTarget sharedDepth;  // of pairs without a depth image
    std::unique_ptr<rhi::RenderTexture> noDepth;
    std::vector<PairResources> pairResources;
    FrameParams frame{};
};

}
