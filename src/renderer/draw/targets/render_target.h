// The picture on the GPU that stands for one of the console's colour or depth images.
#pragma once

#include "renderer/draw/pipelines/shader_library.h"
#include "renderer/draw/worker.h"

namespace Vantor {

struct PooledTextures;

struct ScaledSize {
    u32 width, height;
    u32 misalignment;  // pixels by which the picture's middle misses a whole console pixel
};
ScaledSize computeScaledSize(u32 width, u32 height, const Float2& scale, u32 maxTextureSize);

// The nearest horizontal scale that gives an even width.
float evenWidthScale(u32 width, float scale, u32 maxTextureSize);

// Without room on the GPU a target stays empty, and whatever is done with it does nothing.
class RenderTarget {
public:
    enum Kind : u32 { Color = 1, Depth = 2 };

    RenderTarget(u32 id, Kind kind, const rhi::Multisampling& multisampling, bool usesHDR)
        : kind(kind), id(id), multisampling(multisampling), usesHDR(usesHDR)
    {}

    // Grows to at least this size, and has new textures then. It never shrinks.
    bool resize(RenderWorker& worker, u32 width, u32 height);

    bool isEmpty() const { return !drawn.texture; }
    u32 width() const { return isEmpty() ? 0 : drawn.texture->width; }
    u32 height() const { return isEmpty() ? 0 : drawn.texture->height; }
    u32 sampleCount() const { return multisampling.sampleCount; }

    rhi::RenderTexture* texture() { return drawn.texture.get(); }
    void markDirty() { needsResolve = true; }  // after drawing into it

    // What was drawn, with one sample for each pixel.
    rhi::RenderTexture* readTexture() { return readable().texture.get(); }
    const rhi::RenderDescriptorSet& readSet() { return *readable().set; }

    void clear(RenderWorker& worker);  // black, or the greatest depth
    void resolve(RenderWorker& worker, const ShaderLibrary& library);

    // The average of each square of pixels. Null when there is no room.
    rhi::RenderTexture* downsample(RenderWorker& worker, const ShaderLibrary& library);

    // Reads depth as the console's colours, or colours as depth.
    void copyFromTarget(RenderWorker& worker, const ShaderLibrary& library, RenderTarget& source, const rhi::Rect& area);

    // Everything that a target of the same kind shows.
    void copyTarget(RenderWorker& worker, const ShaderLibrary& library, RenderTarget& source);

    // What the game's own code wrote, from this row of the console's picture on.
    void copyFromRam(RenderWorker& worker, const ShaderLibrary& library, PooledTextures& changes, u32 width, u32 height,
                     u32 top);

    const Kind kind;
    Float2 resolutionScale{1, 1};  // to the console's picture
    u32 downsampleFactor = 1;
    u32 misalignment = 0;

private:
    struct Readable {
        std::unique_ptr<rhi::RenderTexture> texture;
        std::unique_ptr<rhi::RenderDescriptorSet> set;  // textureSet
    };
    Readable createReadable(rhi::RenderDevice& device, const rhi::TextureDesc& desc, const char* name) const;
    Readable& readable() { return resolved.texture ? resolved : drawn; }
    rhi::Format format() const { return kind == Depth ? depthBufferFormat : colorBufferFormat(usesHDR); }
    void beginDrawing(rhi::RenderCommandList& list, const rhi::Viewport& viewport, const rhi::Rect& scissor);
    void drawCopy(RenderWorker& worker, const rhi::RenderPipeline& pipeline, Readable& source, u32 width, u32 height);

    const u32 id;
    const rhi::Multisampling multisampling;
    const bool usesHDR;
    Readable drawn, resolved;
    bool needsResolve = false;
    std::unique_ptr<rhi::RenderTexture> downsampled;
};

}
