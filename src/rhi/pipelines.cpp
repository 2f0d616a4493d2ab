/*
 * Builds compute and graphics pipelines from plain descriptions and writes resources into
 * descriptor sets. Each RenderPipeline constructor takes its layout from the shared cache, wraps
 * the shaders in StageInfo objects and makes the handle in a single Vulkan call; when any step
 * fails the handle stays null, which isReady() reports. The create structures point at one another
 * and at locals, so all of them must live until that call returns. The setters of
 * RenderDescriptorSet all end in write(), which looks up the descriptor type by binding.
 */
#include "rhi/pipelines.h"

#include <algorithm>

namespace rhi {

namespace {

// One shader of a pipeline, for as long as the pipeline is being made.
class StageInfo {
    Owned<VkShaderModule, vkDestroyShaderModule> shader;
    std::vector<VkSpecializationMapEntry> entries;
    // Points into entries and into the caller's constants, so both must outlive the making of the
    // pipeline.
    VkSpecializationInfo specialization{};

public:
    VkPipelineShaderStageCreateInfo info{VK_STRUCTURE_TYPE_PIPELINE_SHADER_STAGE_CREATE_INFO};

    StageInfo(Gpu& gpu, Stage stage, Code code, const std::vector<SpecConstant>& constants) : shader(gpu.device)
    {
        VkShaderModuleCreateInfo module{VK_STRUCTURE_TYPE_SHADER_MODULE_CREATE_INFO};
        module.codeSize = code.size_bytes();
        module.pCode = code.data();
        // The result is not needed here: after a failure the module stays null, and the pipeline
        // constructors check for that.
        gpu.failed(vkCreateShaderModule(gpu.device, &module, nullptr, &shader), "making a shader");
        for (const SpecConstant& constant : constants)
            entries.push_back({constant.id, uint32_t(entries.size() * sizeof constant + offsetof(SpecConstant, value)), 4});
        // Taken only after the loop, because growing the vector moves its entries.
        specialization = {uint32_t(entries.size()), entries.data(), constants.size() * sizeof(SpecConstant), constants.data()};
        info.stage = VkShaderStageFlagBits(stage);
        info.module = shader;
        info.pName = "main";
        info.pSpecializationInfo = &specialization;
    }
    // A copy's info would still point at the specialization of the object it was copied from.
    StageInfo(const StageInfo&) = delete;
};

// Translates slots and elements into Vulkan's arrays and owns them while info points at them;
// hence no copies. Every slot advances per vertex, none per instance. Without slots and elements
// both counts are zero, which suits shaders that work out their vertices themselves.
class VertexInput {
    std::vector<VkVertexInputBindingDescription> slots;
    std::vector<VkVertexInputAttributeDescription> elements;

public:
    VkPipelineVertexInputStateCreateInfo info{VK_STRUCTURE_TYPE_PIPELINE_VERTEX_INPUT_STATE_CREATE_INFO};

