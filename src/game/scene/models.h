// Models and images are known by handles: the bank above the number there. 0 is none.
#pragma once

#include "game/core/model_file.h"

namespace game {

constexpr u16 handle_of(s32 bank, s32 number) { return u16(bank << 10 | number); }
constexpr s32 bank_of(u16 handle) { return handle >> 10; }

// Null for a handle beyond its bank.
Ptr<ObjectHeader> model_header(u16 handle);
Ptr<TextureHeader> image_header(u16 handle);

extern Routine<bool(s16 model, s16 slot, u16 image)> model_set_entry_value;  // a negative slot stands for all

// In the banks that are ready; a last bank below 0 is the last there is. The name counts with 15 characters.
extern Routine<u16(Ptr<u8> name, s8 first_bank, s8 last_bank, s32)> find_model_by_name;
inline u16 find_model(Ptr<u8> name) { return find_model_by_name(name, 0, resource_bank_count - 1, 1); }

extern Routine<s32(Resource resource)> resource_kept_bank;  // its type, or 0 when it is no bank

}
