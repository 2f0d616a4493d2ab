// Buffers, textures and samplers. Whoever owns one keeps it until no running command list uses it.
#pragma once

#include "rhi/gpu.h"

#include <string>
#include <utility>
#include <vector>

namespace rhi {

// Vulkan's numbers under names for people.
enum class Format {
    Unknown = VK_FORMAT_UNDEFINED,
    R8_UNORM = VK_FORMAT_R8_UNORM,
    R8_UINT = VK_FORMAT_R8_UINT,
    R8_SINT = VK_FORMAT_R8_SINT,
    R8G8_UNORM = VK_FORMAT_R8G8_UNORM,
    R16_UINT = VK_FORMAT_R16_UINT,
    R5G5B5A1_UNORM = VK_FORMAT_R5G5B5A1_UNORM_PACK16,
    R8G8B8A8_UNORM = VK_FORMAT_R8G8B8A8_UNORM,
    B8G8R8A8_UNORM = VK_FORMAT_B8G8R8A8_UNORM,
    R32_UINT = VK_FORMAT_R32_UINT,
    R32_FLOAT = VK_FORMAT_R32_SFLOAT,
    R16G16B16A16_UNORM = VK_FORMAT_R16G16B16A16_UNORM,
    R32G32_FLOAT = VK_FORMAT_R32G32_SFLOAT,
    R32G32B32A32_FLOAT = VK_FORMAT_R32G32B32A32_SFLOAT,
    D32_FLOAT = VK_FORMAT_D32_SFLOAT,
    BC1_UNORM = VK_FORMAT_BC1_RGBA_UNORM_BLOCK,
    BC2_UNORM = VK_FORMAT_BC2_UNORM_BLOCK,
    BC3_UNORM = VK_FORMAT_BC3_UNORM_BLOCK,
    BC4_UNORM = VK_FORMAT_BC4_UNORM_BLOCK,
    BC5_UNORM = VK_FORMAT_BC5_UNORM_BLOCK,
    BC7_UNORM = VK_FORMAT_BC7_UNORM_BLOCK,
};

enum BufferUsage : uint32_t {
    Vertex = VK_BUFFER_USAGE_VERTEX_BUFFER_BIT,
    Index = VK_BUFFER_USAGE_INDEX_BUFFER_BIT,
    Storage = VK_BUFFER_USAGE_STORAGE_BUFFER_BIT,
    Constant = VK_BUFFER_USAGE_UNIFORM_BUFFER_BIT,
    Formatted = VK_BUFFER_USAGE_UNIFORM_TEXEL_BUFFER_BIT,
    FormattedStorage = VK_BUFFER_USAGE_STORAGE_TEXEL_BUFFER_BIT,
};

// Shaders may always sample a texture, and it can always be copied.
enum TextureUsage : uint32_t {
    RenderTarget = VK_IMAGE_USAGE_COLOR_ATTACHMENT_BIT,
    DepthTarget = VK_IMAGE_USAGE_DEPTH_STENCIL_ATTACHMENT_BIT,
    StorageTexture = VK_IMAGE_USAGE_STORAGE_BIT,
};

enum class TextureLayout {
    Undefined = VK_IMAGE_LAYOUT_UNDEFINED,
    General = VK_IMAGE_LAYOUT_GENERAL,  // for shaders that write
    ShaderRead = VK_IMAGE_LAYOUT_SHADER_READ_ONLY_OPTIMAL,
    ColorWrite = VK_IMAGE_LAYOUT_COLOR_ATTACHMENT_OPTIMAL,
    DepthWrite = VK_IMAGE_LAYOUT_DEPTH_STENCIL_ATTACHMENT_OPTIMAL,
    DepthRead = VK_IMAGE_LAYOUT_DEPTH_STENCIL_READ_ONLY_OPTIMAL,  // to test against it and sample it at once
    CopySource = VK_IMAGE_LAYOUT_TRANSFER_SRC_OPTIMAL,
    CopyDestination = VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL,
    Present = VK_IMAGE_LAYOUT_PRESENT_SRC_KHR,
};

struct Multisampling {
    uint32_t sampleCount = 1;
    int8_t positions[16][2] = {};  // sixteenths of a pixel from its centre
    bool customPositions = false;

