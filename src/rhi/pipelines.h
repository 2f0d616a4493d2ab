// Pipelines, and the sets that bind resources to their shaders.
#pragma once

#include "rhi/resources.h"

#include <span>

namespace rhi {

using Code = std::span<const uint32_t>;  // SPIR-V, entered at "main"

struct SpecConstant {
    uint32_t id, value;
};

struct ComputePipelineDesc {
    LayoutDesc layout = {};
    Code shader = {};
    std::vector<SpecConstant> constants = {};
};

enum class Cull { None = VK_CULL_MODE_NONE, Front = VK_CULL_MODE_FRONT_BIT, Back = VK_CULL_MODE_BACK_BIT };
enum class Compare { Less = VK_COMPARE_OP_LESS, Always = VK_COMPARE_OP_ALWAYS };
enum class Blend {
    Zero = VK_BLEND_FACTOR_ZERO,
    One = VK_BLEND_FACTOR_ONE,
    SrcAlpha = VK_BLEND_FACTOR_SRC_ALPHA,
    InvSrcAlpha = VK_BLEND_FACTOR_ONE_MINUS_SRC_ALPHA,
    Src1Color = VK_BLEND_FACTOR_SRC1_COLOR,  // each channel of the shader's second result for itself
    InvSrc1Color = VK_BLEND_FACTOR_ONE_MINUS_SRC1_COLOR,
};
enum class BlendOp {
    Add = VK_BLEND_OP_ADD,
    Subtract = VK_BLEND_OP_SUBTRACT,
    ReverseSubtract = VK_BLEND_OP_REVERSE_SUBTRACT,  // target minus source
};

struct BlendDesc {
    bool on = false;
    Blend srcColor = Blend::One, dstColor = Blend::Zero;
    BlendOp colorOp = BlendOp::Add;
    Blend srcAlpha = Blend::One, dstAlpha = Blend::Zero;
    BlendOp alphaOp = BlendOp::Add;
    uint8_t writeMask = 15;

    bool operator==(const BlendDesc&) const = default;
};

struct VertexSlot {
    uint32_t slot, stride;
};
struct VertexElement {
    uint32_t location, slot;
    Format format;
    uint32_t offset;
};

// Triangle lists; clockwise is the front.
struct GraphicsPipelineDesc {
    LayoutDesc layout = {};
    Code vertex = {}, pixel = {};
    std::vector<SpecConstant> constants = {};  // of both shaders
    std::vector<VertexSlot> slots = {};
    std::vector<VertexElement> elements = {};
    Format colorFormat = Format::Unknown;  // unknown: no such target
    BlendDesc blend = {};
    Format depthFormat = Format::Unknown;
    bool depthTest = false, depthWrite = false;
    Compare depthCompare = Compare::Always;
    bool depthClip = true;  // off: depths beyond the near and far planes are clamped, and nothing is cut there
    Cull cull = Cull::None;
    Multisampling multisampling = {};
};

class RenderPipeline {
public:
    RenderPipeline(Gpu& gpu, const ComputePipelineDesc& desc);
    RenderPipeline(Gpu& gpu, const GraphicsPipelineDesc& desc);

    const VkPipelineLayout layout;
    Owned<VkPipeline, vkDestroyPipeline> handle;
    const VkPipelineBindPoint bindPoint;
    const PushConstants push;

    bool isReady() const { return handle; }
};

// What shaders find at the bindings of a set. It is only written while no running command list uses it; what no shader
// looks at may stay unwritten.
class RenderDescriptorSet {
    Gpu& gpu;
    DescriptorSetDesc ranges;
    const Layouts::Set set;

    void write(uint32_t binding, const VkDescriptorBufferInfo*, const VkDescriptorImageInfo*, VkBufferView);

public:
    RenderDescriptorSet(Gpu& gpu, const DescriptorSetDesc& desc) : gpu(gpu), ranges(desc), set(gpu.layouts.allocate(desc)) {}
    ~RenderDescriptorSet() { gpu.layouts.release(set); }
    RenderDescriptorSet(const RenderDescriptorSet&) = delete;

    const VkDescriptorSet handle = set.handle;

    bool isReady() const { return handle; }
    void setBuffer(uint32_t binding, const RenderBuffer& buffer, uint64_t size = VK_WHOLE_SIZE);
    void setBuffer(uint32_t binding, RenderBuffer& buffer, Format format);
    void setTexture(uint32_t binding, const RenderTexture& texture, TextureLayout layout = TextureLayout::ShaderRead);
    void setSampler(uint32_t binding, const RenderSampler& sampler);
};

}
