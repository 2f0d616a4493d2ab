#include "ui/layout/painting/render_interface.h"

#include "ui/layout/shaders/compiled.h"

namespace zarnui {

namespace {

struct Constants {
    Point window;
    Texture::Kind kind;
};

constexpr uint32_t sampler_binding = 0, texture_binding = 1;

rhi::DescriptorSetDesc set_layout()
{
    return {{rhi::RangeType::Sampler, sampler_binding}, {rhi::RangeType::Texture, texture_binding}};
}

rhi::GraphicsPipelineDesc pipeline_for(rhi::Format target)
{
    return {
        .layout = {{set_layout()}, {sizeof(Constants), rhi::VertexStage | rhi::PixelStage}},
        .vertex = shaders::interfaceVertex,
        .pixel = shaders::interfacePixel,
        .slots = {{0, sizeof(Vertex)}},
        .elements = {{0, 0, rhi::Format::R32G32_FLOAT, offsetof(Vertex, position)},
                     {1, 0, rhi::Format::R8G8B8A8_UNORM, offsetof(Vertex, color)},
                     {2, 0, rhi::Format::R32G32_FLOAT, offsetof(Vertex, texel)}},
        .colorFormat = target,
        .blend = {.on = true, .dstColor = rhi::Blend::InvSrcAlpha, .dstAlpha = rhi::Blend::InvSrcAlpha},
    };
}

}

RenderInterface::RenderInterface(rhi::RenderDevice& device)
    : device(device),
      sampler(device.createSampler({.lodBias = -0.5f})),
      blank(std::make_shared<Texture>(Texture{{rhi::Format::R8_UNORM, 1, 1, 1, 1, 1, {0}}, Texture::Coverage}))
{}

void RenderInterface::draw(rhi::RenderCommandList& commands, const rhi::RenderFramebuffer& target,
                           std::span<const DrawList* const> lists)
{
    uploads.clear();
    std::erase_if(copies, [](const auto& copy) { return copy.first.expired(); });
    if (lists.empty()) return;
    std::unique_ptr<rhi::RenderPipeline>& pipeline = pipelines[target.color->format];
    if (!pipeline) pipeline = device.createPipeline(pipeline_for(target.color->format));
    if (!pipeline || !sampler || !upload_geometry(lists)) return;
    upload_texture(commands, blank);
    for (const DrawList* const list : lists)
        for (const DrawList::Run& run : list->runs)
            if (run.texture) upload_texture(commands, run.texture);

    const Point window{float(target.size().first), float(target.size().second)};
    commands.setFramebuffer(target);
    commands.setPipeline(*pipeline);
    commands.setViewport({0, 0, window.x, window.y});
    commands.setVertexBuffer(0, *vertices);
    commands.setIndexBuffer(*indices);
    uint32_t first_vertex = 0, first_index = 0;
    for (const DrawList* const list : lists) {
        draw_runs(commands, *list, window, first_vertex, first_index);
        first_vertex += uint32_t(list->vertices.size());
        first_index += uint32_t(list->indices.size());
    }
}

// It grows by half again of what is needed, so that it soon stops growing.
bool RenderInterface::reserve(std::unique_ptr<rhi::RenderBuffer>& buffer, uint64_t size, rhi::BufferUsage usage)
{
    constexpr uint64_t smallest = 4096;
    if (!buffer || buffer->size < size)
        buffer = device.createBuffer({std::max(size + size / 2, smallest), rhi::Heap::Upload, usage});
    return buffer && buffer->map();
}

bool RenderInterface::upload_geometry(std::span<const DrawList* const> lists)
{
    if (std::ranges::equal(lists, uploaded_versions, {}, &DrawList::version)) return true;
    uploaded_versions.clear();
    uint64_t vertex_count = 0, index_count = 0;
    for (const DrawList* const list : lists) {
        vertex_count += list->vertices.size();
        index_count += list->indices.size();
    }
    if (!reserve(vertices, vertex_count * sizeof(Vertex), rhi::Vertex)) return false;
    if (!reserve(indices, index_count * sizeof(uint32_t), rhi::Index)) return false;

    auto* next_vertex = static_cast<Vertex*>(vertices->map());
    auto* next_index = static_cast<uint32_t*>(indices->map());
    for (const DrawList* const list : lists) {
        next_vertex = std::ranges::copy(list->vertices, next_vertex).out;
        next_index = std::ranges::copy(list->indices, next_index).out;
        uploaded_versions.push_back(list->version);
    }
    return true;
}

void RenderInterface::upload_texture(rhi::RenderCommandList& commands, const SharedTexture& texture)
{
    const auto [entry, is_new] = copies.try_emplace(texture);
    Copy& copy = entry->second;
    if (!is_new && copy.version == texture->version) return;
    copy = {nullptr, device.createDescriptorSet(set_layout()), texture->version};
    if (!copy.set || std::max(texture->image.width, texture->image.height) > device.capabilities().maxTextureSize) return;
    copy.texture = rhi::createTexture(device, commands, texture->image, uploads.emplace_back());
    if (!copy.texture) return;
    copy.set->setSampler(sampler_binding, *sampler);
    copy.set->setTexture(texture_binding, *copy.texture);
}

void RenderInterface::draw_runs(rhi::RenderCommandList& commands, const DrawList& list, Point window, uint32_t first_vertex,
                                uint32_t first_index)
{
    for (std::size_t i = 0; i < list.runs.size(); ++i) {
        const DrawList::Run& run = list.runs[i];
        const uint32_t end = i + 1 < list.runs.size() ? list.runs[i + 1].first_index : uint32_t(list.indices.size());
        const Rect scissor = run.scissor.within({{}, window});
        if (scissor.is_empty()) continue;

        // Boxes share the run of a picture that the GPU can't have, and are drawn all the same.
        const bool has_picture = run.texture && copies.at(run.texture).texture;
        const SharedTexture& texture = has_picture ? run.texture : blank;
        if (!copies.at(texture).texture) continue;
        commands.setDescriptorSet(0, *copies.at(texture).set);
        commands.setPushConstants(Constants{window, texture->kind});
        commands.setScissor(
            {int32_t(scissor.start.x), int32_t(scissor.start.y), int32_t(scissor.end().x), int32_t(scissor.end().y)});
        commands.drawIndexed(end - run.first_index, first_index + run.first_index, int32_t(first_vertex));
    }
}

}
