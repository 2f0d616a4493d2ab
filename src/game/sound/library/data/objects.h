// The macros, tables, keymaps and layers that can be played, by their ids. Each stays until it has been taken back as often as
// it was registered.
#pragma once

#include "game/sound/library/data/formats.h"
#include "guest/routine.h"

namespace game::synth {

// The address of its data, or 0. That of layers are their entries, whose number is put behind the second address.
extern Routine<u32(u16 id)> lookup_macro, lookup_table, lookup_keymap;
extern Routine<u32(u16 id, Ptr<u16> count)> lookup_layer;

// 1 when it is new. One that is known keeps its data, and for others there may be no room.
extern Routine<s32(u16 id, u32 data)> register_macro, register_table, register_keymap;
extern Routine<s32(u16 id, u32 entries, u16 count)> register_layer;

// 1 when it is gone with that; for macros always 0.
extern Routine<s32(u16 id)> unregister_macro, unregister_table, unregister_keymap, unregister_layer;

// All of a list of ids, which ends with no_id.
extern Routine<void(u32 ids, u32 pool)> register_group_macros, register_group_tables, register_group_keymaps,
    register_group_layers;
extern Routine<void(u32 ids)> unregister_group_macros, unregister_group_tables, unregister_group_keymaps,
    unregister_group_layers;

// The address of a chunk, or 0.
extern Routine<u32(u16 id, u32 chain)> find_sound_object_by_id;
extern Routine<u32(u16 id, u32 pool)> find_pool_macro, find_pool_table, find_pool_keymap, find_pool_layer;

u32 count_missing(ObjectKind kind, u32 ids);

}
