// Models and images are known by handles: the bank above the number there. 0 is none.
#pragma once

#include "game/core/data/model_file.h"
#include "game/library/memory.h"

namespace game {

constexpr u16 handle_of(s32 bank, s32 number) { return u16(bank << 10 | number); }
constexpr s32 bank_of(u16 handle) { return handle >> 10; }

// Null for a handle beyond its bank.
Ptr<ObjectHeader> model_header(u16 handle);
Ptr<TextureHeader> image_header(u16 handle);

// Searches the banks that are ready, whose headers are sorted by name. A last bank below 0 is the last there is.
template <class Header> Ptr<Header> find_named(const Global<Bank<Header>[64]>& banks, Ptr<u8> name, u16& handle, s8 first_bank,
                                               s8 last_bank, const decltype(compare_names)& compare = compare_names)
{
    const auto order = [&](Header& header) { return compare(name, address_of(header.name)); };
    const s32 last = last_bank < 0 || last_bank >= resource_bank_count ? resource_bank_count - 1 : last_bank;
    for (s32 i = std::max<s32>(first_bank, 0); i <= last; ++i) {
        if (!resource_table[i].ready || !resource_table[i].bank_type) continue;
        const Bank<Header>& bank = banks[i];
        const auto found = std::partition_point(bank.begin(), bank.end(), [&](Header& header) { return order(header) > 0; });
        if (found == bank.end() || order(*found) != 0) continue;
        handle = handle_of(i, s32(found - bank.begin()));
        return address_of(*found);
    }
    handle = 0;
    return nullptr;
}

extern Routine<bool(s16 model, s16 slot, u16 image)> model_set_entry_value;  // a negative slot stands for all

// In the banks that are ready; a last bank below 0 is the last there is. The name counts with 15 characters.
extern Routine<u16(Ptr<u8> name, s8 first_bank, s8 last_bank, s32)> find_model_by_name;
inline u16 find_model(Ptr<u8> name) { return find_model_by_name(name, 0, resource_bank_count - 1, 1); }

extern Routine<s32(Resource resource)> resource_kept_bank;  // its type, or 0 when it is no bank

}
