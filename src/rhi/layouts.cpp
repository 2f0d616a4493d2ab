/*
 * Turns descriptions into Vulkan layouts and hands out descriptor sets. find() and allocate() both
 * go through findKind(), which caches by description, so a set fits every pipeline layout that has
 * an equal description at that place. Both helpers expect the caller to hold the mutex, which
 * can't be locked twice by one thread. The maps own what is made until close(); callers get bare
 * handles.
 */
#include "rhi/layouts.h"

#include "rhi/gpu.h"

#include <algorithm>

namespace rhi {

// The order of the ranges is part of the key: the same bindings listed differently make a second
// kind. Pointers into the map stay valid when more kinds are added.
Layouts::SetKind* Layouts::findKind(const DescriptorSetDesc& desc)
{
    if (const auto known = setKinds.find(desc); known != setKinds.end()) return &known->second;
    std::vector<VkDescriptorSetLayoutBinding> bindings;
    for (const auto& [type, binding] : desc) bindings.push_back({binding, VkDescriptorType(type), 1, VK_SHADER_STAGE_ALL});
    VkDescriptorSetLayoutCreateInfo info{VK_STRUCTURE_TYPE_DESCRIPTOR_SET_LAYOUT_CREATE_INFO};
    info.bindingCount = uint32_t(bindings.size());
    info.pBindings = bindings.data();
    decltype(SetKind::layout) layout(gpu.device);
    if (gpu.failed(vkCreateDescriptorSetLayout(gpu.device, &info, nullptr, &layout), "making a descriptor layout"))
        return nullptr;
    return &setKinds.emplace(desc, SetKind{std::move(layout)}).first->second;
}

VkPipelineLayout Layouts::find(const LayoutDesc& desc)
{
    const std::lock_guard lock(mutex);
    if (const auto known = pipelineLayouts.find(desc); known != pipelineLayouts.end()) return known->second;
    std::vector<VkDescriptorSetLayout> sets;
    for (const DescriptorSetDesc& set : desc.sets) {
        const SetKind* const kind = findKind(set);
        if (!kind) return nullptr;
        sets.push_back(kind->layout);
    }
    const VkPushConstantRange range{desc.push.stages, 0, desc.push.size};
    VkPipelineLayoutCreateInfo info{VK_STRUCTURE_TYPE_PIPELINE_LAYOUT_CREATE_INFO};
    info.setLayoutCount = uint32_t(sets.size());
    info.pSetLayouts = sets.data();
    // Vulkan allows no range of size zero, so without push constants none is passed.
    info.pushConstantRangeCount = desc.push.size != 0;
    info.pPushConstantRanges = &range;
    Owned<VkPipelineLayout, vkDestroyPipelineLayout> layout(gpu.device);
    if (gpu.failed(vkCreatePipelineLayout(gpu.device, &info, nullptr, &layout), "making a pipeline layout")) return nullptr;
    return pipelineLayouts.emplace(desc, std::move(layout)).first->second;
}

// Each new pool is twice as large as the one before.
Layouts::Pool* Layouts::findPool(SetKind& kind, const DescriptorSetDesc& desc)
{
    constexpr uint32_t smallest = 16;
    const auto found = std::ranges::find_if(kind.pools, [](const Pool& pool) { return pool.room > 0; });
    if (found != kind.pools.end()) return &*found;

    // The first pool has room for 16 sets, the second for 16 << 1 = 32, the third for 64. Each
    // range adds descriptors for that many sets, so a full pool runs out of everything at once.
    Pool pool{decltype(Pool::handle)(gpu.device), smallest << kind.pools.size()};
    std::vector<VkDescriptorPoolSize> sizes;
    for (const DescriptorRange& range : desc) sizes.push_back({VkDescriptorType(range.type), pool.room});
    VkDescriptorPoolCreateInfo info{VK_STRUCTURE_TYPE_DESCRIPTOR_POOL_CREATE_INFO};
    info.flags = VK_DESCRIPTOR_POOL_CREATE_FREE_DESCRIPTOR_SET_BIT;
    info.maxSets = pool.room;
    info.poolSizeCount = uint32_t(sizes.size());
    info.pPoolSizes = sizes.data();
    if (gpu.failed(vkCreateDescriptorPool(gpu.device, &info, nullptr, &pool.handle), "making a descriptor pool"))
        return nullptr;
    // A list, since each Set keeps a pointer to its Pool, which must not move when another is
    // added.
    return &kind.pools.emplace_back(std::move(pool));
}

Layouts::Set Layouts::allocate(const DescriptorSetDesc& desc)
{
    const std::lock_guard lock(mutex);
    SetKind* const kind = findKind(desc);
    Set set{.pool = kind ? findPool(*kind, desc) : nullptr};
    if (!set.pool) return {};
    const VkDescriptorSetLayout layout = kind->layout;
    VkDescriptorSetAllocateInfo info{VK_STRUCTURE_TYPE_DESCRIPTOR_SET_ALLOCATE_INFO};
    info.descriptorPool = set.pool->handle;
    info.descriptorSetCount = 1;
    info.pSetLayouts = &layout;
    if (gpu.failed(vkAllocateDescriptorSets(gpu.device, &info, &set.handle), "making a descriptor set")) return {};
    // Counted only after success, so that room matches the sets really taken.
    --set.pool->room;
    return set;
}

// An empty set, as a failed allocate() returns it, is ignored. Others must be released before
// close(), which destroys their pools.
void Layouts::release(const Set& set)
{
    if (!set.handle) return;
    const std::lock_guard lock(mutex);
    vkFreeDescriptorSets(gpu.device, set.pool->handle, 1, &set.handle);
    ++set.pool->room;
}

void Layouts::close()
{
    pipelineLayouts.clear();
    setKinds.clear();
}

}
