/*
 * Manages one color or depth picture at the PC's resolution and the ways to fill, read and shrink
 * it. Multisampled color has a second texture with one sample per pixel. beginDrawing marks that
 * one as outdated, and resolve renews it when somebody wants to read, so resolve must come before
 * readTexture. Content can come from a target of the other kind, from another color target or from
 * decoded console memory. Growing throws the content away, so sizes have to be settled before
 * anything is drawn.
 */
#include "renderer/draw/targets/render_target.h"

#include "renderer/draw/targets/resource_pool.h"
#include "renderer/record/framebuffers/picture_sizes.h"

#include <algorithm>
#include <cmath>

namespace Vantor {

using rhi::TextureLayout;

ScaledSize computeScaledSize(u32 width, u32 height, const Float2& scale, u32 maxTextureSize)
{
    const auto limit = [&](u32 size) { return std::clamp(size, 1u, maxTextureSize); };
    const u32 scaledWidth = limit(scaled(width, scale[0])), unstretched = limit(scaled(width, scale[1]));
    // A scale below one half rounds to 0, and the modulo below would then divide by zero.
    const u32 step = std::max(u32(std::lround(scale[1])), 1u);
    // The border is what a picture stretched in one direction leaves on each side. For a width of
    // 320 and scales of 4 and 3, it is (1280 - 960) / 2 = 160. Either width may be the larger, and
    // they are unsigned, hence the maximum and minimum.
    const u32 border = (std::max(unstretched, scaledWidth) - std::min(unstretched, scaledWidth)) / 2;
    // The last value is what the border lacks to a multiple of step: 160 % 3 is 1, so 2 are
    // missing. The outer modulo makes it 0, not step, when the border already fits.
    return {scaledWidth, limit(scaled(height, scale[1])), (step - border % step) % step};
}

float evenWidthScale(u32 width, float scale, u32 maxTextureSize)
{
    const u32 scaledWidth = std::clamp(scaled(width, scale), 1u, maxTextureSize);
    // An odd width gets one more pixel: 321 at a scale of 3 gives 963, which becomes 964, and a
    // scale of about 3.003. The width must not be 0.
    return float(scaledWidth + scaledWidth % 2) / float(width);
}

RenderTarget::Readable RenderTarget::createReadable(rhi::RenderDevice& device, const rhi::TextureDesc& desc,
                                                    const char* name) const
{
    Readable result{device.createTexture(desc), device.createDescriptorSet(textureSet)};
    // It is both or neither, so whoever finds a texture can use its set without a check.
    if (!result.texture || !result.set) return {};
    result.texture->setName(name + std::to_string(id));
    result.set->setTexture(bindSource, *result.texture);
    return result;
}

bool RenderTarget::resize(RenderWorker& worker, u32 wantedWidth, u32 wantedHeight)
{
    // False means that the content is still there. True means that the texture was replaced, or
    // that it couldn't be made and the target is now empty.
    if (wantedWidth <= width() && wantedHeight <= height()) return false;
    // Each direction keeps its larger value: 400x100 asked for 200x200 becomes 400x200. This has
    // to be read before the old textures are given away below.
    rhi::TextureDesc desc{std::max(wantedWidth, width()), std::max(wantedHeight, height()), format(),
                          kind == Depth ? rhi::DepthTarget : rhi::RenderTarget};
    desc.multisampling = multisampling;
    for (Readable* const old : {&drawn, &resolved}) worker.keep(std::make_shared<Readable>(std::exchange(*old, {})));
    drawn = createReadable(worker.device, desc, kind == Depth ? "Render Target Depth #" : "Render Target Color #");
    if (isEmpty() || kind == Depth || sampleCount() == 1) return true;
    desc.multisampling = {};
    resolved = createReadable(worker.device, desc, "Render Target Color Resolved #");
    // Without the second texture, resolve would take the target for one that needs no resolving,
    // and readers would get a multisampled texture. An empty target makes the other operations
    // return early.
    if (!resolved.texture) drawn = {};
    return true;
}

void RenderTarget::beginDrawing(rhi::RenderCommandList& list, const rhi::Viewport& viewport, const rhi::Rect& scissor)
{
    list.barrier(*texture(), kind == Depth ? TextureLayout::DepthWrite : TextureLayout::ColorWrite, rhi::Graphics);
    list.setFramebuffer(kind == Depth ? rhi::RenderFramebuffer{nullptr, texture()} : rhi::RenderFramebuffer{texture()});
    list.setViewport(viewport);
    list.setScissor(scissor);
    // Set for targets without a second texture too, where resolve ignores it.
    needsResolve = true;
}

void RenderTarget::clear(RenderWorker& worker)
{
    if (isEmpty()) return;
    // A clear needs no viewport or scissor, but it has to go through here so that the resolved
    // texture counts as outdated.
    beginDrawing(*worker.list, {}, {});
    if (kind == Depth) worker.list->clearDepth(1);
    else worker.list->clearColor({0, 0, 0, 1});
}

void RenderTarget::copyFromTarget(RenderWorker& worker, const ShaderLibrary& library, RenderTarget& source,
                                  const rhi::Rect& area)
{
    if (isEmpty() || source.isEmpty() || source.kind == kind) return;
    // Only this target's bounds are applied here. Viewport and scissor are both set to what
    // remains, so the triangle covers just that area.
    const rhi::Rect inside{std::max(area.left, 0), std::max(area.top, 0), std::min(area.right, s32(width())),
                           std::min(area.bottom, s32(height()))};
    if (inside.left >= inside.right || inside.top >= inside.bottom) return;

    const bool hasSamples = source.sampleCount() > 1;
    // The source is read as it was drawn, without a resolve, so besides the direction its sample
    // count decides on the shader.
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

void RenderTarget::drawCopy(RenderWorker& worker, const rhi::RenderPipeline& pipeline, Readable& source, u32 copiedWidth,
                            u32 copiedHeight)
{
    rhi::RenderCommandList& list = *worker.list;
    list.barrier(*source.texture, TextureLayout::ShaderRead, rhi::Graphics);
    // The copy goes to the texture that others read, which with multisampling is the resolved one.
    // The samples in drawn stay as they were.
    list.barrier(*readTexture(), TextureLayout::ColorWrite, rhi::Graphics);
    list.setFramebuffer({readTexture()});
    list.setViewport({0, 0, float(copiedWidth), float(copiedHeight)});
    list.setScissor({0, 0, s32(copiedWidth), s32(copiedHeight)});
    list.setPipeline(pipeline);
    list.setDescriptorSet(0, *source.set);
    list.setPushConstants(TextureCopyCB{{0, 0}, {float(copiedWidth), float(copiedHeight)}});
    list.draw(3);
    // The readable texture is now the newest. If the mark stayed, the next resolve would overwrite
    // it with the older samples.
    needsResolve = false;
}

void RenderTarget::copyTarget(RenderWorker& worker, const ShaderLibrary& library, RenderTarget& source)
{
    if (isEmpty() || source.isEmpty() || kind == Depth || source.kind == Depth) return;
    source.resolve(worker, library);
    // Pixels are copied one to one from the top left corner, as far as both targets reach. A
    // source 640 wide fills only the first 640 columns of a target 800 wide.
    drawCopy(worker, *library.textureCopy, source.readable(), std::min(width(), source.width()),
             std::min(height(), source.height()));
    // These describe the copied pixels and so go with them, as downsample and copyFromRam
    // calculate with them.
    resolutionScale = source.resolutionScale;
    downsampleFactor = source.downsampleFactor;
    misalignment = source.misalignment;
}

void RenderTarget::resolve(RenderWorker& worker, const ShaderLibrary& library)
{
    // Depth and single-sampled color have no second texture, and are read directly.
    if (!resolved.texture || !needsResolve) return;
    if (library.usesHardwareResolve) {
        worker.list->barrier(*drawn.texture, TextureLayout::CopySource, rhi::Copy);
        worker.list->barrier(*resolved.texture, TextureLayout::CopyDestination, rhi::Copy);
        worker.list->resolveTexture(*resolved.texture, 0, 0, *drawn.texture, {0, 0, s32(width()), s32(height())});
        needsResolve = false;
    } else drawCopy(worker, *library.textureResolve, drawn, width(), height());
}

rhi::RenderTexture* RenderTarget::downsample(RenderWorker& worker, const ShaderLibrary& library)
{
    if (isEmpty()) return nullptr;
    resolve(worker, library);
    const u32 factor = downsampleFactor;
    // The factor must be at least 1. The division drops a remainder, so 1282 / 4 gives 320, and a
    // target smaller than the factor still yields one pixel.
    const u32 newWidth = std::max(width() / factor, 1u), newHeight = std::max(height() / factor, 1u);
    // Unlike in resize, a larger texture won't do, since the result is handed out as a whole
    // picture.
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
    // The shift is only horizontal, as computeScaledSize derives the misalignment from widths
    // alone.
    list.setPushConstants(BoxFilterCB{{s32(width()), s32(height())}, {s32(factor), s32(factor)}, {s32(misalignment), 0}});
    list.dispatch((newWidth + 7) / 8, (newHeight + 7) / 8);
    worker.keep(std::move(set));
    // The target still owns the texture, and the next call replaces it if the size has changed. It
    // is left in the General layout, so the caller needs a barrier before sampling it.
    return downsampled.get();
}

void RenderTarget::copyFromRam(RenderWorker& worker, const ShaderLibrary& library, PooledTextures& changes, u32 changedWidth,
                               u32 changedHeight, u32 top)
{
    if (isEmpty()) return;
    // A picture that is stretched in one direction keeps its shape in the middle.
    const auto [sx, sy] = resolutionScale;
    // The smaller scale applies to both directions, and the rest is split evenly. At scales of 4
    // and 3, a picture of 320x240 is drawn at 960x720 with x = 160. At 2 and 3 it is drawn at
    // 640x480 and moved down by 120.
    const float scale = std::min(sx, sy);
    rhi::Viewport viewport{0, float(top) * sy, float(changedWidth) * scale, float(changedHeight) * scale};
    if (sx > sy) viewport.x = (float(changedWidth) * sx - viewport.width) / 2;
    else viewport.y += (float(changedHeight) * sy - viewport.height) / 2;
    // Rounded outwards, so that pixels that the viewport covers only in part aren't cut off at the
    // edges.
    const rhi::Rect scissor{s32(std::floor(viewport.x)), s32(std::floor(viewport.y)),
                            s32(std::ceil(viewport.x + viewport.width)), s32(std::ceil(viewport.y + viewport.height))};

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
