// What everything on one GPU shares.
#pragma once

#include "rhi/gpu_choice.h"
#include "rhi/layouts.h"

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <list>
#include <map>
#include <mutex>

namespace rhi {

// The GPU's memory. It is handed out in parts of large blocks: drivers allow few allocations, and make them slowly.
class Memory {
    struct Block {
        Owned<VkDeviceMemory, vkFreeMemory> memory;
        uint32_t type;
        uint64_t size;
        std::byte* mapped = nullptr;
        std::map<uint64_t, uint64_t> free{{0, size}};  // sizes by offset
    };

public:
    class Part {
        friend Memory;
        Memory* owner = nullptr;
        Block* block = nullptr;
        uint64_t size = 0;

    public:
        uint64_t offset = 0;

        Part() = default;
        Part(Part&& other) noexcept { *this = std::move(other); }
        Part& operator=(Part&& other) noexcept;
        ~Part();
        explicit operator bool() const { return block; }
        VkDeviceMemory memory() const { return block->memory; }
        std::byte* mapped() const { return block->mapped ? block->mapped + offset : nullptr; }
    };

    explicit Memory(Gpu& gpu) : gpu(gpu) {}
    Part allocate(const VkMemoryRequirements& needed, Heap heap);  // empty when there is none left
    void close() { blocks.clear(); }                               // before the device goes

private:
    Block* addBlock(uint32_t type, uint64_t size);
    Part take(Block& block, uint64_t size, uint64_t alignment);
    Part allocate(uint32_t type, uint64_t size, uint64_t alignment);
    void release(Block& block, uint64_t offset, uint64_t size);

    Gpu& gpu;
    std::mutex mutex;
    std::list<Block> blocks;
};

struct Gpu {
    VkPhysicalDevice physical = nullptr;
    VkDevice device = nullptr;
    VkPhysicalDeviceLimits limits{};
    uint64_t maxBufferSize = 0;
    VkSampleCountFlags movableSamples = 0;  // the counts of samples whose positions can be chosen
    VkPhysicalDeviceMemoryProperties memoryTypes{};

    // All threads share one queue. Presents have another, unless the driver has only this one, as many do.
    struct Queue {
        std::mutex mutex;
        VkQueue handle = nullptr;
    };
    uint32_t queueFamily = 0;
    Queue queue, secondQueue;
    Queue& presentQueue() { return secondQueue.handle ? secondQueue : queue; }

    std::atomic<bool> lost = false;
    Memory memory{*this};
    Layouts layouts{*this};

    // Says once why something can't be made or done, since who can't show a picture tries again with the next. A lost device is
    // remembered.
    bool failed(VkResult result, const char* what);
    void waitUntilIdle();
};

}
