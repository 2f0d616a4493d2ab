// The files on the paks. A note is changed in its buffer, and written later: only those blocks of it that are marked as dirty.
#pragma once

#include "game/core/devices/controllers.h"
#include "game/core/devices/pak_ports.h"
#include "game/library/lists.h"
#include "game/text/text.h"

namespace game {

struct SaveFileHandle {
    NoteReference next, previous;
    Ptr<void(NoteReference note)> on_release;                    // when it is deleted, or its pak is forgotten
    Ptr<void(NoteReference note, NoteReference other)> on_move;  // nobody calls it
    Small<u8> port, slot;
    Small<u8> name[35], extension[11];
    u32 size;  // whole pages
    s32 pages;
    Ptr<Ptr<u8>> buffer;  // null while it is not loaded; behind the data stands a bit for each dirty block
};
static_assert(sizeof(SaveFileHandle) == 76);

inline const Live<List[port_count]> pak_notes{0x80144D60};
inline Nodes<SaveFileHandle> notes_of(s32 port) { return Nodes<SaveFileHandle>(pak_notes[port]); }
inline s32 port_of(NoteReference note) { return (*note)->port; }

extern Routine<s32(u32 bytes)> bytes_to_pak_pages;

// These take the paks' lock. When the pak fails, they ask the player whether to try again, unless they are to be quiet.
// A new note is loaded and all zeros; null when there is none. A note that was read has a buffer.
extern Routine<NoteReference(s32 port, Text name, Text extension, u32 size, u16 company_code, u32 game_code)> create_pak_note;
extern Routine<void(NoteReference note, u32 offset, u32 size)> read_pak_note;
extern Routine<void(NoteReference note)> read_whole_pak_note, delete_pak_note;
extern Routine<bool(NoteReference note, s32 quiet)> flush_save_file;  // whether all is written
extern Routine<bool(s32 port, s32 quiet)> flush_port_notes;
extern Routine<void(s32 quiet)> write_dirty_pak_notes;       // of all ports
extern Routine<bool(NoteReference note)> is_note_unchanged;  // whether the pak still holds it as it was found

extern Routine<void(NoteReference note, Ptr<u8> first, u32 size)> mark_save_dirty;  // a null note is left alone
extern Routine<void(NoteReference note)> free_save_file_buffer;                     // with all that is not written

// The port remembers the notes of a pak that is taken out while one of them is in use.
extern Routine<void(NoteReference note, u8 in_use)> set_note_in_use;

// For the service of the ports, which holds the lock.
void init_note_handles();
void open_notes(s32 port);
void find_unwritten_notes(s32 port);
extern Routine<void(s32 port)> release_port_handles;

}
