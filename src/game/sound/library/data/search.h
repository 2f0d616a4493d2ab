// For mods with data of their own: a search in a table whose records are sorted by their ids. The library's own lists needn't be.
#pragma once

#include "guest/routine.h"

namespace game::synth {

using CompareRecords = s32(u32 key, u32 record);  // below 0 when the key comes first, 0 when it is found

// The address of the record, or 0. The key is a record, too.
extern Routine<u32(u32 key, u32 table, s32 count, u32 record_size, Ptr<CompareRecords> compare)> sound_bsearch;

// By the ids in an effect, a sample, and what the game's library notes of the other objects.
extern Routine<CompareRecords> sfx_entry_compare, sample_entry_compare, macro_entry_compare, table_entry_compare,
    layer_entry_compare;

}
