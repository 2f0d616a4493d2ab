// Which resource stands at which binding. The shaders declare them once more.
#pragma once

#include "rhi/pipelines.h"

#include <array>

namespace Vantor {

// Sets of the fixed pipelines.
inline const rhi::DescriptorSetDesc textureSet{{rhi::RangeType::Texture, 1}};
// Read at 1, written at 2. Texture decoding has the same layout.
inline const rhi::DescriptorSetDesc boxFilterSet{{rhi::RangeType::Texture, 1}, {rhi::RangeType::ReadWriteTexture, 2}};
inline const rhi::DescriptorSetDesc framebufferUploadSet{{rhi::RangeType::FormattedBuffer, 1},    // new pixels
                                                         {rhi::RangeType::FormattedBuffer, 2},    // old ones
                                                         {rhi::RangeType::StructuredBuffer, 3}};  // how many have changed
// Writable, since here the shader fills the buffer.
inline const rhi::DescriptorSetDesc framebufferReadbackSet{{rhi::RangeType::ReadWriteFormattedBuffer, 1}};
inline const rhi::DescriptorSetDesc framebufferReinterpretSet{{rhi::RangeType::Texture, 1},
                                                              {rhi::RangeType::Texture, 2},  // the palette
                                                              {rhi::RangeType::ReadWriteTexture, 3}};
// Starts at binding 0, while changesDrawSet, which reads three textures, starts at 1. A number
// from one set can't be carried over to the other.
inline const rhi::DescriptorSetDesc changesWriteSet{{rhi::RangeType::ReadWriteTexture, 0},   // colours
                                                    {rhi::RangeType::ReadWriteTexture, 1},   // depths
                                                    {rhi::RangeType::ReadWriteTexture, 2}};  // which have changed
inline const rhi::DescriptorSetDesc changesDrawSet{
    {rhi::RangeType::Texture, 1}, {rhi::RangeType::Texture, 2}, {rhi::RangeType::Texture, 3}};
// A copy made at start-up, so it has to stand below boxFilterSet, and a change to that set changes
// this one as well.
inline const rhi::DescriptorSetDesc textureDecodeSet = boxFilterSet;

// A function, not a constant, because the sampler is built into the set. The set holds its
// address, so the sampler must outlive any use of the description.
inline rhi::DescriptorSetDesc videoInterfaceSet(const rhi::RenderSampler& sampler)
{
    return {{rhi::RangeType::Texture, 1}, {rhi::RangeType::Sampler, 2, &sampler}};
}

// Sets of the passes over vertices.
inline const rhi::DescriptorSetDesc rspProcessSet = [] {
    // Bindings 1 to 21 without a gap, twelve formatted buffers and then nine structured ones. One
    // more formatted buffer in the first loop would move all structured ones up by one, in the
    // shader too.
    rhi::DescriptorSetDesc set;
    for (uint32_t binding = 1; binding <= 12; ++binding) set.push_back({rhi::RangeType::FormattedBuffer, binding});
    for (uint32_t binding = 13; binding <= 21; ++binding) set.push_back({rhi::RangeType::StructuredBuffer, binding});
    return set;
}();
inline const rhi::DescriptorSetDesc rspWorldSet = [] {
    // Four formatted buffers at 1 to 4, then six structured ones at 5 to 10.
    rhi::DescriptorSetDesc set;
    for (uint32_t binding = 1; binding <= 4; ++binding) set.push_back({rhi::RangeType::FormattedBuffer, binding});
    for (uint32_t binding = 5; binding <= 10; ++binding) set.push_back({rhi::RangeType::StructuredBuffer, binding});
    return set;
}();
inline const rhi::DescriptorSetDesc rspModifySet{{rhi::RangeType::FormattedBuffer, 1}, {rhi::RangeType::StructuredBuffer, 2}};
inline const rhi::DescriptorSetDesc vertexTestZSet{
    {rhi::RangeType::StructuredBuffer, 1}, {rhi::RangeType::StructuredBuffer, 2}, {rhi::RangeType::StructuredBuffer, 3}};

// Sets 0 to 3 of the raster pipelines.
constexpr std::size_t commonSamplerCount = 18;
// The place in the array decides the binding: samplers[0] stands at 7 and samplers[17] at 24.
// Reordering the array therefore changes which sampler a shader gets. The pointers must stay valid
// while the description is in use.
inline rhi::DescriptorSetDesc commonSet(const std::array<const rhi::RenderSampler*, commonSamplerCount>& samplers)
{
    rhi::DescriptorSetDesc set{{rhi::RangeType::ConstantBuffer, 1}};  // FrameParams
    // Ends at 6 because the samplers start at 7. Another buffer here needs that start moved as
    // well.
    for (uint32_t binding = 2; binding <= 6; ++binding) set.push_back({rhi::RangeType::StructuredBuffer, binding});
    for (uint32_t i = 0; i < samplers.size(); ++i) set.push_back({rhi::RangeType::Sampler, 7 + i, samplers[i]});
    return set;
}
// Eight textures at 0 to 7 and eight samplers at 8 to 15. Unlike in commonSet, no samplers are
// named here, so they have to be supplied with the set.
inline const rhi::DescriptorSetDesc tileTextureSet = [] {
    rhi::DescriptorSetDesc set;
    for (uint32_t binding = 0; binding < 8; ++binding) set.push_back({rhi::RangeType::Texture, binding});
    for (uint32_t binding = 8; binding < 16; ++binding) set.push_back({rhi::RangeType::Sampler, binding});
    return set;
}();
inline const rhi::DescriptorSetDesc tmemPoolSet{{rhi::RangeType::StructuredBuffer, 0}};  // 4096 bytes for each texture
// Each entry names its binding, so a number may be left out, as 1 is here.
inline const rhi::DescriptorSetDesc framebufferSet{{rhi::RangeType::ConstantBuffer, 0},  // FramebufferParams
                                                   {rhi::RangeType::Texture, 2}};        // the depth behind a decal

}
