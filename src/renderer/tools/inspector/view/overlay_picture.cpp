#include "renderer/tools/inspector/view/overlay_picture.h"

#include "renderer/tools/inspector/shaders/compiled.h"

namespace Vantor {

constexpr u32 bind_sampler = 0, bind_letters = 1;

OverlayPicture copyOverlay(const ImDrawData& drawn, std::shared_ptr<const rhi::Image> letters)
{
    OverlayPicture picture;
    picture.letters = std::move(letters);
    for (int i = 0; i < drawn.CmdListsCount; ++i) {
        const ImDrawList* const list = drawn.CmdLists[i];
        const u32 firstVertex = u32(picture.vertices.size());
        picture.vertices.insert(picture.vertices.end(), list->VtxBuffer.begin(), list->VtxBuffer.end());
        for (const ImDrawCmd& command : list->CmdBuffer) {
            const ImVec4& clip = command.ClipRect;
            const rhi::Rect scissor{std::max(s32(clip.x), 0), std::max(s32(clip.y), 0), s32(clip.z), s32(clip.w)};
            if (scissor.left >= scissor.right || scissor.top >= scissor.bottom) continue;
            picture.runs.push_back({scissor, u32(picture.indices.size()), command.ElemCount});
            for (const ImDrawIdx index : std::span(list->IdxBuffer.Data + command.IdxOffset, command.ElemCount))
                picture.indices.push_back(firstVertex + command.VtxOffset + index);
        }
    }
    return picture;
}

std::shared_ptr<const rhi::Image> copyLetters(ImFontAtlas& fonts)
{
    unsigned char* coverage = nullptr;
    int width = 0, height = 0;
    fonts.GetTexDataAsAlpha8(&coverage, &width, &height);
    return std::make_shared<rhi::Image>(rhi::Image{.format = rhi::Format::R8_UNORM,
                                                   .width = u32(width),
                                                   .height = u32(height),
                                                   .blockBytes = 1,
                                                   .texels = {coverage, coverage + width * height}});
}

static rhi::DescriptorSetDesc overlaySet()
{
    return {{rhi::RangeType::Sampler, bind_sampler}, {rhi::RangeType::Texture, bind_letters}};
}

static rhi::GraphicsPipelineDesc describeOverlay(rhi::Format window)
{
    return {
        .layout = {{overlaySet()}, {sizeof(ImVec2), rhi::VertexStage}},
        .vertex = shaders::overlayVertex,
        .pixel = shaders::overlayPixel,
        .slots = {{0, sizeof(ImDrawVert)}},
        .elements = {{0, 0, rhi::Format::R32G32_FLOAT, offsetof(ImDrawVert, pos)},
                     {1, 0, rhi::Format::R32G32_FLOAT, offsetof(ImDrawVert, uv)},
                     {2, 0, rhi::Format::R8G8B8A8_UNORM, offsetof(ImDrawVert, col)}},
        .colorFormat = window,
        .blend = {.on = true,
                  .srcColor = rhi::Blend::SrcAlpha,
                  .dstColor = rhi::Blend::InvSrcAlpha,
                  .dstAlpha = rhi::Blend::InvSrcAlpha},
    };
}

bool OverlayPainter::prepareLetters(rhi::RenderCommandList& list, const std::shared_ptr<const rhi::Image>& wanted)
{
    if (letters == wanted) return texture && set;
    letters = wanted;
    texture = rhi::createTexture(device, list, *letters, upload);
    set = device.createDescriptorSet(overlaySet());
    if (!texture || !set || !sampler) return false;
    set->setSampler(bind_sampler, *sampler);
    set->setTexture(bind_letters, *texture);
    return true;
}

template <class T> static bool fillBuffer(rhi::RenderDevice& device, std::unique_ptr<rhi::RenderBuffer>& buffer,
                                          const std::vector<T>& values, rhi::BufferUsage usage)
{
    const u64 size = values.size() * sizeof(T);
    if (!buffer || buffer->size < size) buffer = device.createBuffer({size + size / 2, rhi::Heap::Upload, usage});
    if (buffer) std::ranges::copy(values, static_cast<T*>(buffer->map()));
    return buffer != nullptr;
}

void OverlayPainter::draw(rhi::RenderCommandList& list, const rhi::RenderFramebuffer& window, const OverlayPicture& picture)
{
    if (picture.runs.empty()) return;
    if (!pipeline) pipeline = device.createPipeline(describeOverlay(window.color->format));
    if (!pipeline || !prepareLetters(list, picture.letters) || !fillBuffer(device, vertices, picture.vertices, rhi::Vertex) ||
        !fillBuffer(device, indices, picture.indices, rhi::Index))
        return;
    const auto [width, height] = window.size();
    list.setFramebuffer(window);
    list.setPipeline(*pipeline);
    list.setDescriptorSet(0, *set);
    list.setViewport({0, 0, float(width), float(height)});
    list.setPushConstants(ImVec2(float(width), float(height)));
    list.setVertexBuffer(0, *vertices);
    list.setIndexBuffer(*indices);
    for (const auto& [scissor, firstIndex, count] : picture.runs) {
        list.setScissor(
            {scissor.left, scissor.top, std::min(scissor.right, s32(width)), std::min(scissor.bottom, s32(height))});
        list.drawIndexed(count, firstIndex);
    }
}

}
