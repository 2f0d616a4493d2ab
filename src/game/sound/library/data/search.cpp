/*
 * A binary search that leaves the order to a compare routine, and the routines that compare by id.
 * They read the ids from the addresses of the key and the record, so the key must have its id at
 * the same place as the records.
 */
#include "game/sound/library/data/search.h"

#include "game/sound/library/data/formats.h"

namespace game::synth {

constexpr u32 place_of_noted_id = 4;

// Both ids are widened before the subtraction, so it can't overflow: 1 against 0xFFFF gives
// -65534.
static s32 compare_ids(u32 key, u32 record) { return read<Big<u16>>(key) - read<Big<u16>>(record); }
static s32 compare_noted_ids(u32 key, u32 record) { return compare_ids(key + place_of_noted_id, record + place_of_noted_id); }

GAME_ROUTINE(0x80017018, s32, sfx_entry_compare)(u32 key, u32 record) { return compare_ids(key, record); }
GAME_ROUTINE(0x80016CE0, s32, sample_entry_compare)(u32 key, u32 record) { return compare_ids(key, record); }
GAME_ROUTINE(0x80016BF8, s32, macro_entry_compare)(u32 key, u32 record) { return compare_noted_ids(key, record); }
GAME_ROUTINE(0x80016E40, s32, table_entry_compare)(u32 key, u32 record) { return compare_noted_ids(key, record); }
GAME_ROUTINE(0x80016F58, s32, layer_entry_compare)(u32 key, u32 record) { return compare_noted_ids(key, record); }

GAME_ROUTINE(0x8001E864, u32, sound_bsearch)
(u32 key, u32 table, s32 count, u32 record_size, Ptr<CompareRecords> compare)
{
    for (s32 first = 0, end = count; first < end;) {
        // Takes the lower of two middles: of 4 records, number 1 comes first. A count of 0 or less
        // never gets here. Among equal ids, whichever is met first is returned.
        const s32 middle = first + (end - first - 1) / 2;
        const u32 record = table + record_size * u32(middle);
        const s32 order = compare(key, record);
        if (order == 0) return record;
        if (order < 0) end = middle;
        else first = middle + 1;
    }
    return 0;
}

}
