#include "guest/memory.h"

#include <cstring>

#include <sys/mman.h>

namespace guest {

// Whatever index a list of words or small records is given, the PC's own memory is out of its reach.
constexpr std::size_t address_space = std::size_t(1) << 32, guard = 16 * address_space;
constexpr std::size_t page = 4096;  // of which translated code sees a flag: interruption.h

static u8* map_memory()
{
    void* const place =
        mmap(nullptr, guard + address_space + guard, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (place == MAP_FAILED) return nullptr;
    u8* const start = static_cast<u8*>(place) + guard;
    for (const auto& [used, size] : {std::pair(start, std::size_t(memory_size)), {start - memory_start - page, page}})
        if (mprotect(used, size, PROT_READ | PROT_WRITE) != 0) return nullptr;
    return start;
}

bool start_memory()
{
    if (!memory) memory = map_memory();
    return memory && madvise(memory, memory_size, MADV_DONTNEED) == 0;
}

void write_bytes(Ptr<void> destination, std::span<const u8> bytes)
{
    const Ptr<u8> place = destination.as<u8>();
    std::size_t i = 0;
    for (; i < bytes.size() && (place.address + i) % 4; ++i) place[s64(i)] = bytes[i];
    for (; i + 4 <= bytes.size(); i += 4) {
        u32 word;
        std::memcpy(&word, &bytes[i], 4);
        *(place + s64(i)).as<u32>() = __builtin_bswap32(word);
    }
    for (; i < bytes.size(); ++i) place[s64(i)] = bytes[i];
}

}
