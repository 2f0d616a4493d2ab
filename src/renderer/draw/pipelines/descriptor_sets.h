// What kind of resource stands at each binding of the shaders' sets.
#pragma once

#include "renderer/shaders/parts/records.h"
#include "rhi/pipelines.h"

namespace Vantor {

using rhi::RangeType;

// Resources of one kind, from the first binding to the last, behind those that a set has already.
inline rhi::DescriptorSetDesc withRange(rhi::DescriptorSetDesc set, RangeType type, u32 first, u32 last)
{
    // The last binding is included, so 3 to 5 adds three entries. A range covers every number
    // between its ends, so the binding constants named at its ends must stay in order, with
    // nothing of another kind between them.
    for (u32 binding = first; binding <= last; ++binding) set.push_back({type, binding});
    return set;
}

// Sets of the fixed pipelines.
inline const rhi::DescriptorSetDesc textureSet{{RangeType::Texture, bindSource}};
// The source is only sampled or loaded, while the result is written by the shader, hence two kinds
// of texture.
inline const rhi::DescriptorSetDesc boxFilterSet{{RangeType::Texture, bindSource}, {RangeType::ReadWriteTexture, bindResult}};
// This copies the set above at start-up, so it must stay below it: variables of one file are
// initialised in order.
inline const rhi::DescriptorSetDesc textureDecodeSet = boxFilterSet;
inline const rhi::DescriptorSetDesc videoInterfaceSet{{RangeType::Texture, bindSource},
                                                      {RangeType::Sampler, bindOutputSampler}};
// A new binding placed between these two constants joins the set without a change here.
inline const rhi::DescriptorSetDesc framebufferUploadSet =
    withRange({}, RangeType::StructuredBuffer, bindNewPixels, bindChangedCount);
inline const rhi::DescriptorSetDesc framebufferReadbackSet{{RangeType::StructuredBuffer, bindReadbackPixels}};
inline const rhi::DescriptorSetDesc framebufferReinterpretSet{{RangeType::Texture, bindSource},
                                                              {RangeType::Texture, bindReinterpretPalette},
                                                              {RangeType::ReadWriteTexture, bindReinterpretResult}};
// The same bindings as in changesDrawSet, but writable: one pass fills the textures and another
// reads them.
inline const rhi::DescriptorSetDesc changesWriteSet =
    withRange({}, RangeType::ReadWriteTexture, bindChangedColors, bindChangeMask);
inline const rhi::DescriptorSetDesc changesDrawSet = withRange({}, RangeType::Texture, bindChangedColors, bindChangeMask);

// Sets of the passes over vertices.
inline const rhi::DescriptorSetDesc rspProcessSet =
    withRange(withRange({}, RangeType::StructuredBuffer, bindPositions, bindColors), RangeType::StructuredBuffer,
              bindViewProjIndices, bindScreenColors);
// The first five bindings are listed singly, and only those from the previous transforms to the
// velocities are taken as a run.
inline const rhi::DescriptorSetDesc rspWorldSet =
    withRange({{RangeType::StructuredBuffer, bindPositions},
               {RangeType::StructuredBuffer, bindVelocities},
               {RangeType::StructuredBuffer, bindColors},
               {RangeType::StructuredBuffer, bindWorldIndices},
               {RangeType::StructuredBuffer, bindWorldTransforms}},
              RangeType::StructuredBuffer, bindPrevWorldTransforms, bindWorldVelocities);
// The edits are read through a format, the positions as plain records, so the two kinds can't be
// swapped.
inline const rhi::DescriptorSetDesc rspModifySet{{RangeType::FormattedBuffer, bindEdits},
                                                 {RangeType::StructuredBuffer, bindEditedPositions}};
inline const rhi::DescriptorSetDesc vertexTestZSet =
    withRange({}, RangeType::StructuredBuffer, bindTestedPositions, bindTestedFaces);

// Sets of the raster pipelines.
inline const rhi::DescriptorSetDesc commonSet =
    withRange({{RangeType::ConstantBuffer, bindFrameParams}}, RangeType::StructuredBuffer, bindRDPParams, bindRenderParams);
// Textures and samplers each take one binding for each tile of a call. The last is included, hence
// the minus one: with 8 tiles, the textures would end at bindTileTextures + 7.
inline const rhi::DescriptorSetDesc tileTextureSet =
    withRange(withRange({}, RangeType::Texture, bindTileTextures, bindTileTextures + tilesPerCall - 1), RangeType::Sampler,
              bindTileSamplers, bindTileSamplers + tilesPerCall - 1);
inline const rhi::DescriptorSetDesc tmemPoolSet{{RangeType::StructuredBuffer, bindTmemPool}};  // 4096 bytes for each texture
// PairRecorder has two sets of this kind, one for writing depth and one for reading it. As their
// layout is the same, it can change between them without another pipeline layout.
inline const rhi::DescriptorSetDesc framebufferSet{{RangeType::ConstantBuffer, bindFramebufferParams},
                                                   {RangeType::Texture, bindBackgroundDepth}};

}
