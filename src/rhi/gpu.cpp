#include "rhi/gpu.h"

#include "base/log.h"

#include <algorithm>

namespace rhi {

constexpr uint64_t block_size = 64 << 20;
constexpr uint64_t largest_part = 16 << 20;  // what is larger gets a block of its own

static uint64_t roundUp(uint64_t value, uint64_t step) { return (value + step - 1) / step * step; }

bool Gpu::failed(VkResult result, const char* what)
{
    if (result >= 0) return false;
    if (result != VK_ERROR_DEVICE_LOST)
        base::log_once("Vulkan: " + std::string(what) + " failed (" + std::to_string(result) + ")");
    else if (!lost.exchange(true)) base::log("Vulkan: the device was lost");
    return true;
}

void Gpu::waitUntilIdle()
{
    for (Queue* const used : {&queue, &secondQueue}) {
        if (!used->handle) continue;
        const std::lock_guard lock(used->mutex);
        const VkResult result = vkQueueWaitIdle(used->handle);  // at once when the device is lost
        if (!lost) failed(result, "waiting for the GPU");
    }
}

Memory::Block* Memory::addBlock(uint32_t type, uint64_t size)
{
    VkMemoryAllocateInfo info{VK_STRUCTURE_TYPE_MEMORY_ALLOCATE_INFO};
    info.allocationSize = size;
    info.memoryTypeIndex = type;
    Owned<VkDeviceMemory, vkFreeMemory> memory(gpu.device);
    if (vkAllocateMemory(gpu.device, &info, nullptr, &memory) != VK_SUCCESS) return nullptr;
    void* mapped = nullptr;
    if (gpu.memoryTypes.memoryTypes[type].propertyFlags & VK_MEMORY_PROPERTY_HOST_VISIBLE_BIT &&
        vkMapMemory(gpu.device, memory, 0, VK_WHOLE_SIZE, 0, &mapped) != VK_SUCCESS)
        return nullptr;
    return &blocks.emplace_back(Block{std::move(memory), type, size, static_cast<std::byte*>(mapped)});
}

Memory::Part Memory::take(Block& block, uint64_t size, uint64_t alignment)
{
    for (const auto& [begin, length] : block.free) {
        const uint64_t start = begin, end = begin + length;
        const uint64_t offset = roundUp(start, alignment);
        if (offset + size > end) continue;
        block.free.erase(start);
        if (offset > start) block.free[start] = offset - start;
        if (offset + size < end) block.free[offset + size] = end - offset - size;
        Part part;
        part.owner = this;
        part.block = &block;
        part.offset = offset;
        part.size = size;
        return part;
    }
    return {};
}

Memory::Part Memory::allocate(uint32_t type, uint64_t size, uint64_t alignment)
{
    for (Block& block : blocks)
        if (block.type == type)
            if (Part part = take(block, size, alignment)) return part;
    Block* block = size > largest_part ? nullptr : addBlock(type, block_size);
    if (!block) block = addBlock(type, size);
    return block ? take(*block, size, alignment) : Part();
}

// When the GPU's own memory is full, the PC's is slow but there.
Memory::Part Memory::allocate(const VkMemoryRequirements& needed, Heap heap)
{
    // Buffers and images may not share a page of this size.
    const uint64_t page = gpu.limits.bufferImageGranularity;
    const std::lock_guard lock(mutex);
    for (const uint32_t type : findMemoryTypes(gpu.memoryTypes, needed.memoryTypeBits, heap))
        if (Part part = allocate(type, roundUp(needed.size, page), std::max(needed.alignment, page))) return part;
    return {};
}

void Memory::release(Block& block, uint64_t offset, uint64_t size)
{
    const std::lock_guard lock(mutex);
    auto place = block.free.emplace(offset, size).first;
    if (const auto next = std::next(place); next != block.free.end() && offset + size == next->first) {
        place->second += next->second;
        block.free.erase(next);
    }
    if (place != block.free.begin())
        if (const auto before = std::prev(place); before->first + before->second == offset) {
            before->second += place->second;
            block.free.erase(place);
        }

    // One empty block of each type stays: what is made and dropped in each frame would need a new one every time.
    const auto isEmpty = [](const Block& other) { return !other.free.empty() && other.free.begin()->second == other.size; };
    if (!isEmpty(block)) return;
    const bool isOwn = block.size != block_size;
    blocks.remove_if([&block, type = block.type, isOwn, isEmpty](const Block& other) {
        return (&other == &block) == isOwn && other.type == type && isEmpty(other);
    });
}

Memory::Part& Memory::Part::operator=(Part&& other) noexcept
{
    std::swap(owner, other.owner);
    std::swap(block, other.block);
    std::swap(offset, other.offset);
    std::swap(size, other.size);
    return *this;
}

Memory::Part::~Part()
{
    if (block) owner->release(*block, offset, size);
}

}