    bool operator==(const Multisampling&) const = default;
};

// The same for Vulkan, in parts of a pixel from its corner.
class SampleLocations {
    VkSampleLocationEXT places[16];

public:
    explicit SampleLocations(const Multisampling& multisampling);
    SampleLocations(const SampleLocations&) = delete;
    VkSampleLocationsInfoEXT info{};
};

struct BufferDesc {
    uint64_t size;
    Heap heap = Heap::Device;
    uint32_t usage = 0;
};

struct TextureDesc {
    uint32_t width, height = 1;
    Format format;
    uint32_t usage = 0;
    uint32_t mipLevels = 1;
    Multisampling multisampling = {};
    int dimension = 2;
    VkComponentMapping channels = {};  // that shaders see; each its own unless it says otherwise
};

enum class Filter { Nearest = VK_FILTER_NEAREST, Linear = VK_FILTER_LINEAR };
enum class Address {
    Wrap = VK_SAMPLER_ADDRESS_MODE_REPEAT,
    Mirror = VK_SAMPLER_ADDRESS_MODE_MIRRORED_REPEAT,
    Clamp = VK_SAMPLER_ADDRESS_MODE_CLAMP_TO_EDGE,
    Border = VK_SAMPLER_ADDRESS_MODE_CLAMP_TO_BORDER,  // opaque black
};

struct SamplerDesc {
    Filter filter = Filter::Linear;
    Address u = Address::Clamp, v = Address::Clamp;
    float lodBias = 0;
    float anisotropy = 0;  // 0: off
};

// Who used something last: the next barrier waits for that.
struct LastUse {
    VkPipelineStageFlags2 stages = VK_PIPELINE_STAGE_2_NONE;
    VkAccessFlags2 access = VK_ACCESS_2_NONE;
};

class RenderBuffer {
    Gpu& gpu;
    Memory::Part memory;

public:
    RenderBuffer(Gpu& gpu, const BufferDesc& desc);

    Owned<VkBuffer, vkDestroyBuffer> handle;
    const uint64_t size;
    LastUse lastUse;

    bool isReady() const { return bool(memory); }
    void* map() const { return memory.mapped(); }  // stays valid; null in the device's heap on many PCs
    VkBufferView view(Format format);              // null when it can't be made

private:
    std::vector<std::pair<Format, Owned<VkBufferView, vkDestroyBufferView>>> views;
};

class RenderTexture {
    Gpu& gpu;
    Memory::Part memory;
    Owned<VkImage, vkDestroyImage> image;

    bool create(const TextureDesc& desc);
    bool createView(int dimension, const VkComponentMapping& channels = {});

public:
    RenderTexture(Gpu& gpu, const TextureDesc& desc);
    RenderTexture(Gpu& gpu, VkImage swapChainImage, Format format, uint32_t width, uint32_t height);

    VkImage handle = nullptr;
    Owned<VkImageView, vkDestroyImageView> view;
    const Format format;
    const uint32_t width, height;
    const SampleLocations samples;
    const bool choosesSamples = false;  // a depth texture whose sample positions are not the device's own
    TextureLayout layout = TextureLayout::Undefined;
    LastUse lastUse;

    bool isReady() const { return view; }
    std::pair<uint32_t, uint32_t> size() const { return {width, height}; }
    VkImageAspectFlags aspect() const;
    void setName(const std::string& name);  // for GPU debuggers
};

class RenderSampler {
public:
    RenderSampler(Gpu& gpu, const SamplerDesc& desc);

    Owned<VkSampler, vkDestroySampler> handle;

    bool isReady() const { return handle; }
};

class RenderQueryPool {
    Gpu& gpu;

public:
    RenderQueryPool(Gpu& gpu, uint32_t count);

    Owned<VkQueryPool, vkDestroyQueryPool> handle;
    const uint32_t count;

    bool isReady() const { return handle; }
    std::vector<uint64_t> results() const;  // nanoseconds, once the lists that wrote them have finished; 0 where none did
};

}
