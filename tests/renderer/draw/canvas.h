// Draws calls of the console's rasteriser into one picture, with everything that their shaders read.
#pragma once

#include "renderer/draw/pipelines/raster_shader_cache.h"
#include "renderer/record/workload.h"
#include "tests/renderer/draw/drawing.h"
#include "tests/renderer/draw/judge.h"

// The members go to the GPU as three separate vertex streams, one slot for each.
struct ScreenVertex {
    Float4 position;  // in the console's pixels
    Float2 texcoord;
    Float4 color;
};

struct Call : judge::DrawCall {
    std::vector<ScreenVertex> vertices;
    // The scissor, by default far larger than the picture of 64 by 64 pixels, so that it cuts
    // nothing off.
    rhi::Rect area{0, 0, 4096, 4096};
    uint32_t highlight = 0;
};

// Draw gathers the data of all calls into shared arrays, and each call finds its entries through
// its number in the push constants. Textures, vertices and parameters are uploaded on the way, and
// the colour target is read back at the end. What the descriptor sets refer to is owned here, so
// that it outlives the recorded commands.
class Canvas : public Drawing {
    using Set = std::unique_ptr<rhi::RenderDescriptorSet>;

    // The key is the picture's address, so tiles with the same picture share one texture. Draw
    // empties the map first, since by then a picture may have changed or another may lie at that
    // address.
    std::map<const judge::Picture*, std::unique_ptr<rhi::RenderTexture>> textures;
    // Grows with each draw and is emptied in TearDown, because sets and command lists refer to the
    // buffers without owning them.
    std::vector<std::unique_ptr<rhi::RenderBuffer>> buffers;

    template <class T> void bindBuffer(rhi::RenderDescriptorSet& set, uint32_t binding, const std::vector<T>& values)
    {
        buffers.push_back(upload(values, rhi::Storage | rhi::Constant));
        set.setBuffer(binding, *buffers.back());
    }

    template <class T> void bindVertices(uint32_t slot, std::span<const Call> calls, T ScreenVertex::* part)
    {
        // The vertices of all calls stand in one buffer, in the order of the calls. With calls of
        // 3 and 6 vertices, the second begins at 3, as draw counts it.
        std::vector<T> values;
        for (const Call& call : calls)
            for (const ScreenVertex& vertex : call.vertices) values.push_back(vertex.*part);
        buffers.push_back(upload(values, rhi::Vertex));
        list->setVertexBuffer(slot, *buffers.back());
    }

    Set createCommonSet(std::span<const Call> calls)
    {
        std::vector<RDPParams> parameters;
        std::vector<RenderParams> states;
        std::vector<RDPTile> tiles;
        std::vector<GPUTile> gpuTiles;
        std::vector<RenderIndices> indices;
        for (const Call& call : calls) {
            // Must come before the call's tiles are added, as the size of the list is then the
            // index of its first tile. With 2 tiles in call 0 and 1 in call 1, the entries hold
            // first tile 0, count 2, and first tile 2, count 1.
            indices.push_back(
                {uint32_t(indices.size()), 0, uint32_t(tiles.size()), uint32_t(call.tiles.size()), call.highlight});
            parameters.push_back(call.parameters);
            states.push_back(call.state);
            for (const judge::Tile& tile : call.tiles) {
                tiles.push_back(tile.tile);
                gpuTiles.push_back(tile.gpu);
                // The shader's copy gets the size of the real picture, whatever the tile held
                // before.
                gpuTiles.back().textureDimensions = {float(tile.picture->width), float(tile.picture->height), 1};
            }
        }
        Set set = device->createDescriptorSet(commonSet);
        bindBuffer(*set, bindFrameParams, std::vector{frame});
        bindBuffer(*set, bindRDPParams, parameters);
        bindBuffer(*set, bindRDPTiles, tiles);
        bindBuffer(*set, bindGPUTiles, gpuTiles);
        bindBuffer(*set, bindRenderIndices, indices);
        bindBuffer(*set, bindRenderParams, states);
        return set;
    }

    // A call with fewer than eight textures has its last one in the other places.
    Set createTileSet(const Call& call)
    {
        Set set = device->createDescriptorSet(tileTextureSet);
        for (uint32_t i = 0; i < 8; ++i) {
            // A call needs at least one tile: with none, the size less one would wrap round and
            // the index would lie outside. With two tiles, places 2 to 7 take tile 1.
            const judge::Tile& tile = call.tiles[std::min<std::size_t>(i, call.tiles.size() - 1)];
            auto& texture = textures[tile.picture];
            const uint32_t width = uint32_t(tile.picture->width), height = uint32_t(tile.picture->height);
            if (!texture) texture = upload(tile.picture->texels, {width, height, rhi::Format::R8G8B8A8_UNORM});
            set->setTexture(i, *texture);
            const uint32_t sampler = tile.tile.nativeSampler;
            // Zero stands for the sampler at index 8, and other values count from one, so 3 takes
            // index 2. Bindings 0 to 7 are the textures, 8 to 15 their samplers.
            set->setSampler(8 + i, *library->linear.samplers[sampler ? sampler - 1 : 8]);
        }
        return set;
    }

