// Draws calls of the console's rasteriser into one picture, with everything that their shaders read.
#pragma once

#include "renderer/draw/raster_shader_cache.h"
#include "tests/renderer/draw/drawing.h"
#include "tests/renderer/draw/judge.h"

struct Vertex {
    Float4 position;
    Float2 texcoord;
    Float4 color;
};

struct Call : judge::DrawCall {
    std::vector<Vertex> vertices;
    rhi::Rect area{0, 0, 4096, 4096};
};

class Canvas : public Drawing {
    template <class T> auto bindBuffer(rhi::RenderDescriptorSet& set, uint32_t binding, const std::vector<T>& values)
    {
        auto buffer = upload(values, rhi::Storage | rhi::Constant);
        set.setBuffer(binding, *buffer);
        return buffer;
    }

protected:
    using Texel = std::array<uint16_t, 4>;

    std::unique_ptr<RasterShaderCache> cache;
    FrameParams frame{0, 0, 1};
    FramebufferParams framebuffer{{64, 64}, {1, 1}, 0};
    Float2 screenOffset{0, 0};
    std::array<uint8_t, 4096> tmem{};

    void SetUp() override
    {
        Drawing::SetUp();
        createLibrary(true);
        cache = std::make_unique<RasterShaderCache>(*device, *library, samples);
    }
    void TearDown() override
    {
        cache.reset();
        Drawing::TearDown();
    }

    // With the general shader, or with a pipeline for each call.
    std::vector<Texel> draw(std::span<const Call> calls, const std::function<void(rhi::RenderCommandList&)>& prepare,
                            std::span<const RasterShaderCache::Pipeline> pipelines = {})
    {
        const uint32_t width = uint32_t(framebuffer.resolution[0] * framebuffer.resolutionScale[0]);
        const uint32_t height = uint32_t(framebuffer.resolution[1] * framebuffer.resolutionScale[1]);
        const auto color = device->createTexture({width, height, colorBufferFormat(true), rhi::RenderTarget});
        const auto depth = device->createTexture({width, height, depthBufferFormat, rhi::DepthTarget});

        std::vector<RDPParams> parameters;
        std::vector<RenderParams> states;
        std::vector<RDPTile> tiles;
        std::vector<GPUTile> gpuTiles;
        std::vector<RenderIndices> indices;
        std::vector<Float4> positions, colors;
        std::vector<Float2> texcoords;
        std::map<const judge::Picture*, std::unique_ptr<rhi::RenderTexture>> textures;
        std::vector<std::unique_ptr<rhi::RenderDescriptorSet>> tileSets;
        for (const Call& call : calls) {
            indices.push_back({uint32_t(indices.size()), 0, uint32_t(tiles.size()), uint32_t(call.tiles.size()), 0});
            parameters.push_back(call.parameters);
            states.push_back(call.state);
            tileSets.push_back(device->createDescriptorSet(tileTextureSet));
            for (uint32_t i = 0; i < 8; ++i) {
                const judge::Tile& tile = call.tiles[std::min<std::size_t>(i, call.tiles.size() - 1)];
                auto& texture = textures[tile.picture];
                const uint32_t size[] = {uint32_t(tile.picture->width), uint32_t(tile.picture->height)};
                if (!texture) texture = upload(tile.picture->texels, {size[0], size[1], rhi::Format::R8G8B8A8_UNORM});
                tileSets.back()->setTexture(i, *texture);
                const uint32_t sampler = tile.tile.nativeSampler;
                tileSets.back()->setSampler(8 + i, *library->linear.samplers[sampler ? sampler - 1 : 8]);
                if (i >= call.tiles.size()) continue;
                const Float2 scale = tile.scale;
                tiles.push_back(tile.tile);
                gpuTiles.push_back({scale, scale, {}, {~0u, ~0u}, {float(size[0]), float(size[1]), 1}, 0, tile.flags, 0, {}});
            }
            for (const Vertex& vertex : call.vertices) {
                positions.push_back(vertex.position);
                texcoords.push_back(vertex.texcoord);
                colors.push_back(vertex.color);
            }
        }

        const auto common = device->createDescriptorSet(commonSet(library->commonSamplers()));
        const auto pool = device->createDescriptorSet(tmemPoolSet), writing = device->createDescriptorSet(framebufferSet),
                   reading = device->createDescriptorSet(framebufferSet);
        const auto none = device->createTexture({4, 4, depthBufferFormat, rhi::DepthTarget});
        const std::unique_ptr<rhi::RenderBuffer> buffers[] = {bindBuffer(*common, 1, std::vector{frame}),
                                                              bindBuffer(*common, 2, parameters),
                                                              bindBuffer(*common, 3, tiles),
                                                              bindBuffer(*common, 4, gpuTiles),
                                                              bindBuffer(*common, 5, indices),
                                                              bindBuffer(*common, 6, states),
                                                              bindBuffer(*pool, 0, std::vector(tmem.begin(), tmem.end())),
                                                              bindBuffer(*writing, 0, std::vector{framebuffer}),
                                                              bindBuffer(*reading, 0, std::vector{framebuffer})};
        writing->setTexture(2, *none, rhi::TextureLayout::DepthRead);
        reading->setTexture(2, *depth, rhi::TextureLayout::DepthRead);
        const std::unique_ptr<rhi::RenderBuffer> streams[] = {upload(positions, rhi::Vertex), upload(texcoords, rhi::Vertex),
                                                              upload(colors, rhi::Vertex)};

        list->barrier(*none, rhi::TextureLayout::DepthRead, rhi::Graphics);
        list->barrier(*color, rhi::TextureLayout::ColorWrite, rhi::Graphics);
        list->barrier(*depth, rhi::TextureLayout::DepthWrite, rhi::Graphics);
        list->setFramebuffer({color.get(), depth.get()});
        list->setViewport({0, 0, float(width), float(height)});
        prepare(*list);
        for (uint32_t slot = 0; slot < 3; ++slot) list->setVertexBuffer(slot, *streams[slot]);
        bool readsDepth = false;
        uint32_t vertex = 0;
        for (uint32_t i = 0; i < calls.size(); ++i) {
            const bool isDecal = OtherMode{calls[i].state.omL, calls[i].state.omH}.isDecal();
            if (isDecal != readsDepth)
                list->barrier(*depth, isDecal ? rhi::TextureLayout::DepthRead : rhi::TextureLayout::DepthWrite, rhi::Graphics);
            list->setFramebuffer({color.get(), depth.get(), readsDepth = isDecal});
            list->setPipeline(pipelines.empty() ? *cache->findGeneral(calls[i].state) : *pipelines[i]);
            list->setDescriptorSet(0, *common);
            list->setDescriptorSet(1, *tileSets[i]);
            list->setDescriptorSet(2, *pool);
            list->setDescriptorSet(3, isDecal ? *reading : *writing);
            list->setScissor(calls[i].area);
            list->setPushConstants(RasterParams{i, 0, 0, 0, {1, 1}, screenOffset});
            list->draw(uint32_t(calls[i].vertices.size()), vertex);
            vertex += uint32_t(calls[i].vertices.size());
        }
        return download<Texel>(*color);
    }
};
