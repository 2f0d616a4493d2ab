/*
 * Packs recordings into files, keeps these in notes or in a small table in memory, and unpacks
 * them to be driven against. compress_save_block makes a record with a file of its own;
 * save_game_data copies that file into a note or the table and frees the record's own.
 * load_save_file goes the other way: it reads the note, checks it and inflates the samples, which
 * stay until close_save_file. The stream of a loaded ghost with a note is the note's buffer, while
 * a ghost in the table owns its stream.
 */
#include "game/saves/ghosts.h"

#include "game/core/data/heap.h"
#include "game/core/data/packed_data.h"
#include "game/core/devices/rumble.h"
#include "game/core/profiles.h"
#include "game/core/race_rules.h"
#include "game/library/format.h"
#include "game/library/memory.h"
#include "game/saves/paks/pak_scan.h"
#include "game/saves/paks/paks.h"
#include "game/saves/profiles/profile_block.h"

#include <algorithm>

namespace game {

constexpr s32 packing_level = 9, window_bits = 10, memory_level = 4;
constexpr u32 note_name_room = 64;

extern Routine<bool(GhostReference ghost, InputStream& head)> inflate_ghost;
extern Routine<void(InputStream& head, Ptr<u8> packed)> insert_ghost_into_table;
extern Routine<void(GhostReference ghost)> delete_ghost_note;

static Ptr<u8> packed_samples_of(InputStream& head) { return (address_of(head) + 1).as<u8>(); }
static u32 file_size_of(const InputStream& head) { return sizeof head + head.packed_size; }

// Head and packed samples lie in one block. The samples pointer, position and length are cleared
// in the copy, since they mean something only while samples are unpacked; inflate_ghost sets
// pointer and length again.
static Ptr<Ptr<InputStream>> make_file(InputStream& head, Ptr<u8> packed)
{
    const auto file = heap_alloc_tracked(nullptr, file_size_of(head)).as<Ptr<InputStream>>();
    game_memcpy(*file, address_of(head), sizeof head);
    game_memcpy(packed_samples_of(**file), packed, head.packed_size);
    (*file)->samples = nullptr;
    (*file)->position = (*file)->length = 0;
    return file;
}

GAME_ROUTINE(0x800CC50C, GhostReference, compress_save_block)(InputStream& recording, Ptr<u8> pages)
{
    // Taken out of the recording at once, because the block is freed below, whether a record is
    // found or not.
    const Ptr<u8> samples = std::exchange(recording.samples, nullptr);
    const u32 ticks = recording.length, capacity = recording_capacity(selected_track);
    // Each byte of a tick has its own plane, which is as long as the capacity. The planes are
    // pushed together to the ticks in use: with a capacity of 100 and 30 ticks, plane 2 moves from
    // 200 to 60. In rising order no plane overwrites one that has still to move, and plane 0 is in
    // place already.
    for (u32 plane = 1; plane < bytes_per_tick; ++plane)
        game_memmove(samples + plane * ticks, samples + plane * capacity, ticks);
    recording.plain_size = bytes_per_tick * ticks;
    recording.plain_checksum = save_checksum(samples, recording.plain_size);

    const u32 room = recording.plain_size + recording.plain_size / 16 + 64;  // noise grows when it is packed
    const Ptr<u8> packed = heap_alloc_top(nullptr, room).as<u8>();
    recording.packed_size =
        deflate_memory(samples, recording.plain_size, packed, room, packing_level, window_bits, memory_level);
    recording.packed_checksum = save_checksum(packed, recording.packed_size);
    heap_free(samples);
    recording.version = ghost_version;
    recording._24 = 0;
    // This comes after the fields above because it covers some of them, such as the version.
    recording.head_checksum = head_checksum_of(recording);

    const GhostReference ghost = alloc_save_file_cell();
    // When no record is free, the packed samples are dropped and pages is left as it was.
    if (ghost) {
        (*ghost)->stream = make_file(recording, packed);
        describe_ghost(**ghost, recording);
        *pages = bytes_to_pak_pages(file_size_of(recording));
    }
    heap_free(packed);
    return ghost;
}

static bool is_of_course(const auto& ghost, const auto& other)
{
    return ghost.track == other.track && ghost.variant == other.variant;
}

// It passes the slower ones and those of other courses, and the first of them has to go.
GAME_ROUTINE(0x800CB748, void, insert_ghost_into_table)(InputStream& head, Ptr<u8> packed)
{
    if (head.track >= circuits) return;
    // With the larger memory each course has a group of its own, those driven backwards behind the
    // others: track 2 forwards is group 2 and starts at place 6. With the smaller memory all share
    // group 0.
    const s32 course = expansion_memory_flag ? head.track + (head.variant ? circuits : 0) : 0;
    const GhostReference group = GhostReference(best_ghosts) + best_ghosts_of_course * course;
    // Empty places and other courses don't stop the new ghost. An equal time does, so the older
    // ghost keeps its place.
    const auto holds_against = [&](const GhostRecord& other) {
        return other.stream && is_of_course(**other.stream, head) && !(head.race_time < (*other.stream)->race_time);
    };
    // With 90, 80 and 70 in the table, a new 75 passes two: 90 goes, 80 moves to place 0 and 75
    // takes place 1. A 95 passes none, and the table stays as it is.
    s32 passed = 0;
    while (passed < best_ghost_count && !holds_against(*group[passed])) ++passed;
    if (passed == 0) return;

    // The ghost in the group's first place goes: first its inflated samples, then its file. After
    // that its record may be overwritten.
    close_save_file(group);
    if (group[0]->stream) heap_free(group[0]->stream);
    for (s32 i = 1; i < passed; ++i) game_memcpy(group[i - 1], group[i], sizeof(GhostRecord));
    GhostRecord& record = *group[passed - 1];
    describe_ghost(record, head);
    // This record still has the pointers of the ghost that was copied to the place before it. They
    // belong to that copy now, so they are overwritten here and not freed.
    record.samples = nullptr;
    record.stream = make_file(head, packed);
}

GAME_ROUTINE(0x800CB9A0, void, delete_ghost_note)(GhostReference ghost)
{
    if ((*ghost)->note) delete_pak_note((*ghost)->note);
}

GhostNoteName::GhostNoteName(NoteReference driver, const GhostRecord& ghost) : Local<u8>(note_name_room)
{
    // The arguments of the format as 32-bit words: the address of the name, the track counted from
    // 1, and the address of the mark for the direction.
    const Local<u32> values(3);
    values[0] = address_of((*driver)->name).address;
    values[1] = ghost.track + 1u;
    values[2] = (ghost.variant ? backwards_mark : forwards_mark).address;
    format_within(note_name_room, *this, ghost_name_format, values);
}

static GhostReference predecessor_of(GhostRecord& ghost, s32 port)
{
    return Nodes<GhostRecord>(open_ghosts).find([&](GhostRecord& other) {
        // Reads the note of each listed ghost, so a ghost must have its note before it is
        // enlisted.
        return port_of(other.note) == port && is_of_course(other, ghost) &&
               std::ranges::equal(other.identity, ghost.identity) &&
               game_strcmp(address_of(other.name), address_of(ghost.name)) == 0;
    });
}

// The old ghost goes only if the new one fits then, and can still be driven against until the console is switched off.
static bool make_room(s32 port, GhostRecord& ghost)
{
    const GhostReference old = predecessor_of(ghost, port);
    if (!old) return true;
    const s32 pages = bytes_to_pak_pages(file_size_of(**ghost.stream));
    // The old note's pages count as free, since it is deleted before the new one is made: 10 pages
    // fit where 4 are free and the old note has 6.
    if (pages > get_pak_free_pages(port) + (*(*old)->note)->pages) {
        const Lock lock(controller_line());
        // Whatever the player answers, the save ends here and the old ghost stays.
        ask_player(port, PakReport::PakFull, pak_port_state_is_zero, pages);
        return false;
    }
    // Loading the old ghost frees its inflated samples, and then its note is deleted, so no car
    // may go on pointing at it.
    std::ranges::replace(car_ghosts, old, nullptr);
    // A file that can't be loaded is not copied to the table, but that doesn't keep the new ghost
    // from being saved.
    if (!load_save_file(old, false, false)) return true;
    // The table makes its own copy of the file, so the note can go afterwards.
    insert_ghost_into_table(**(*old)->stream, packed_samples_of(**(*old)->stream));
    delete_ghost_note(old);
    return true;
}

// While a message about the pak is shown its notes are scanned, so the ghost is listed as the note's from the start.
static bool write_note(s32 port, NoteReference driver, GhostReference ghost)
{
    GhostRecord& record = **ghost;
    const u32 size = file_size_of(**record.stream);
    const NoteReference note =
        create_pak_note(port, GhostNoteName(driver, record), ghost_extension, size, company_code, code_of_game());
    if (!note) return false;
    record.note = note;
    enlist_ghost(ghost);
    game_memcpy(*(*note)->buffer, *record.stream, size);
    // A new note's map has all blocks marked already, but its dirty flag is not set. Without this
    // call flush_save_file would take the note for unchanged and write nothing.
    mark_save_dirty(note, *(*note)->buffer, size);

    if (!flush_save_file(note, false)) {
        list_remove(open_ghosts, ghost);
        record.note = nullptr;
        // The pak may have been pulled while the player was asked, and the handle closed with it.
        // Only a note that the port still lists is deleted.
        if (notes_of(port).contains(note)) delete_pak_note(note);
        return false;
    }
    flush_port_notes(port, true);
    watch_note(note);
    // Only the note's copy goes. record.stream is still the block from make_file, and
    // save_game_data frees it.
    free_save_file_buffer(note);
    return true;
}

GAME_ROUTINE(0x800CC040, bool, save_game_data)(s32 port, ProfileReference driver, GhostReference ghost, s32 only_in_memory)
{
    // The order of the conditions below matters: make_room deletes the old note, whose pages
    // write_note may need. On failure the record keeps its file.
    GhostRecord& record = **ghost;
    if (only_in_memory) {
        insert_ghost_into_table(**record.stream, packed_samples_of(**record.stream));
        *ghost = nullptr;
    } else if (!driver || !(*driver)->note || !make_room(port, record) || !write_note(port, (*driver)->note, ghost)) {
        return false;
    }
    // By now the file has been copied into the table or the note. The record can still be reached
    // here, though its place may have been cleared.
    heap_free(std::exchange(record.stream, nullptr));
    return true;
}

// A ghost's file may come from anybody, checksums and all.
GAME_ROUTINE(0x800CBE08, bool, inflate_ghost, s1, s0)(GhostReference ghost, InputStream& head)
{
    if (head.samples) return true;
    const u32 size = head.plain_size, ticks = size / bytes_per_tick;
    // These numbers come from the file, so they are checked before memory is taken by them: whole
    // ticks, at least one, and no more than the track can record. The track is checked before its
    // capacity is looked up.
    if (head.track >= circuits || size % bytes_per_tick || ticks == 0 || ticks > recording_capacity(head.track)) return false;

    const auto samples = heap_alloc_tracked(nullptr, size).as<Ptr<u8>>();
    if (inflate_memory(packed_samples_of(head), head.packed_size, *samples) != size ||
        save_checksum(*samples, size) != head.plain_checksum) {
        // Neither the record nor the head points at the samples yet, so freeing them leaves both
        // as they were.
        heap_free(samples);
        return false;
    }
    (*ghost)->samples = samples;
    head.samples = *samples;
    // make_file has stored a length of zero; the true one follows from the plain size.
    head.length = ticks;
    head.direction = 1;
    return true;
}

static void drop_file(GhostRecord& record)
{
    // For ghosts with a note. Their stream is the note's buffer, so it is freed through the note
    // and only the pointer is cleared.
    set_note_in_use(record.note, 0);
    free_save_file_buffer(record.note);
    record.stream = nullptr;
}

GAME_ROUTINE(0x800CBE8C, void, close_save_file)(GhostReference ghost)
{
    GhostRecord& record = **ghost;
    if (!record.samples) return;
    heap_free(std::exchange(record.samples, nullptr));
    (*record.stream)->samples = nullptr;
    // A ghost without a note keeps its packed file, which is all there is of it. With a note the
    // file can be read again.
    if (record.note) drop_file(record);
}

// Only the head is needed to drive it, and the race needs the rest of the memory in one piece.
static void compact_ghost(GhostRecord& record)
{
    // The samples are inflated by now, so the packed ones behind the head can go. Moving the
    // blocks changes their addresses, and the pointer in the head has to be set again after the
    // last move.
    heap_block_resize(record.stream, sizeof(InputStream));
    heap_block_move_down(record.stream);
    heap_block_move_down(record.samples);
    (*record.stream)->samples = *record.samples;
}

GAME_ROUTINE(0x800CBF2C, s32, load_save_file, s1, s0, s3)(GhostReference ghost, s32 inflate, s32 compact)
{
    GhostRecord& record = **ghost;
    // A ghost in memory has its file already. It is never compacted, since its packed samples are
    // needed for the next load.
    if (!record.note) return record.stream && (!inflate || inflate_ghost(ghost, **record.stream));

    // An earlier load may have left a buffer cut down to the head, and read_pak_note doesn't read
    // a note that has a buffer. Closing frees it along with the samples.
    close_save_file(ghost);
    read_whole_pak_note(record.note);
    // Reading can end with the note deleted or the pak gone, so the ghost's place is looked at
    // again before the record is used.
    if (!*ghost || !(*record.note)->buffer) return false;
    record.stream = (*record.note)->buffer.as<Ptr<InputStream>>();
    (*record.stream)->samples = nullptr;
    if (check_save_header(ghost, false, true)) {
        check_save_header(ghost, true, true);
        return false;
    }
    if (!inflate) return true;
    if (!inflate_ghost(ghost, **record.stream)) return drop_file(record), false;
    set_note_in_use(record.note, 1);  // so that it is not forgotten with its pak in the middle of a race
    if (compact) compact_ghost(record);
    return true;
}

GAME_ROUTINE(0x800CC804, s32, reload_save_file)(GhostReference ghost) { return load_save_file(ghost, true, true); }

}
