// What is loaded from the cartridge. A resource holds a bank of images or models, which handles refer to.
#pragma once

#include "os/messages.h"

namespace game {

struct ResourceEntry {
    GAP(0x00, 0x0C)
    Ptr<void> data;
    GAP(0x10, 0x14)
};

struct TextureHeader {
    GAP(0x00, 0x24)
};

struct ObjectSlot {
    Small<u16> value;
    Small<u16> flags;
    GAP(0x04, 0x10)
};

struct ObjectHeader {
    Small<u8> name[16];
    GAP(0x10, 0x16)
    Small<s16> slot_count;
    ObjectSlot slots[4];
};
static_assert(sizeof(ObjectHeader) == 88);

template <class T> struct Bank {
    Ptr<T> headers;
    u32 count;
};

// By the number of the resource.
inline constexpr Global<ResourceEntry[64]> resource_table{0x80156D38};
inline constexpr Global<Bank<TextureHeader>[64]> model_texture_headers { 0x80151AE8 };
inline constexpr Global<Bank<ObjectHeader>[64]> model_object_headers { 0x801161F4 };

extern Routine<void(u32)> resource_loader_thread;
inline constexpr Global<MessageQueue> resource_loader_idle{0x80035440};  // holds a message while nothing is loaded

}
