// Gives the draw calls of one framebuffer pair to the GPU.
#pragma once

#include "renderer/draw/placement.h"
#include "renderer/draw/raster_shader_cache.h"
#include "renderer/draw/render_target.h"
#include "renderer/draw/tile_textures.h"
#include "renderer/draw/workload_buffers.h"

namespace Vantor {

// How a workload is drawn: what the player's settings come to, and what the inspector wants to see.
struct DrawSettings {
    Float2 resolutionScale{1, 1};  // the horizontal one also makes the picture wider
    uint32_t downsampleFactor = 1;
    float consoleAspect = 4.0f / 3, targetAspect = 4.0f / 3;
    float originStrength = 1;   // see PictureScale
    uint32_t screenHeight = 0;  // of what the video interface shows
    float frameWeight = 1;      // how far between the previous frame and this one

    bool generalShaderOnly = false, showsGeneralShader = false;
    bool postBlendNoise = false, postBlendNoiseNegative = false;
    uint32_t firstPair = 0, endPair = ~0u;  // which framebuffer pairs are drawn
    uint32_t callLimit = ~0u;
};

// What every pair of a workload is drawn with.
struct DrawSources {
    const ShaderLibrary& library;
    RasterShaderCache& shaders;
    const Workload& workload;
    const DrawSettings& settings;
    const WorkloadBuffers& buffers;
    TileTextures& textures;
};

// What one pair is drawn into.
struct DrawTargets {
    RenderTarget* color;  // null when the pair only clears depths
    RenderTarget& depth;
    PictureScale picture;
    const rhi::RenderDescriptorSet &writeSet, &readSet;  // framebufferSet, without and with the depth behind a decal
};

class PairRecorder {
    using Vertices = WorkloadBuffers::Vertices;

    rhi::RenderCommandList& list;
    const DrawSources& sources;
    const FramebufferPair& pair;
    const DrawTargets& targets;
    Placer placer;

    // What is bound.
    bool readsDepth = false, hasSets = false;
    const rhi::RenderPipeline* pipeline = nullptr;
    const rhi::RenderDescriptorSet* tileSet = nullptr;
    Vertices vertices = Vertices::None;

    bool isTested = false;
    uint32_t testedIndices = 0;

    void setDepthAccess(bool reads);
    void bind(const rhi::RenderPipeline& next);
    void record(const Projection& projection, const DrawCall& call);
    void clear(const DrawCall& call);
    void testVertex(const DrawCall& call);
    void draw(const Projection& projection, const DrawCall& call);

public:
    PairRecorder(rhi::RenderCommandList& list, const DrawSources& sources, const FramebufferPair& pair,
                 const DrawTargets& targets);

    void record(uint32_t callLimit);
};

}
