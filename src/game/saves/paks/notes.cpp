/*
 * Keeps a handle for each note on the paks and reads, writes, makes and deletes notes through it.
 * Handles move between a free list and the list of their port. A loaded note is one heap block:
 * its data, then a map with a bit for each 32 bytes. mark_save_dirty sets bits and flags, and
 * flush_save_file writes the marked runs. Reads, writes, allocations and deletions go through
 * succeeds, which leaves the reason of a failure in the port's record, where ask_player gets it
 * from.
 */
#include "game/saves/paks/notes.h"

#include "game/core/data/heap.h"
#include "game/core/devices/rumble.h"
#include "game/library/memory.h"
#include "game/saves/paks/note_names.h"
#include "game/saves/paks/pak_questions.h"

#include <algorithm>

namespace game {

constexpr u32 block_size = 32, page_size = 256;
constexpr s32 name_length = 16, extension_length = 4;

constexpr s32 most_notes = port_count * notes_on_pak;
const Live<Ptr<SaveFileHandle>[most_notes]> handle_places { 0x80144C60 };
const Live<SaveFileHandle[most_notes]> handles{0x80144DC0};
const Live<List> free_handles{0x801460E0};

extern Routine<void(NoteReference note)> push_port_handle;
extern Routine<void(s32 port)> clear_port_dirty_if_clean;
extern Routine<void(const NoteReference& note, Ptr<u8> first, u32 size, s32 dirty)> set_dirty_blocks;
extern Routine<bool(const NoteReference& note, u32& size, u32& offset, Ptr<u8>& first)> find_dirty_run;
extern Routine<bool(NoteReference note, s32 quiet)> write_dirty_blocks;

static PakPortRecord& record_of(NoteReference note) { return pak_ports[port_of(note)]; }
static PakNoteEntry& entry_of(NoteReference note) { return record_of(note).notes[(*note)->slot]; }
// The map shares the note's block and is freed with it. The note must have its whole buffer when
// this is called.
static Ptr<u8> dirty_map_of(NoteReference note) { return *(*note)->buffer + (*note)->size; }
static u32 buffer_size_of(NoteReference note) { return (*note)->size + entry_of(note).dirty_map_size; }
// Part of a block counts as a whole one: 33 bytes are 2 blocks. Pages below are rounded up in the
// same way.
static u32 blocks_of(u32 bytes) { return (bytes + block_size - 1) / block_size; }

GAME_ROUTINE(0x800A3508, s32, bytes_to_pak_pages)(u32 bytes) { return s32((bytes + page_size - 1) / page_size); }

// Whether the pak that the port's record knows has done what was asked; else the record tells why not. It is asked also after
// another has taken its place, which never gets what is meant for it.
static bool succeeds(PakPortRecord& record, const auto& request)
{
    // Without a known pak nothing is asked of it, and the failure is reported as another pak or
    // none.
    const PakReport absence = record.ready ? PakReport::OtherPak : PakReport::NoPak;
    const PakReport report = record.known ? map_pfs_error(request(record.pak)) : absence;
    // A success doesn't touch the old report, so the record's report tells something only after a
    // failure.
    if (report != PakReport::None) record.report = report;
    return report == PakReport::None;
}

// Whether the player wants another try. The note may be gone by the time he has answered.
static bool wants_retry(NoteReference note)
{
    // Read before the question, while the handle surely still belongs to this note.
    const s32 port = port_of(note);
    return ask_player(port, pak_ports[port].report, pak_port_state_is_zero).first && notes_of(port).contains(note);
}

void init_note_handles()
{
    list_head_init(free_handles, true, true);
    // Each place is tied to its handle here. Later, opening and closing only move the place from
    // one list to another, so a reference to a closed note can still be followed, but may stand
    // for another note.
    for (s32 i = 0; i < most_notes; ++i) {
        handle_places[i] = address_of(handles[i]);
        list_insert(free_handles, address_of(handle_places[i]), free_handles->first);
    }
    for (List& notes : pak_notes) list_head_init(notes, true, true);
}

GAME_ROUTINE(0x800A2D0C, void, push_port_handle, a1)(NoteReference note)
{
    List& notes = pak_notes[port_of(note)];
    list_insert(notes, note, notes.first);
}

static void reset_entry(PakNoteEntry& entry)
{
    entry.in_use = entry.dirty = entry.partial = 0;
    // One bit for each block, in whole bytes: 300 bytes are 10 blocks and need 2 bytes of map.
    entry.dirty_map_size = (blocks_of(entry.file.file_size) + 7) / 8;
}

// There are as many handles as all paks can hold notes.
static NoteReference open_handle(s32 port, s32 slot)
{
    // The slot's file state must have been read before, as size, pages and names come from it.
    OSPfsState& file = pak_ports[port].notes[slot].file;
    const NoteReference note = free_handles->first.as<Ptr<SaveFileHandle>>();
    list_remove(free_handles, note);
    SaveFileHandle& handle = **note;
    handle.on_release = nullptr;
    handle.on_move = nullptr;
    handle.port = port;
    handle.slot = slot;
    handle.size = file.file_size;
    handle.pages = bytes_to_pak_pages(file.file_size);
    handle.buffer = nullptr;
    pak_chars_to_text(address_of(handle.name), address_of(file.game_name), name_length);
    pak_chars_to_text(address_of(handle.extension), address_of(file.extension), extension_length);
    // Only now, because the list is found by the port in the handle.
    push_port_handle(note);
    return note;
}

static void close_handle(NoteReference note)
{
    // The callback runs while the handle still has its buffer and its place in the port's list.
    // Port and slot are needed until the handle has left that list.
    if ((*note)->on_release) (*note)->on_release(note);
    free_save_file_buffer(note);
    list_remove(pak_notes[port_of(note)], note);
    list_insert(free_handles, note, free_handles->first);
}

void open_notes(s32 port)
{
    PakPortRecord& record = pak_ports[port];
    record.in_use = record.dirty = 0;
    for (s32 slot = 0; slot < notes_on_pak; ++slot) {
        PakNoteEntry& entry = record.notes[slot];
        record.report = map_pfs_error(osPfsFileState(record.pak, slot, entry.file));
        // A size of zero stands for an empty slot, so one that can't be read is passed over below
        // and gets no handle.
        if (record.report != PakReport::None) entry.file.file_size = 0;
        reset_entry(entry);
        // Of the extension only the first code is kept.
        if (entry.file.file_size) Codes(address_of((*open_handle(port, slot))->extension)).set(1, 0);
    }
}

GAME_ROUTINE(0x800A3640, void, release_port_handles)(s32 port)
{
    for (const NoteReference note : notes_of(port)) close_handle(note);
}

GAME_ROUTINE(0x800A3424, void, set_note_in_use)(NoteReference note, u8 in_use)
{
    // Without a change nothing below may run: clearing a mark that isn't set could otherwise
    // report the port's pak as pulled.
    if (!note || entry_of(note).in_use == in_use) return;
    entry_of(note).in_use = in_use;
    PakPortRecord& record = record_of(note);
    // The port stays in use as long as one of its notes is.
    record.in_use = std::ranges::any_of(record.notes, [](const PakNoteEntry& entry) { return entry.in_use != 0; });
    // Whatever has taken the pak's place has waited for this.
    if (!record.in_use && !record.current) record.ready = 0, record.pulled = 1;
}

GAME_ROUTINE(0x800A1A60, bool, is_note_unchanged)(NoteReference note)
{
    PakPortRecord& record = record_of(note);
    if (!record.ready) return false;
    const Local<OSPfsState> file;
    const Lock lock(controller_line());
    // The state on the pak must match the remembered one byte for byte. A request that fails
    // counts as changed.
    return osPfsFileState(record.pak, (*note)->slot, *file) == PakOk &&
           game_memcmp(file, address_of(entry_of(note).file), sizeof(OSPfsState)) == 0;
}

// A large pak can hold a note for which the heap has no room.
static bool allocate_buffer(NoteReference note, u8 dirty_bits)
{
    if (buffer_size_of(note) > game_heap_largest_free(nullptr)) return false;
    (*note)->buffer = heap_alloc_tracked(nullptr, buffer_size_of(note)).as<Ptr<u8>>();
    // The map starts with zeros for a note that is read, and with 0xFF for a new one, of which all
    // blocks are still to be written.
    game_memset(dirty_map_of(note), dirty_bits, entry_of(note).dirty_map_size);
    return true;
}

GAME_ROUTINE(0x800A25C0, void, free_save_file_buffer)(NoteReference note)
{
    if (!note || !(*note)->buffer) return;
    // The map goes with the data, so changes that haven't been written are lost. Flush the note
    // first if they matter.
    heap_free(std::exchange((*note)->buffer, nullptr));
    entry_of(note).partial = 0;
}

GAME_ROUTINE(0x800A1DD4, void, set_dirty_blocks, a0, a1, a2, t3)(const NoteReference& note, Ptr<u8> first, u32 size, s32 dirty)
{
    if (!(*note)->buffer) return;
    // The first byte must lie in the note's buffer. Blocks that are touched in part count whole:
    // 30 bytes from offset 40 end at 70, which gives blocks 1 and 2. Cutting the end to the note's
    // size keeps the bits within the map.
    const u32 offset = first.address - (*note)->buffer->address;
    const u32 end = blocks_of(std::min(offset + size, (*note)->size));
    for (u32 block = offset / block_size; block < end; ++block) {
        // Block 10, for example, is bit 2 of map byte 1.
        Small<u8>& bits = dirty_map_of(note)[block / 8];
        bits = dirty ? bits | 1 << block % 8 : bits & ~(1 << block % 8);
    }
}

// The flags save a look at the map: flush_port_notes passes over a port without its flag, and
// write_dirty_blocks a note without its own. Bits that are set without them are not written.
static void set_dirty(NoteReference note) { entry_of(note).dirty = 1, record_of(note).dirty = 1; }

GAME_ROUTINE(0x800A2504, void, mark_save_dirty)(NoteReference note, Ptr<u8> first, u32 size)
{
    if (!note) return;
    set_dirty_blocks(note, first, size, true);
    set_dirty(note);
}

// Of a ghost that is driven against only the head of its buffer is left, and no map.
GAME_ROUTINE(0x800A1C6C, bool, find_dirty_run, a0, a1, t1, t2)
(const NoteReference& note, u32& size, u32& offset, Ptr<u8>& first)
{
    // A buffer shorter than data and map together has been cut down, and a look at its map would
    // read past its end.
    if (!(*note)->buffer || heap_block_size((*note)->buffer) < buffer_size_of(note)) return false;
    const u32 blocks = blocks_of((*note)->size);
    const auto is_dirty = [&](u32 block) { return dirty_map_of(note)[block / 8] >> block % 8 & 1; };
    // Finds the first run of marked blocks. With 2, 3 and 5 marked, offset and size are both 64;
    // block 5 follows in a later call, once the bits of 2 and 3 are cleared. A size of zero means
    // that nothing is marked.
    u32 start = 0;
    while (start < blocks && !is_dirty(start)) ++start;
    u32 end = start;
    while (end < blocks && is_dirty(end)) ++end;

    size = (end - start) * block_size;
    offset = start * block_size;
    first = *(*note)->buffer + offset;
    return size != 0;
}

// Sets the flags again by what the maps say. When the player gives up a write, the flag is cleared
// but the bits stay, and after this call the next flush tries those blocks again.
void find_unwritten_notes(s32 port)
{
    u32 size, offset;
    Ptr<u8> first;
    for (const NoteReference note : notes_of(port))
        if (find_dirty_run(note, size, offset, first)) set_dirty(note);
}

static bool has_changes(NoteReference note) { return (*note)->buffer && entry_of(note).dirty; }

GAME_ROUTINE(0x800A1BB4, void, clear_port_dirty_if_clean)(s32 port)
{
    // A flag without a buffer doesn't count, as there is nothing left to write.
    for (const NoteReference note : notes_of(port))
        if (has_changes(note)) return;
    pak_ports[port].dirty = 0;
}

// What a quiet write can't write stays for the next one. What the player gives up does not.
GAME_ROUTINE(0x800A1F18, bool, write_dirty_blocks, a2, stack + 4)(NoteReference note, s32 quiet)
{
    if (!note || !entry_of(note).dirty) return true;
    u32 size = 0, offset = 0;
    Ptr<u8> first;
    // Offset, size and first are held by reference, so each round writes the run that
    // find_dirty_run has just put there.
    const auto write = [&](OSPfs& pak) { return osPfsReadWriteFile(pak, (*note)->slot, pak_write, offset, size, first); };
    bool goes_on = true;
    while (goes_on && find_dirty_run(note, size, offset, first)) {
        // The bits are cleared only after a write that worked. This takes the loop on to the next
        // run, while a failed run is found again and retried.
        if (succeeds(record_of(note), write)) set_dirty_blocks(note, first, size, false);
        else if (quiet) return false;
        else goes_on = ask_player(port_of(note), record_of(note).report).first;
    }
    // Reached when all is written or the player gives up. A quiet failure has returned before,
    // with bits and flags still set.
    entry_of(note).dirty = 0;
    clear_port_dirty_if_clean(port_of(note));
    return goes_on;
}

GAME_ROUTINE(0x800A2378, bool, flush_save_file)(NoteReference note, s32 quiet)
{
    if (!note) return true;
    PakPortRecord& record = record_of(note);
    const Lock lock(controller_line());
    record.writing = 1;
    record.written = 0;
    // Zero until the write is over, then its result. A note without changes counts as written.
    record.written = write_dirty_blocks(note, quiet);
    record.writing = 0;
    return record.written;
}

GAME_ROUTINE(0x800A21A4, bool, flush_port_notes)(s32 port, s32 quiet)
{
    PakPortRecord& record = pak_ports[port];
    record.written = 0;
    if (!record.dirty) return true;
    const Lock lock(controller_line());
    record.writing = 1;
    bool all_written = true;
    for (const NoteReference note : notes_of(port)) {
        if (!has_changes(note)) continue;
        // The first failure ends the round, and later notes keep their changes. record.written is
        // set when at least one note was written, even if the answer is false.
        all_written = write_dirty_blocks(note, quiet);
        if (!all_written) break;
        record.written = 1;
    }
    record.writing = 0;
    return all_written;
}

// Unlike flush_port_notes it goes on to the next note after a failure, and it takes the lock anew
// for each.
GAME_ROUTINE(0x800B55FC, void, write_dirty_pak_notes)(s32 quiet)
{
    for (s32 port = 0; port < port_count; ++port) {
        if (!pak_ports[port].dirty) continue;
        for (const NoteReference note : notes_of(port))
            if ((*note)->buffer) flush_save_file(note, quiet);
    }
}

// For who holds the lock.
static void remove_note(NoteReference note)
{
    PakPortRecord& record = record_of(note);
    OSPfsState& file = entry_of(note).file;
    const auto remove = [&](OSPfs& pak) {
        return osPfsDeleteFile(pak, file.company_code, file.game_code, address_of(file.game_name), address_of(file.extension));
    };
    // If the player gives up, or the note is gone after the question, nothing below is done.
    while (!succeeds(record, remove))
        if (!wants_retry(note)) return;
    osPfsFreeBlocks(record.pak, record.free_bytes);
    // Note and slot are found through the handle, so the mark is cleared before the handle is
    // closed. The file state belongs to the port's record and can still be emptied afterwards.
    set_note_in_use(note, 0);
    close_handle(note);
    file.file_size = 0;
}

GAME_ROUTINE(0x800A2680, void, delete_pak_note)(NoteReference note)
{
    // Routines that hold the lock already, such as read_pak_note, call remove_note instead.
    const Lock lock(controller_line());
    remove_note(note);
}

GAME_ROUTINE(0x800A2990, void, read_pak_note)(NoteReference note, u32 offset, u32 size)
{
    // A buffer that is there is kept, even if it holds only the head. To read more, free it first.
    if ((*note)->buffer || !allocate_buffer(note, 0)) return;
    // The pak is read in whole blocks: 50 bytes become 64.
    const u32 taken = blocks_of(std::min(size, (*note)->size)) * block_size;
    const auto read = [&](OSPfs& pak) {
        return osPfsReadWriteFile(pak, (*note)->slot, pak_read, offset, taken, *(*note)->buffer);
    };
    const Lock lock(controller_line());
    while (!succeeds(record_of(note), read)) {
        // Kept in a variable, because remove_note makes requests of its own that can change the
        // report.
        const bool is_damaged = record_of(note).report == PakReport::BadData;
        if (is_damaged) remove_note(note);
        // After a failure the buffer is null, which is how callers learn of it. If remove_note has
        // freed it already, this does nothing more.
        if (is_damaged || !wants_retry(note)) return free_save_file_buffer(note);
    }
    entry_of(note).partial = size != (*note)->size;
}

GAME_ROUTINE(0x800A2CE4, void, read_whole_pak_note)(NoteReference note) { read_pak_note(note, 0, (*note)->size); }

// The names of notes have no end where they fill their room.
static NoteReference find_note(s32 port, OSPfsState& wanted)
{
    return notes_of(port).find([&](const SaveFileHandle& handle) {
        OSPfsState& file = pak_ports[port].notes[handle.slot].file;
        // Compares 4 + 16 bytes in one go, as the name follows right behind the extension in the
        // file state.
        return file.game_code == wanted.game_code && file.company_code == wanted.company_code &&
               game_memcmp(address_of(file.extension), address_of(wanted.extension), extension_length + name_length) == 0;
    });
}

// Returns its slot.
static std::optional<s32> allocate_file(s32 port, OSPfsState& wanted)
{
    PakPortRecord& record = pak_ports[port];
    s32 slot = 0;
    const auto allocate = [&](OSPfs& pak) {
        return osPfsAllocateFile(pak, wanted.company_code, wanted.game_code, address_of(wanted.game_name),
                                 address_of(wanted.extension), wanted.file_size, slot);
    };
    while (!succeeds(record, allocate)) {
        // Copied before the question, so that the decisions below rest on the failure the player
        // was asked about.
        const PakReport report = record.report;
        // To put the right pak back, the player must be able to take this one out.
        const Ptr<MessageCheck> check = report == PakReport::OtherPak ? Ptr<MessageCheck>() : pak_port_state_is_zero;
        const bool again = ask_player(port, report, check, bytes_to_pak_pages(wanted.file_size)).first;
        // A full pak ends the attempt whatever the answer is. So does an empty port, except where
        // the paks had to be exchanged.
        if (!again || report == PakReport::PakFull || (check && !record.ready)) return {};
        // The old note is looked up after the question, as it may be gone by then. Once it is
        // removed, the next round can use its name.
        if (const NoteReference old = find_note(port, wanted); old && report == PakReport::NoteExists) remove_note(old);
    }
    osPfsFreeBlocks(record.pak, record.free_bytes);
    return slot;
}

static bool read_entry(s32 port, s32 slot, s32 pages)
{
    PakPortRecord& record = pak_ports[port];
    OSPfsState& file = record.notes[slot].file;
    const auto read = [&](OSPfs& pak) {
        const s32 result = osPfsFileState(pak, slot, file);
        // A size of zero means an empty slot everywhere here, so such an answer is turned into an
        // error and never gets a handle.
        return result == PakOk && file.file_size == 0 ? s32(PakInvalid) : result;
    };
    while (!succeeds(record, read)) {
        file.file_size = 0;
        if (!ask_player(port, record.report, pak_port_state_is_zero, pages).first || !record.ready) return false;
    }
    // allocate_buffer goes by the size of the map, so this has to be done before the note gets its
    // buffer.
    reset_entry(record.notes[slot]);
    return true;
}

GAME_ROUTINE(0x800A2D4C, NoteReference, create_pak_note)
(s32 port, Text name, Text extension, u32 size, u16 company_code, u32 game_code)
{
    const s32 pages = bytes_to_pak_pages(size);
    const Local<OSPfsState> wanted;
    // Rounded up to whole pages: 300 bytes become 512. The handle takes its size from the pak's
    // answer, so callers must remember how much of the buffer is theirs.
    wanted->file_size = u32(pages) * page_size;
    wanted->game_code = game_code;
    wanted->company_code = company_code;
    text_to_pak_chars(address_of(wanted->game_name), name, name_length);
    text_to_pak_chars(address_of(wanted->extension), extension, extension_length);

    const Lock lock(controller_line());
    // Each step needs the one before: the pak gives a slot, its state is read into the port's
    // record, and the handle is made from that.
    const std::optional<s32> slot = allocate_file(port, *wanted);
    if (!slot || !read_entry(port, *slot, pages)) return nullptr;
    const NoteReference note = open_handle(port, *slot);
    // Without memory for it the new note is deleted again, so that no empty one stays on the pak.
    if (!allocate_buffer(note, 0xFF)) return remove_note(note), nullptr;
    // What the caller doesn't fill is written as zeros, since all blocks of a new note are marked.
    game_memset(*(*note)->buffer, 0, (*note)->size);
    return note;
}

}
