/*
 * Keeps textures that hold pieces of render targets, so that later draws can sample them. Each
 * piece passes through two stages: prepare works out its place, size and texel mapping and sees to
 * a large enough texture, then record fills it, by a draw from a render target or by a compute
 * shader that reads another copy in a different pixel format. Such a reinterpretation takes its
 * measurements from its source's entry, so the source must be prepared, and later recorded, before
 * it. Between uses the textures rest in the ShaderRead layout.
 */
#include "renderer/draw/targets/framebuffer_copies.h"

#include "renderer/record/framebuffers/picture_sizes.h"

namespace Vantor {

using rhi::TextureLayout;

// An entry can outlive its texture, when creation failed or a reinterpretation had no source.
// Callers see this as an unknown number, so they need no check of their own.
const FramebufferCopy* FramebufferCopies::find(u64 id) const
{
    const auto found = copies.find(id);
    return found != copies.end() && found->second.texture ? &found->second : nullptr;
}

// A new texture is black, since the copy may fail.
void FramebufferCopies::makeRoom(RenderWorker& worker, FramebufferCopy& copy, bool usesHDR)
{
    // A scaled size may come out as 0, for instance 1 >> 1 for a halved width. The clamped size is
    // stored back, so record draws and dispatches with the same numbers that the texture was made
    // for.
    copy.width = std::clamp(copy.width, 1u, largest_picture);
    copy.height = std::clamp(copy.height, 1u, largest_picture);
    // Both directions must fit: a texture of 400x100 doesn't serve a copy of 200x200. A larger one
    // is used again under its old textureId.
    if (copy.texture && copy.width <= copy.texture->width && copy.height <= copy.texture->height) return;
    // Commands that are already in the list may still read the old texture, so the worker takes it
    // over instead of it being destroyed here.
    worker.keep(std::move(copy.texture));
    copy.texture = worker.device.createTexture({roundUpTexture(copy.width), roundUpTexture(copy.height),
                                                colorBufferFormat(usesHDR), rhi::RenderTarget | rhi::StorageTexture});
    copy.textureId = nextTextureId();
    if (!copy.texture) return;
    worker.list->barrier(*copy.texture, TextureLayout::ColorWrite, rhi::Graphics);
    worker.list->setFramebuffer({copy.texture.get()});
    worker.list->clearColor({0, 0, 0, 1});
    worker.list->barrier(*copy.texture, TextureLayout::ShaderRead, rhi::Graphics | rhi::Compute);
}

void FramebufferCopies::prepare(RenderWorker& worker, const TileCopy& operation, const Float2& scale, bool usesHDR)
{
    const TileCopyDescriptor& source = operation.source;
    FramebufferCopy& copy = copies[operation.id];
    copy.left = scaled(source.left, scale[0]);
    copy.top = scaled(source.top, scale[1]);
    // The difference is scaled, not the two edges, so rounding can't make the size depend on the
    // position. At a scale of 2, a source from 10 to 50 begins at 20 and is 80 wide.
    copy.width = scaled(source.right - source.left, scale[0]);
    copy.height = scaled(source.bottom - source.top, scale[1]);
    copy.ditherPattern = source.ditherPattern;
    // The number may have belonged to a reinterpretation before, whose shift and mask would
    // otherwise still apply.
    copy.scalesLeft = true;
    copy.texelShift = {0, 0};
    copy.texelMask = {~0u, ~0u};
    makeRoom(worker, copy, usesHDR);
}

// Smaller pixels are more of them.
void FramebufferCopies::prepare(RenderWorker& worker, const Reinterpretation& operation, bool usesHDR)
{
    const FramebufferCopy* const source = find(operation.sourceId);
    // This may insert an entry and rehash the map, but source stays valid, since an unordered_map
    // doesn't move its elements.
    FramebufferCopy& copy = copies[operation.id];
    if (!source) {
        worker.keep(std::move(copy.texture));
        return;
    }
    // Each step of siz doubles the bits of a pixel. From 2 to 1, growth is 1: a row of 100 pixels
    // becomes 200 and sampleScale 0.5. From 1 to 2 it is -1, which gives 50 pixels and 2.
    const int growth = operation.sourceSiz - operation.siz;
    copy.left = source->left;
    copy.top = source->top;
    copy.width = growth >= 0 ? source->width << growth : source->width >> -growth;
    copy.height = source->height;
    copy.sampleScale = std::ldexp(1.0f, -growth);
    copy.ditherPattern = source->ditherPattern;
    copy.scalesLeft = operation.scalesLeft;
    copy.texelShift = operation.texelShift;
    copy.texelMask = operation.texelMask;
    makeRoom(worker, copy, usesHDR);
}

void FramebufferCopies::record(RenderWorker& worker, const ShaderLibrary& library, const TileCopy& operation,
                               RenderTarget& source)
{
    const FramebufferCopy* const copy = find(operation.id);
    // Nothing is discarded before this test, so a copy that can't be made keeps what its texture
    // held, which is black if it is new.
    if (!copy || source.isEmpty()) return;
    source.resolve(worker, library);
    const Float2 size{float(copy->width), float(copy->height)};
    rhi::RenderCommandList& list = *worker.list;
    list.barrier(*source.readTexture(), TextureLayout::ShaderRead, rhi::Graphics);
    // The old content may go because the draw covers the whole copy. Beyond copy->width and
    // copy->height the texture is then undefined, and must not be sampled.
    list.discard(*copy->texture);
    list.barrier(*copy->texture, TextureLayout::ColorWrite, rhi::Graphics);
    list.setFramebuffer({copy->texture.get()});
    list.setViewport({0, 0, size[0], size[1]});
    list.setScissor({0, 0, s32(copy->width), s32(copy->height)});
    list.setPipeline(*library.textureCopy);
    list.setDescriptorSet(0, source.readSet());
    list.setPushConstants(TextureCopyCB{{float(copy->left), float(copy->top)}, size});
    list.draw(3);
    list.barrier(*copy->texture, TextureLayout::ShaderRead, rhi::Graphics | rhi::Compute);
}

void FramebufferCopies::record(RenderWorker& worker, const ShaderLibrary& library, const Reinterpretation& operation,
                               const std::shared_ptr<const Texture>& palette, u64 operationCounter)
{
    const FramebufferCopy* const source = find(operation.sourceId);
    const FramebufferCopy* const copy = find(operation.id);
    const std::shared_ptr<rhi::RenderDescriptorSet> set = worker.device.createDescriptorSet(framebufferReinterpretSet);
    rhi::RenderCommandList& list = *worker.list;
    // The set needs some texture in the palette's place even when there is no palette. This one is
    // made once and stays readable, so its barrier is only needed here.
    if (!noPalette) {
        noPalette = worker.device.createTexture({.width = 4, .format = rhi::Format::R8_UINT, .dimension = 1});
        if (noPalette) list.barrier(*noPalette, TextureLayout::ShaderRead, rhi::Compute);
    }
    if (!source || !copy || !set || !noPalette) return;
    const bool hasPalette = palette && palette->tmem;
    set->setTexture(bindSource, *source->texture);
    set->setTexture(bindReinterpretPalette, hasPalette ? *palette->tmem : *noPalette);
    set->setTexture(bindReinterpretResult, *copy->texture, TextureLayout::General);

    list.discard(*copy->texture);
    list.barrier(*copy->texture, TextureLayout::General, rhi::Compute);
    list.setPipeline(*library.fbReinterpret);
    list.setDescriptorSet(0, *set);
    // The palette number is passed one higher, since 0 tells the shader that there is none: tlut 0
    // becomes 1.
    list.setPushConstants(FbReinterpretCB{{copy->width, copy->height},
                                          copy->sampleScale,
                                          operation.sourceSiz,
                                          operation.sourceFmt,
                                          operation.siz,
                                          operation.fmt,
                                          hasPalette ? operation.tlut + 1 : 0,
                                          copy->ditherPattern,
                                          u32(operation.id + operationCounter),
                                          {copy->left, copy->top},
                                          library.usesHDR});
    // Rounded up to whole groups of 8 pixels: a width of 81 needs 11 groups, as 10 would leave out
    // the last column.
    list.dispatch((copy->width + 7) / 8, (copy->height + 7) / 8);
    list.barrier(*copy->texture, TextureLayout::ShaderRead, rhi::Graphics | rhi::Compute);
    worker.keep(set);
    // The palette is shared with others who may let go of it before the GPU has read it. The cast
    // only drops the const for keep.
    worker.keep(std::const_pointer_cast<Texture>(palette));
}

}
