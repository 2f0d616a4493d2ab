/*
 * Turns ghost notes into records that can be listed while their files are not loaded. open_ghost
 * reads the head of a note, checks it, copies what describes the race into a free record and lists
 * that by race time; then the buffer is freed. Records are reached through the pointers in
 * ghost_places: a null one is free, and setting it to null gives the record back.
 */
#include "game/saves/ghost_files.h"

#include "game/core/data/heap.h"
#include "game/library/memory.h"
#include "game/saves/paks/notes.h"
#include "game/saves/paks/pak_scan.h"
#include "game/saves/profiles/profile_block.h"
#include "game/saves/profiles/profile_files.h"

namespace game {

// No race is long enough to fill this. A larger file could take all the heap, and leave none for its samples or its copy.
constexpr u32 largest_ghost_file = 256 * 1024;

constexpr s32 most_ghosts = 64;
const Live<Ptr<GhostRecord>[most_ghosts]> ghost_places { 0x8013F1F8 };
const Live<GhostRecord[most_ghosts]> ghost_records{0x8013F390};

// Covers the head from version up to, but not including, packed_checksum. A change to a field in
// that range calls for a new checksum.
u32 head_checksum_of(InputStream& head)
{
    return save_checksum(address_of(head.version), offsetof(InputStream, packed_checksum) - offsetof(InputStream, version));
}

static bool has_sound_samples(const GhostRecord& record)
{
    const Ptr<InputStream> head = *record.stream;
    const u32 file_size = record.note ? (*record.note)->size : heap_block_size(record.stream);
    // The size is compared first. In a file at least as long as the head, this keeps the checksum
    // from running past the file's end.
    return head->packed_size <= file_size - sizeof(InputStream) &&
           head->packed_checksum == save_checksum((head + 1).as<u8>(), head->packed_size);
}

GAME_ROUTINE(0x800C7110, bool, check_save_header, t0, t1, t2)(GhostReference ghost, s32 repairs, s32 with_samples)
{
    const GhostRecord& record = **ghost;
    InputStream& head = **record.stream;
    const bool is_sound = head.version == ghost_version && head.head_checksum == head_checksum_of(head) &&
                          (!with_samples || has_sound_samples(record));
    if (!is_sound && repairs && record.note) delete_pak_note(record.note);
    return !is_sound && !repairs;
}

GAME_ROUTINE(0x800C7200, GhostReference, alloc_save_file_cell)()
{
    for (s32 i = 0; i < most_ghosts; ++i) {
        if (ghost_places[i]) continue;
        ghost_places[i] = address_of(ghost_records[i]);
        game_memset(ghost_places[i], 0, sizeof(GhostRecord));
        return address_of(ghost_places[i]);
    }
    return nullptr;
}

void describe_ghost(GhostRecord& record, InputStream& head)
{
    record.track = head.track;
    record.variant = head.variant;
    copy_player_name(address_of(record.name), address_of(head.name));
    std::ranges::copy(head.identity, record.identity);
    record.race_time = head.race_time;
}

void enlist_ghost(GhostReference ghost)
{
    const auto is_slower = [&](const GhostRecord& other) { return other.race_time > (*ghost)->race_time; };
    // It goes before the first slower ghost, so equal times keep the order in which they came.
    list_insert(open_ghosts, ghost, Nodes<GhostRecord>(open_ghosts).find(is_slower));
}

void open_ghost(NoteReference note)
{
    if (holder_of<GhostRecord>(open_ghosts, note) || (*note)->size > largest_ghost_file) return;
    read_pak_note(note, 0, sizeof(InputStream));
    // Without a buffer the read has failed or the heap had no room. No record has been taken yet.
    if (!(*note)->buffer) return;
    if (const GhostReference ghost = alloc_save_file_cell()) {
        GhostRecord& record = **ghost;
        record.note = note;
        record.stream = (*note)->buffer.as<Ptr<InputStream>>();
        (*record.stream)->samples = nullptr;
        // The first call only asks, the second deletes the note. The place can simply be cleared,
        // as no list holds the ghost yet.
        if (check_save_header(ghost, false, false)) {
            check_save_header(ghost, true, false);
            *ghost = nullptr;
        } else {
            describe_ghost(record, **record.stream);
            watch_note(note);
            enlist_ghost(ghost);
        }
        // The record outlives the buffer and must not point into it. load_save_file reads the file
        // anew.
        record.stream = nullptr;
    }
    free_save_file_buffer(note);
}

}