    Set createFramebufferSet(const rhi::RenderTexture& background)
    {
        // Made twice for a picture: with the real depth for decals, and with a small unused one
        // for calls that write depth, which can't read it at the same time.
        Set set = device->createDescriptorSet(framebufferSet);
        bindBuffer(*set, 0, std::vector{framebuffer});
        set->setTexture(2, background, rhi::TextureLayout::DepthRead);
        return set;
    }

protected:
    using Texel = std::array<uint16_t, 4>;
    using Prepare = std::function<void(rhi::RenderCommandList&)>;

    std::unique_ptr<RasterShaderCache> cache;
    FrameParams frame{0, 0, 1};
    // Draw takes the size of its targets from here, resolution times scale, so a test changes it
    // before drawing.
    FramebufferParams framebuffer{{64, 64}, {1, 1}, 0};
    Float2 screenOffset{0, 0};
    std::array<uint8_t, 4096> tmem{};

    void SetUp() override
    {
        Drawing::SetUp();
        createCache(1);
    }
    void TearDown() override
    {
        // Everything that was made from the device goes before the base class gives the device up.
        cache.reset();
        textures.clear();
        buffers.clear();
        Drawing::TearDown();
    }

    void createCache(uint32_t sampleCount)
    {
        // Also sets the sample count that the cache is built with, so it comes first. True asks
        // for the wide colour format, which draw's targets and Texel use as well.
        createLibrary(true, sampleCount);
        cache = std::make_unique<RasterShaderCache>(*device, *library, samples);
    }

    // With the general shader, or with a pipeline for each call.
    std::vector<Texel> draw(std::span<const Call> calls, const Prepare& prepare,
                            std::span<const RasterShaderCache::Pipeline> pipelines = {})
    {
        textures.clear();
        const uint32_t width = uint32_t(framebuffer.resolution[0] * framebuffer.resolutionScale[0]);
        const uint32_t height = uint32_t(framebuffer.resolution[1] * framebuffer.resolutionScale[1]);
        const rhi::TextureDesc picture{width, height, colorBufferFormat(true), rhi::RenderTarget};
        // Colour and both depth targets need the same sample count as the pipelines.
        const auto createTarget = [&](rhi::TextureDesc desc) {
            desc.multisampling = samples;
            return device->createTexture(desc);
        };
        const auto color = createTarget(picture), depth = createTarget({width, height, depthBufferFormat, rhi::DepthTarget}),
                   none = createTarget({4, 4, depthBufferFormat, rhi::DepthTarget});
        const Set common = createCommonSet(calls), writing = createFramebufferSet(*none),
                  reading = createFramebufferSet(*depth), pool = device->createDescriptorSet(tmemPoolSet);
        bindBuffer(*pool, 0, std::vector(tmem.begin(), tmem.end()));
        std::vector<Set> tileSets;
        for (const Call& call : calls) tileSets.push_back(createTileSet(call));

        // The sets name this texture in a layout for reading, so it has to be in it before the
        // first draw.
        list->barrier(*none, rhi::TextureLayout::DepthRead, rhi::Graphics);
        list->barrier(*color, rhi::TextureLayout::ColorWrite, rhi::Graphics);
        list->barrier(*depth, rhi::TextureLayout::DepthWrite, rhi::Graphics);
        list->setFramebuffer({color.get(), depth.get()});
        list->setViewport({0, 0, float(width), float(height)});
        // The caller can clear or set further state here, with the targets bound and nothing drawn
        // yet.
        prepare(*list);
        bindVertices(0, calls, &ScreenVertex::position);
        bindVertices(1, calls, &ScreenVertex::texcoord);
        bindVertices(2, calls, &ScreenVertex::color);
        uint32_t vertex = 0;
        for (uint32_t i = 0; i < calls.size(); ++i) {
            const bool isDecal = OtherMode{calls[i].state.omL, calls[i].state.omH}.isDecal();
            const auto layout = isDecal ? rhi::TextureLayout::DepthRead : rhi::TextureLayout::DepthWrite;
            // A decal reads the depth that it is tested against, so the target changes to a layout
            // for reading and back again for the next call that writes. Calls of the same kind in
            // a row need no barrier.
            if (depth->layout != layout) list->barrier(*depth, layout, rhi::Graphics);
            list->setFramebuffer({color.get(), depth.get(), isDecal});
            // If pipelines are given, there must be one for each call, in the same order.
            list->setPipeline(pipelines.empty() ? *cache->findGeneral(calls[i].state) : *pipelines[i]);
            list->setDescriptorSet(0, *common);
            list->setDescriptorSet(1, *tileSets[i]);
            list->setDescriptorSet(2, *pool);
            list->setDescriptorSet(3, isDecal ? *reading : *writing);
            list->setScissor(calls[i].area);
            // The first value is the call's number, with which the shaders find its entry in the
            // common set.
            list->setPushConstants(RasterParams{i, 0, framebuffer.resolutionScale[0], 0, {1, 1}, screenOffset});
            list->draw(uint32_t(calls[i].vertices.size()), vertex);
            vertex += uint32_t(calls[i].vertices.size());
        }
        if (samples.sampleCount == 1) return download<Texel>(*color);

        // Samples can't be downloaded as they are, so they are first merged into a picture of the
        // same size with one sample a pixel.
        const auto resolved = device->createTexture(picture);
        list->barrier(*color, rhi::TextureLayout::CopySource, rhi::Copy);
        list->barrier(*resolved, rhi::TextureLayout::CopyDestination, rhi::Copy);
        list->resolveTexture(*resolved, 0, 0, *color, {0, 0, int32_t(width), int32_t(height)});
        return download<Texel>(*resolved);
    }
};
