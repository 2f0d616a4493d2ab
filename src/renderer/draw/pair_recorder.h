// Gives the draw calls of one framebuffer pair to the GPU.
#pragma once

#include "renderer/draw/draw_settings.h"
#include "renderer/draw/pipelines/raster_shader_cache.h"
#include "renderer/draw/placement.h"
#include "renderer/draw/targets/render_target.h"
#include "renderer/draw/tile_textures.h"
#include "renderer/draw/workload_buffers.h"

namespace Vantor {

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
    struct Triangles {
        Vertices vertices;
        u32 first, count;  // indices, or vertices where there are none
    };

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

    // The face indices behind the last vertex test, and where their copies are.
    u32 testedBegin = 0, testedEnd = 0, copiesBegin = 0;

    void setDepthAccess(bool reads);
    void bind(const rhi::RenderPipeline& next);
    void record(const Projection& projection, const DrawCall& call);
    void clear(const DrawCall& call);
    void testVertex(const DrawCall& call);
    void draw(const Projection& projection, const DrawCall& call);
    void draw(const rhi::RenderPipeline& shader, const DrawCall& call, const Placement& placement, const Triangles& triangles);
    void addNoise(const DrawCall& call, const Placement& placement, const Triangles& triangles);

public:
    PairRecorder(rhi::RenderCommandList& list, const DrawSources& sources, const FramebufferPair& pair,
                 const DrawTargets& targets);

    void record(u32 callLimit);
};

}