    explicit VertexInput(const GraphicsPipelineDesc& desc)
    {
        for (const auto& [slot, stride] : desc.slots) slots.push_back({slot, stride, VK_VERTEX_INPUT_RATE_VERTEX});
        for (const auto& [location, slot, format, offset] : desc.elements)
            elements.push_back({location, slot, VkFormat(format), offset});
        info.vertexBindingDescriptionCount = uint32_t(slots.size());
        info.pVertexBindingDescriptions = slots.data();
        info.vertexAttributeDescriptionCount = uint32_t(elements.size());
        info.pVertexAttributeDescriptions = elements.data();
    }
    VertexInput(const VertexInput&) = delete;
};

}

RenderPipeline::RenderPipeline(Gpu& gpu, const ComputePipelineDesc& desc)
    : layout(gpu.layouts.find(desc.layout)),
      handle(gpu.device),
      bindPoint(VK_PIPELINE_BIND_POINT_COMPUTE),
      push(desc.layout.push)
{
    // The module is destroyed when the constructor ends. Vulkan allows that, as a finished
    // pipeline no longer needs it.
    const StageInfo shader(gpu, ComputeStage, desc.shader, desc.constants);
    if (!layout || !shader.info.module) return;
    VkComputePipelineCreateInfo info{VK_STRUCTURE_TYPE_COMPUTE_PIPELINE_CREATE_INFO};
    info.stage = shader.info;
    info.layout = layout;
    gpu.failed(vkCreateComputePipelines(gpu.device, nullptr, 1, &info, nullptr, &handle), "making a compute pipeline");
}

// The casts work because Blend and BlendOp take their values from Vulkan's own enums. The order
// must follow the fields of the Vulkan structure. A writeMask of 15 lets all four channels
// through, one bit for each.
static VkPipelineColorBlendAttachmentState blending(const BlendDesc& desc)
{
    return {desc.on,
            VkBlendFactor(desc.srcColor),
            VkBlendFactor(desc.dstColor),
            VkBlendOp(desc.colorOp),
            VkBlendFactor(desc.srcAlpha),
            VkBlendFactor(desc.dstAlpha),
            VkBlendOp(desc.alphaOp),
            desc.writeMask};
}

RenderPipeline::RenderPipeline(Gpu& gpu, const GraphicsPipelineDesc& desc)
    : layout(gpu.layouts.find(desc.layout)),
      handle(gpu.device),
      bindPoint(VK_PIPELINE_BIND_POINT_GRAPHICS),
      push(desc.layout.push)
{
    // Both shaders get the same constants; Vulkan ignores an id that a shader doesn't declare.
    const StageInfo vertex(gpu, VertexStage, desc.vertex, desc.constants), pixel(gpu, PixelStage, desc.pixel, desc.constants);
    if (!layout || !vertex.info.module || !pixel.info.module) return;
    const VkPipelineShaderStageCreateInfo stages[] = {vertex.info, pixel.info};

    const VertexInput input(desc);
    VkPipelineInputAssemblyStateCreateInfo assembly{VK_STRUCTURE_TYPE_PIPELINE_INPUT_ASSEMBLY_STATE_CREATE_INFO};
    assembly.topology = VK_PRIMITIVE_TOPOLOGY_TRIANGLE_LIST;
    VkPipelineViewportStateCreateInfo viewport{VK_STRUCTURE_TYPE_PIPELINE_VIEWPORT_STATE_CREATE_INFO};
    // Only the counts are fixed here. The viewport and scissor themselves are dynamic, so the
    // command list must set both before it draws.
    viewport.viewportCount = viewport.scissorCount = 1;
    VkPipelineRasterizationStateCreateInfo raster{VK_STRUCTURE_TYPE_PIPELINE_RASTERIZATION_STATE_CREATE_INFO};
    // In Vulkan, turning clamping on also turns off clipping at the near and far planes, so this
    // one flag covers both meanings of depthClip.
    raster.depthClampEnable = !desc.depthClip;
    raster.cullMode = VkCullModeFlags(desc.cull);
    raster.frontFace = VK_FRONT_FACE_CLOCKWISE;
    raster.lineWidth = 1;

    // positions.sampleLocationsInfo is a copy of locations.info, but still points at the places
    // inside locations, which therefore has to stay alive until the pipeline is made.
    const SampleLocations locations(desc.multisampling);
    VkPipelineSampleLocationsStateCreateInfoEXT positions{VK_STRUCTURE_TYPE_PIPELINE_SAMPLE_LOCATIONS_STATE_CREATE_INFO_EXT};
    positions.sampleLocationsEnable = true;
    positions.sampleLocationsInfo = locations.info;
    VkPipelineMultisampleStateCreateInfo samples{VK_STRUCTURE_TYPE_PIPELINE_MULTISAMPLE_STATE_CREATE_INFO};
    samples.rasterizationSamples = VkSampleCountFlagBits(desc.multisampling.sampleCount);
    // Chained only where the GPU can move samples; elsewhere the pipeline quietly keeps the
    // standard positions.
    if (desc.multisampling.customPositions && gpu.movableSamples) samples.pNext = &positions;

    VkPipelineDepthStencilStateCreateInfo depth{VK_STRUCTURE_TYPE_PIPELINE_DEPTH_STENCIL_STATE_CREATE_INFO};
    depth.depthTestEnable = desc.depthTest;
    depth.depthWriteEnable = desc.depthWrite;
    depth.depthCompareOp = VkCompareOp(desc.depthCompare);
    const VkPipelineColorBlendAttachmentState attachment = blending(desc.blend);
    VkPipelineColorBlendStateCreateInfo blend{VK_STRUCTURE_TYPE_PIPELINE_COLOR_BLEND_STATE_CREATE_INFO};
    // One target or none. The same count goes into targets below, since the two have to agree.
    blend.attachmentCount = desc.colorFormat != Format::Unknown;
    blend.pAttachments = &attachment;

    constexpr VkDynamicState changing[] = {VK_DYNAMIC_STATE_VIEWPORT, VK_DYNAMIC_STATE_SCISSOR};
    VkPipelineDynamicStateCreateInfo dynamic{VK_STRUCTURE_TYPE_PIPELINE_DYNAMIC_STATE_CREATE_INFO};
    dynamic.dynamicStateCount = std::size(changing);
    dynamic.pDynamicStates = changing;

    const VkFormat colorFormat = VkFormat(desc.colorFormat);
    // Takes the place of a render pass: the pipeline only knows the formats of its targets, and
    // must be used with targets of just these formats.
    VkPipelineRenderingCreateInfo targets{VK_STRUCTURE_TYPE_PIPELINE_RENDERING_CREATE_INFO};
    targets.colorAttachmentCount = blend.attachmentCount;
    targets.pColorAttachmentFormats = &colorFormat;
    targets.depthAttachmentFormat = VkFormat(desc.depthFormat);

    VkGraphicsPipelineCreateInfo info{VK_STRUCTURE_TYPE_GRAPHICS_PIPELINE_CREATE_INFO};
    info.pNext = &targets;
    info.stageCount = std::size(stages);
    info.pStages = stages;
    info.pVertexInputState = &input.info;
    info.pInputAssemblyState = &assembly;
    info.pViewportState = &viewport;
    info.pRasterizationState = &raster;
    info.pMultisampleState = &samples;
    info.pDepthStencilState = &depth;
    info.pColorBlendState = &blend;
    info.pDynamicState = &dynamic;
    info.layout = layout;
    gpu.failed(vkCreateGraphicsPipelines(gpu.device, nullptr, 1, &info, nullptr, &handle), "making a graphics pipeline");
}

// The binding must be one of those the set was made with, as its type comes from there. Vulkan
// reads only the pointer that fits this type, so the callers pass null for the others. It also
// copies the contents during the call, which is why they can pass the address of a local.
void RenderDescriptorSet::write(uint32_t binding, const VkDescriptorBufferInfo* buffer, const VkDescriptorImageInfo* image,
                                VkBufferView view)
{
    const auto range = std::ranges::find(ranges, binding, &DescriptorRange::binding);
    VkWriteDescriptorSet write{VK_STRUCTURE_TYPE_WRITE_DESCRIPTOR_SET};
    write.dstSet = handle;
    write.dstBinding = binding;
    write.descriptorCount = 1;
    write.descriptorType = VkDescriptorType(range->type);
    write.pBufferInfo = buffer;
    write.pImageInfo = image;
    write.pTexelBufferView = &view;
    vkUpdateDescriptorSets(gpu.device, 1, &write, 0, nullptr);
}

void RenderDescriptorSet::setBuffer(uint32_t binding, const RenderBuffer& buffer, uint64_t size)
{
    const VkDescriptorBufferInfo info{buffer.handle, 0, size};
    write(binding, &info, nullptr, nullptr);
}

void RenderDescriptorSet::setBuffer(uint32_t binding, RenderBuffer& buffer, Format format)
{
    // The view belongs to the buffer, which must therefore outlive the use of this set. If no view
    // can be made, the binding keeps what it had.
    if (const VkBufferView view = buffer.view(format)) write(binding, nullptr, nullptr, view);
}

void RenderDescriptorSet::setTexture(uint32_t binding, const RenderTexture& texture, TextureLayout layout)
{
    // The layout is a promise, not a transition: the texture must be in it when the shaders run.
    const VkDescriptorImageInfo info{nullptr, texture.view, VkImageLayout(layout)};
    write(binding, nullptr, &info, nullptr);
}

void RenderDescriptorSet::setSampler(uint32_t binding, const RenderSampler& sampler)
{
    const VkDescriptorImageInfo info{sampler.handle, nullptr, VK_IMAGE_LAYOUT_UNDEFINED};
    write(binding, nullptr, &info, nullptr);
}

}
