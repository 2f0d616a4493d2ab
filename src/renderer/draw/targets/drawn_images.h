// The console's images on the GPU, and what keeps them up to date.
#pragma once

#include "renderer/draw/draw_settings.h"
#include "renderer/draw/placement.h"
#include "renderer/draw/render_resources.h"
#include "renderer/draw/targets/framebuffer_transfer.h"
#include "renderer/draw/targets/render_target_manager.h"

namespace Vantor {

// The bytes of a picture on the screen that the game's own code has written into, as the PC holds them.
struct OverwrittenPicture {
    u32 address;
    PixelRows rows;
    std::vector<u8> before, after;  // without those before, all of it is new
};

// How finely a picture is drawn.
struct PictureShape {
    Float2 scale;
    u32 downsampleFactor;
    ScaledSize size;

    void giveTo(RenderTarget& target) const;
    PictureScale place(u32 width, const DrawSettings& settings) const
    {
        return {width, scale, size.height, float(size.misalignment), settings.originStrength};
    }
};
PictureShape shapePicture(const FramebufferPair& pair, const DrawSettings& settings, u32 maxTextureSize);

class DrawnImages {
public:
    explicit DrawnImages(RenderResources& resources);

    void beginWorkload(const DrawSettings& settings);

    // What a framebuffer pair is drawn into.
    struct Pair {
        Framebuffer *color = nullptr, *depth = nullptr;               // null where it has none
        RenderTarget *colorTarget = nullptr, *depthTarget = nullptr;  // the depth's is only null when nothing is drawn
        PictureScale picture;
        u32 scaledWidth = 0;
        bool changesDepth = false;
    };
    Pair find(const FramebufferPair& pair, const DrawSettings& settings);

    // For all pairs before any is drawn, since targets lose their content when they grow.
    void makeRoom(RenderWorker& worker, const Pair& images);

    // Before and after a pair is drawn.
    void load(RenderWorker& worker, const Workload& workload, u32 pair, Pair& images);
    void noteDrawn(const FramebufferPair& pair, const Pair& images);

    // What a texture is copied from. A picture that the GPU has lost comes from the console's memory, if that has it.
    RenderTarget& findSampled(RenderWorker& worker, const Workload& workload, u32 pair, const TileCopy& copy,
                              Framebuffer& framebuffer, const DrawSettings& settings);

    // The game drew them anew without the GPU.
    void forget(std::span<const u32> addresses, u64 workload);
    void merge(RenderWorker& worker, const RamChanges& written);
    void merge(RenderWorker& worker, const OverwrittenPicture& written);

    RenderTarget& targetOf(const Framebuffer& framebuffer, RenderTarget::Kind kind);
    RenderTarget& colorsOf(RenderWorker& worker, Framebuffer& framebuffer);  // also of what was drawn as depth

    RenderTargetManager targets;  // a framebuffer's has its address, width and pixel size
    FramebufferManager framebuffers;

private:
    PictureShape shapeOf(u32 width, u32 height, const DrawSettings& settings) const;

    void convert(RenderWorker& worker, Framebuffer& framebuffer, RenderTarget& target);
    bool load(RenderWorker& worker, const Workload& workload, u32 pair, Framebuffer& framebuffer, RenderTarget& target,
              bool isOverwritten);
    bool loadRows(RenderWorker& worker, const Workload& workload, u32 pair, Framebuffer& framebuffer, RenderTarget& target,
                  u8 colorFormat);

    RenderResources& resources;
    Float2 scale{};  // of the last workload
    u32 downsampleFactor = 0;
    ResourcePool pool;
    FramebufferTransfer transfer;
};

}
