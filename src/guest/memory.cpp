#include "guest/memory.h"

#include <sys/mman.h>

namespace guest {

constexpr std::size_t address_space = std::size_t(1) << 32;

static u8* map_memory()
{
    void* const place = mmap(nullptr, 3 * address_space, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (place == MAP_FAILED) return nullptr;
    u8* const start = static_cast<u8*>(place) + address_space;
    return mprotect(start, memory_size, PROT_READ | PROT_WRITE) == 0 ? start : nullptr;
}

bool start_memory()
{
    if (!memory) memory = map_memory();
    return memory && madvise(memory, memory_size, MADV_DONTNEED) == 0;
}

}
