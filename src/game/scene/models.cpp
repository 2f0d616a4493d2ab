#include "game/scene/models.h"

#include <algorithm>

namespace game {

template <class T> static Ptr<T> find_header(const Global<Bank<T>[64]>& banks, u16 handle)
{
    const Bank<T>& bank = banks[bank_of(handle)];
    const u32 number = handle & 0x3FF;
    return number < bank.count ? bank.headers + number : nullptr;
}

Ptr<ObjectHeader> model_header(u16 handle) { return find_header(model_object_headers, handle); }
Ptr<TextureHeader> image_header(u16 handle) { return find_header(model_texture_headers, handle); }

GAME_ROUTINE(0x8008B000, bool, model_set_entry_value)(s16 model, s16 slot, u16 image)
{
    const Ptr<ObjectHeader> header = model_header(u16(model));
    const s32 slots = header ? std::min<s32>(header->slot_count, object_slots) : 0;
    for (s32 i = 0; i < slots; ++i) {
        if (slot >= 0 && slot != i) continue;
        header->slots[i].image = image;
        header->slots[i].flags |= slot_has_handle;
    }
    return slot < slots;
}

}
