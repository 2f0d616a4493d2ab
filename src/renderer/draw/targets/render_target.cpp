#include "renderer/draw/targets/render_target.h"

#include "renderer/draw/targets/resource_pool.h"
#include "renderer/record/framebuffers/picture_sizes.h"

#include <algorithm>
#include <cmath>

namespace Vantor {

using rhi::TextureLayout;

ScaledSize computeScaledSize(uint32_t width, uint32_t height, const Float2& scale, uint32_t maxTextureSize)
{
    const auto limit = [&](uint32_t size) { return std::clamp(size, 1u, maxTextureSize); };
    const uint32_t scaledWidth = limit(scaled(width, scale[0])), unstretched = limit(scaled(width, scale[1]));
    const uint32_t step = std::max(uint32_t(std::lround(scale[1])), 1u);
    const uint32_t border = (std::max(unstretched, scaledWidth) - std::min(unstretched, scaledWidth)) / 2;
    return {scaledWidth, limit(scaled(height, scale[1])), (step - border % step) % step};
}

float evenWidthScale(uint32_t width, float scale, uint32_t maxTextureSize)
{
    const uint32_t scaledWidth = std::clamp(scaled(width, scale), 1u, maxTextureSize);
    return float(scaledWidth + scaledWidth % 2) / float(width);
}

RenderTarget::Readable RenderTarget::createReadable(rhi::RenderDevice& device, const rhi::TextureDesc& desc,
                                                    const char* name) const
{
    Readable result{device.createTexture(desc), device.createDescriptorSet(textureSet)};
    if (!result.texture || !result.set) return {};
    result.texture->setName(name + std::to_string(id));
    result.set->setTexture(bindSource, *result.texture);
    return result;
}

bool RenderTarget::resize(RenderWorker& worker, uint32_t wantedWidth, uint32_t wantedHeight)
{
    if (wantedWidth <= width() && wantedHeight <= height()) return false;
    rhi::TextureDesc desc{std::max(wantedWidth, width()), std::max(wantedHeight, height()), format(),
                          kind == Depth ? rhi::DepthTarget : rhi::RenderTarget};
    desc.multisampling = multisampling;
    for (Readable* const old : {&drawn, &resolved}) worker.keep(std::make_shared<Readable>(std::exchange(*old, {})));
    drawn = createReadable(worker.device, desc, kind == Depth ? "Render Target Depth #" : "Render Target Color #");
    if (isEmpty() || kind == Depth || sampleCount() == 1) return true;
    desc.multisampling = {};
    resolved = createReadable(worker.device, desc, "Render Target Color Resolved #");
    if (!resolved.texture) drawn = {};
    return true;
}

void RenderTarget::beginDrawing(rhi::RenderCommandList& list, const rhi::Viewport& viewport, const rhi::Rect& scissor)
{
    list.barrier(*texture(), kind == Depth ? TextureLayout::DepthWrite : TextureLayout::ColorWrite, rhi::Graphics);
    list.setFramebuffer(kind == Depth ? rhi::RenderFramebuffer{nullptr, texture()} : rhi::RenderFramebuffer{texture()});
    list.setViewport(viewport);
    list.setScissor(scissor);
    needsResolve = true;
}

void RenderTarget::clear(RenderWorker& worker)
{
    if (isEmpty()) return;
    beginDrawing(*worker.list, {}, {});
    if (kind == Depth) worker.list->clearDepth(1);
    else worker.list->clearColor({0, 0, 0, 1});
}

void RenderTarget::copyFromTarget(RenderWorker& worker, const ShaderLibrary& library, RenderTarget& source,
                                  const rhi::Rect& area)
{
    if (isEmpty() || source.isEmpty() || source.kind == kind) return;
    const rhi::Rect inside{std::max(area.left, 0), std::max(area.top, 0), std::min(area.right, int32_t(width())),
                           std::min(area.bottom, int32_t(height()))};
    if (inside.left >= inside.right || inside.top >= inside.bottom) return;

    const bool hasSamples = source.sampleCount() > 1;
    const auto& pipeline = kind == Depth ? hasSamples ? library.copyColorToDepthMS : library.copyColorToDepth
                           : hasSamples  ? library.copyDepthToColorMS
                                         : library.copyDepthToColor;
    rhi::RenderCommandList& list = *worker.list;
    list.barrier(*source.texture(), TextureLayout::ShaderRead, rhi::Graphics);
    beginDrawing(list,
                 {float(inside.left), float(inside.top), float(inside.right - inside.left), float(inside.bottom - inside.top)},
                 inside);
    list.setPipeline(*pipeline);
    list.setDescriptorSet(0, *source.drawn.set);
    list.setPushConstants(RenderTargetCopyCB{usesHDR});
    list.draw(3);
}

void RenderTarget::drawCopy(RenderWorker& worker, const rhi::RenderPipeline& pipeline, Readable& source, uint32_t copiedWidth,
                            uint32_t copiedHeight)
{
    rhi::RenderCommandList& list = *worker.list;
    list.barrier(*source.texture, TextureLayout::ShaderRead, rhi::Graphics);
    list.barrier(*readTexture(), TextureLayout::ColorWrite, rhi::Graphics);
    list.setFramebuffer({readTexture()});
    list.setViewport({0, 0, float(copiedWidth), float(copiedHeight)});
    list.setScissor({0, 0, int32_t(copiedWidth), int32_t(copiedHeight)});
    list.setPipeline(pipeline);
    list.setDescriptorSet(0, *source.set);
    list.setPushConstants(TextureCopyCB{{0, 0}, {float(copiedWidth), float(copiedHeight)}});
    list.draw(3);
    needsResolve = false;
}

void RenderTarget::copyTarget(RenderWorker& worker, const ShaderLibrary& library, RenderTarget& source)
{
    if (isEmpty() || source.isEmpty() || kind == Depth || source.kind == Depth) return;
    source.resolve(worker, library);
    drawCopy(worker, *library.textureCopy, source.readable(), std::min(width(), source.width()),
             std::min(height(), source.height()));
    resolutionScale = source.resolutionScale;
    downsampleFactor = source.downsampleFactor;
    misalignment = source.misalignment;
}

void RenderTarget::resolve(RenderWorker& worker, const ShaderLibrary& library)
{
    if (!resolved.texture || !needsResolve) return;
    if (library.usesHardwareResolve) {
        worker.list->barrier(*drawn.texture, TextureLayout::CopySource, rhi::Copy);
        worker.list->barrier(*resolved.texture, TextureLayout::CopyDestination, rhi::Copy);
        worker.list->resolveTexture(*resolved.texture, 0, 0, *drawn.texture, {0, 0, int32_t(width()), int32_t(height())});
        needsResolve = false;
    } else drawCopy(worker, *library.textureResolve, drawn, width(), height());
}

rhi::RenderTexture* RenderTarget::downsample(RenderWorker& worker, const ShaderLibrary& library)
{
    if (isEmpty()) return nullptr;
    resolve(worker, library);
    const uint32_t factor = downsampleFactor;
    const uint32_t newWidth = std::max(width() / factor, 1u), newHeight = std::max(height() / factor, 1u);
    if (!downsampled || downsampled->size() != std::pair(newWidth, newHeight)) {
        worker.keep(std::move(downsampled));
        downsampled = worker.device.createTexture({newWidth, newHeight, format(), rhi::StorageTexture});
    }
    std::shared_ptr<rhi::RenderDescriptorSet> set = worker.device.createDescriptorSet(boxFilterSet);
    if (!downsampled || !set) return nullptr;
    set->setTexture(bindSource, *readTexture());
    set->setTexture(bindResult, *downsampled, TextureLayout::General);

    rhi::RenderCommandList& list = *worker.list;
    list.barrier(*readTexture(), TextureLayout::ShaderRead, rhi::Compute);
    list.barrier(*downsampled, TextureLayout::General, rhi::Compute);
    list.setPipeline(*library.boxFilter);
    list.setDescriptorSet(0, *set);
    list.setPushConstants(
        BoxFilterCB{{int32_t(width()), int32_t(height())}, {int32_t(factor), int32_t(factor)}, {int32_t(misalignment), 0}});
    list.dispatch((newWidth + 7) / 8, (newHeight + 7) / 8);
    worker.keep(std::move(set));
    return downsampled.get();
}

void RenderTarget::copyFromRam(RenderWorker& worker, const ShaderLibrary& library, PooledTextures& changes,
                               uint32_t changedWidth, uint32_t changedHeight, uint32_t top)
{
    if (isEmpty()) return;
    // A picture that is stretched in one direction keeps its shape in the middle.
    const auto [sx, sy] = resolutionScale;
    const float scale = std::min(sx, sy);
    rhi::Viewport viewport{0, float(top) * sy, float(changedWidth) * scale, float(changedHeight) * scale};
    if (sx > sy) viewport.x = (float(changedWidth) * sx - viewport.width) / 2;
    else viewport.y += (float(changedHeight) * sy - viewport.height) / 2;
    const rhi::Rect scissor{int32_t(std::floor(viewport.x)), int32_t(std::floor(viewport.y)),
                            int32_t(std::ceil(viewport.x + viewport.width)), int32_t(std::ceil(viewport.y + viewport.height))};

    rhi::RenderCommandList& list = *worker.list;
    list.barrier(*changes.values, TextureLayout::ShaderRead, rhi::Graphics);
    list.barrier(*changes.changes, TextureLayout::ShaderRead, rhi::Graphics);
    beginDrawing(list, viewport, scissor);
    list.setPipeline(kind == Depth ? *library.fbChangesDrawDepth : *library.fbChangesDrawColor);
    list.setDescriptorSet(0, *changes.drawSet);
    list.setPushConstants(FbChangesDrawCommonCB{{changedWidth, changedHeight}});
    list.draw(3);
}

}
