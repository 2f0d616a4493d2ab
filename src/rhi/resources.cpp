/*
 * Makes buffers, textures, samplers and timestamp queries, each owned by an object of its own.
 * Constructors report no error to the caller: they log it and leave the object without its handle,
 * memory or view. Buffers and textures follow the same steps: check the size against the GPU's
 * limits, make the object, ask what memory it needs, get that memory and bind it. Views come last,
 * since Vulkan wants memory bound before them.
 */
#include "rhi/resources.h"

#include "base/log.h"

namespace rhi {

SampleLocations::SampleLocations(const Multisampling& multisampling)
{
    for (std::size_t i = 0; i < std::size(places); ++i) {
        const auto [x, y] = multisampling.positions[i];
        // Positions count sixteenths of a texel from its center, while Vulkan counts from the
        // corner, from 0 to 1. So -8 becomes 0, 0 becomes 0.5 and 7 becomes 15 / 16 = 0.9375.
        places[i] = {(float(x) + 8) / 16, (float(y) + 8) / 16};
    }
    info.sType = VK_STRUCTURE_TYPE_SAMPLE_LOCATIONS_INFO_EXT;
    info.sampleLocationsPerPixel = VkSampleCountFlagBits(multisampling.sampleCount);
    info.sampleLocationGridSize = {1, 1};
    // All places are filled, but Vulkan reads only as many as there are samples.
    info.sampleLocationsCount = multisampling.sampleCount;
    // Points into this very object, so info is valid only as long as it lives and stays where it
    // is.
    info.pSampleLocations = places;
}

// Said once, since who can't draw a picture tries again with the next.
static Memory::Part allocate(Gpu& gpu, const VkMemoryRequirements& needed, Heap heap)
{
    Memory::Part part = gpu.memory.allocate(needed, heap);
    if (!part) base::log_once("Vulkan: no memory left for " + std::to_string(needed.size) + " bytes");
    return part;
}

RenderBuffer::RenderBuffer(Gpu& gpu, const BufferDesc& desc) : gpu(gpu), handle(gpu.device), size(desc.size)
{
    // Storage buffers have a limit of their own, on how much a shader can see through one binding.
    // Vulkan allows no empty buffers, hence the check for zero.
    if (size == 0 || size > (desc.usage & Storage ? gpu.limits.maxStorageBufferRange : gpu.maxBufferSize)) {
        base::log_once("Vulkan: this GPU has no buffers of " + std::to_string(size) + " bytes");
        return;
    }
    VkBufferCreateInfo info{VK_STRUCTURE_TYPE_BUFFER_CREATE_INFO};
    info.size = size;
    // Any buffer can be copied from and to, whatever usage was asked for.
    info.usage = desc.usage | VK_BUFFER_USAGE_TRANSFER_SRC_BIT | VK_BUFFER_USAGE_TRANSFER_DST_BIT;
    if (gpu.failed(vkCreateBuffer(gpu.device, &info, nullptr, &handle), "making a buffer")) return;

    VkMemoryRequirements needed;
    vkGetBufferMemoryRequirements(gpu.device, handle, &needed);
    Memory::Part part = allocate(gpu, needed, desc.heap);
    if (!part || gpu.failed(vkBindBufferMemory(gpu.device, handle, part.memory(), part.offset), "placing a buffer")) return;
    // Kept only once everything has worked, so a buffer that couldn't be placed has no memory.
    memory = std::move(part);
}

// Makes one view of the whole buffer for each format and keeps it for the next call. A failure
// isn't remembered, so the next call tries again. Nothing is locked here, so two threads must not
// ask the same buffer at once.
VkBufferView RenderBuffer::view(Format format)
{
    for (const auto& [known, view] : views)
        if (known == format) return view;
    VkBufferViewCreateInfo info{VK_STRUCTURE_TYPE_BUFFER_VIEW_CREATE_INFO};
    info.buffer = handle;
    info.format = VkFormat(format);
    info.range = VK_WHOLE_SIZE;
    Owned<VkBufferView, vkDestroyBufferView> view(gpu.device);
    if (gpu.failed(vkCreateBufferView(gpu.device, &info, nullptr, &view), "viewing a buffer")) return nullptr;
    return views.emplace_back(format, std::move(view)).second;
}

RenderTexture::RenderTexture(Gpu& gpu, const TextureDesc& desc)
    : gpu(gpu),
      image(gpu.device),
      view(gpu.device),
      format(desc.format),
      width(desc.width),
      height(desc.height),
      samples(desc.multisampling),
      choosesSamples(desc.multisampling.customPositions && gpu.movableSamples && aspect() == VK_IMAGE_ASPECT_DEPTH_BIT)
{
    if (create(desc)) createView(desc.dimension, desc.channels);
}

// The image belongs to the swap chain. Only handle refers to it, while the owning image stays
// empty, so this object destroys its view but never the picture itself.
RenderTexture::RenderTexture(Gpu& gpu, VkImage swapChainImage, Format format, uint32_t width, uint32_t height)
    : gpu(gpu),
      image(gpu.device),
      handle(swapChainImage),
      view(gpu.device),
      format(format),
      width(width),
      height(height),
      samples({})
{
    createView(2);
}

bool RenderTexture::create(const TextureDesc& desc)
{
    VkImageCreateInfo info{VK_STRUCTURE_TYPE_IMAGE_CREATE_INFO};
    info.imageType = desc.dimension == 1 ? VK_IMAGE_TYPE_1D : VK_IMAGE_TYPE_2D;
    info.format = VkFormat(format);
    info.extent = {width, height, 1};
    info.mipLevels = desc.mipLevels;
    info.arrayLayers = 1;
    info.samples = VkSampleCountFlagBits(desc.multisampling.sampleCount);
    info.usage = desc.usage | VK_IMAGE_USAGE_SAMPLED_BIT | VK_IMAGE_USAGE_TRANSFER_SRC_BIT | VK_IMAGE_USAGE_TRANSFER_DST_BIT;
    // Vulkan demands this flag for depth images that are drawn with custom sample positions;
    // choosesSamples also makes sure that the GPU knows it.
    if (choosesSamples) info.flags = VK_IMAGE_CREATE_SAMPLE_LOCATIONS_COMPATIBLE_DEPTH_BIT_EXT;

    // Starts as zeros, and stays so for a combination the GPU doesn't support. Every width then
    // exceeds maxExtent.width, so the check below turns down unsupported formats along with
    // excessive sizes. For one dimension the greatest height is 1.
    VkImageFormatProperties possible{};
    vkGetPhysicalDeviceImageFormatProperties(gpu.physical, info.format, info.imageType, info.tiling, info.usage, info.flags,
                                             &possible);
    if (width == 0 || width > possible.maxExtent.width || height == 0 || height > possible.maxExtent.height ||
        !(possible.sampleCounts & info.samples)) {
        base::log_once("Vulkan: this GPU has no textures of " + std::to_string(width) + " x " + std::to_string(height) +
                       " texels with format " + std::to_string(info.format) + " and " + std::to_string(info.samples) +
                       " samples");
        return false;
    }
    if (gpu.failed(vkCreateImage(gpu.device, &info, nullptr, &image), "making a texture")) return false;

    VkMemoryRequirements needed;
    vkGetImageMemoryRequirements(gpu.device, image, &needed);
    memory = allocate(gpu, needed, Heap::Device);
    if (!memory) return false;
    // From here on handle stands for the image, whether it is owned, as here, or belongs to a swap
    // chain.
    handle = image;
    return !gpu.failed(vkBindImageMemory(gpu.device, image, memory.memory(), memory.offset), "placing a texture");
}

bool RenderTexture::createView(int dimension, const VkComponentMapping& channels)
{
    VkImageViewCreateInfo info{VK_STRUCTURE_TYPE_IMAGE_VIEW_CREATE_INFO};
    info.image = handle;
    info.viewType = dimension == 1 ? VK_IMAGE_VIEW_TYPE_1D : VK_IMAGE_VIEW_TYPE_2D;
    info.format = VkFormat(format);
    info.components = channels;
    // Covers every mip level, so shaders can choose among all of them, and the only array layer.
    info.subresourceRange = {aspect(), 0, VK_REMAINING_MIP_LEVELS, 0, 1};
    return !gpu.failed(vkCreateImageView(gpu.device, &info, nullptr, &view), "viewing a texture");
}

// D32_FLOAT is the one format treated as depth; another depth format would have to be added here
// to get a valid view.
VkImageAspectFlags RenderTexture::aspect() const
{
    return format == Format::D32_FLOAT ? VK_IMAGE_ASPECT_DEPTH_BIT : VK_IMAGE_ASPECT_COLOR_BIT;
}

void RenderTexture::setName(const std::string& name)
{
    // Null when the instance was started without the debug extension. Names only help debugging
    // tools, so nothing is lost.
    if (!vkSetDebugUtilsObjectNameEXT) return;
    VkDebugUtilsObjectNameInfoEXT info{VK_STRUCTURE_TYPE_DEBUG_UTILS_OBJECT_NAME_INFO_EXT};
    info.objectType = VK_OBJECT_TYPE_IMAGE;
    info.objectHandle = reinterpret_cast<uint64_t>(handle);
    info.pObjectName = name.c_str();
    vkSetDebugUtilsObjectNameEXT(gpu.device, &info);
}

RenderSampler::RenderSampler(Gpu& gpu, const SamplerDesc& desc) : handle(gpu.device)
{
    VkSamplerCreateInfo info{VK_STRUCTURE_TYPE_SAMPLER_CREATE_INFO};
    info.magFilter = info.minFilter = VkFilter(desc.filter);
    info.mipmapMode = VK_SAMPLER_MIPMAP_MODE_LINEAR;
    info.addressModeU = VkSamplerAddressMode(desc.u);
    info.addressModeV = VkSamplerAddressMode(desc.v);
    info.addressModeW = VK_SAMPLER_ADDRESS_MODE_CLAMP_TO_EDGE;
    info.mipLodBias = desc.lodBias;
    // An anisotropy of 16 on a GPU that manages 8 becomes 8. Zero switches the filter off in the
    // next line; any other value should be at least 1, the least Vulkan accepts with it on.
    info.maxAnisotropy = std::min(desc.anisotropy, gpu.limits.maxSamplerAnisotropy);
    info.anisotropyEnable = info.maxAnisotropy > 0;
    // No upper limit, so the smallest levels of a texture stay reachable.
    info.maxLod = VK_LOD_CLAMP_NONE;
    info.borderColor = VK_BORDER_COLOR_FLOAT_OPAQUE_BLACK;
    gpu.failed(vkCreateSampler(gpu.device, &info, nullptr, &handle), "making a sampler");
}

RenderQueryPool::RenderQueryPool(Gpu& gpu, uint32_t count) : gpu(gpu), handle(gpu.device), count(count)
{
    if (!gpu.limits.timestampComputeAndGraphics) return;  // it has no clock
    VkQueryPoolCreateInfo info{VK_STRUCTURE_TYPE_QUERY_POOL_CREATE_INFO};
    info.queryType = VK_QUERY_TYPE_TIMESTAMP;
    info.queryCount = count;
    gpu.failed(vkCreateQueryPool(gpu.device, &info, nullptr, &handle), "making timestamps");
}

// Gives the times in nanoseconds, in the order of the queries, without waiting for the GPU. A
// query that hasn't finished yields 0, which callers must not take for a time.
std::vector<uint64_t> RenderQueryPool::results() const
{
    // Matches what the two flags below make Vulkan write for each query: 64 bits of time, then 64
    // bits that are nonzero once the time is there.
    struct Result {
        uint64_t time, available;
    };
    std::vector<Result> results(count);
    vkGetQueryPoolResults(gpu.device, handle, 0, count, count * sizeof(Result), results.data(), sizeof(Result),
                          VK_QUERY_RESULT_64_BIT | VK_QUERY_RESULT_WITH_AVAILABILITY_BIT);
    std::vector<uint64_t> times;
    for (const Result& result : results)
        times.push_back(result.available ? uint64_t(double(result.time) * double(gpu.limits.timestampPeriod)) : 0);
    return times;
}

}
