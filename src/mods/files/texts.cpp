#include "mods/files/texts.h"

#include "runtime/mod_heap.h"

namespace zarn::mods {

std::string read_text(Ptr<u8> text)
{
    std::string copy;
    for (; text.address - memory_start < memory_size && *text; ++text) copy += char(u8(*text));
    return copy;
}

Ptr<u8> hand_out_text(std::string_view text)
{
    constexpr u32 granule = 16;
    if (text.size() >= memory_size) return nullptr;
    const u32 length = u32(text.size());
    const Ptr<u8> copy = alloc(length / granule * granule + granule).as<u8>();
    if (!copy) return nullptr;
    write_bytes(copy, {reinterpret_cast<const u8*>(text.data()), length});
    copy[length] = 0;
    return copy;
}

}
