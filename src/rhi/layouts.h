// What shaders expect to be bound. A program knows few such layouts, so each is made once, and its sets come from pools of its own.
#pragma once

#include "rhi/vulkan.h"

#include <compare>
#include <cstdint>
#include <list>
#include <map>
#include <mutex>

namespace rhi {

enum class RangeType {
    ConstantBuffer = VK_DESCRIPTOR_TYPE_UNIFORM_BUFFER,
    StructuredBuffer = VK_DESCRIPTOR_TYPE_STORAGE_BUFFER,  // for reading and writing
    FormattedBuffer = VK_DESCRIPTOR_TYPE_UNIFORM_TEXEL_BUFFER,
    ReadWriteFormattedBuffer = VK_DESCRIPTOR_TYPE_STORAGE_TEXEL_BUFFER,
    Texture = VK_DESCRIPTOR_TYPE_SAMPLED_IMAGE,
    ReadWriteTexture = VK_DESCRIPTOR_TYPE_STORAGE_IMAGE,
    Sampler = VK_DESCRIPTOR_TYPE_SAMPLER,
};

struct DescriptorRange {
    RangeType type;
    uint32_t binding;

    auto operator<=>(const DescriptorRange&) const = default;
};
using DescriptorSetDesc = std::vector<DescriptorRange>;

enum Stage : uint32_t {
    VertexStage = VK_SHADER_STAGE_VERTEX_BIT,
    PixelStage = VK_SHADER_STAGE_FRAGMENT_BIT,
    ComputeStage = VK_SHADER_STAGE_COMPUTE_BIT,
};

struct PushConstants {
    uint32_t size = 0, stages = 0;

    auto operator<=>(const PushConstants&) const = default;
};

// Sets that are bound stay so when the next pipeline has the same layout.
struct LayoutDesc {
    std::vector<DescriptorSetDesc> sets = {};
    PushConstants push = {};

    auto operator<=>(const LayoutDesc&) const = default;
};

struct Gpu;

// For any thread. What can't be made comes back null.
class Layouts {
public:
    struct Pool {
        Owned<VkDescriptorPool, vkDestroyDescriptorPool> handle;
        uint32_t room;  // for so many more sets
    };
    struct Set {
        VkDescriptorSet handle = nullptr;
        Pool* pool = nullptr;
    };

    explicit Layouts(Gpu& gpu) : gpu(gpu) {}
    VkPipelineLayout find(const LayoutDesc& desc);
    Set allocate(const DescriptorSetDesc& desc);
    void release(const Set& set);
    void close();  // before the device goes

private:
    struct SetKind {
        Owned<VkDescriptorSetLayout, vkDestroyDescriptorSetLayout> layout;
        std::list<Pool> pools;
    };

    SetKind* findKind(const DescriptorSetDesc& desc);
    Pool* findPool(SetKind& kind, const DescriptorSetDesc& desc);

    Gpu& gpu;
    std::mutex mutex;
    std::map<DescriptorSetDesc, SetKind> setKinds;
    std::map<LayoutDesc, Owned<VkPipelineLayout, vkDestroyPipelineLayout>> pipelineLayouts;
};

}
