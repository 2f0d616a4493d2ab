// What the players keep on their controller paks: profiles, and the ghosts of their races.
#pragma once

#include "game/core/profiles.h"
#include "game/library/lists.h"

namespace game {

inline const Live<List> open_profiles{0x8012E6D8}, open_ghosts{0x80152020};

using ShowPakMessage = void(s32 port, s32 kind, u32, u32, Ptr<u8> answer, Ptr<u8> second_answer, Ptr<bool(s32 port)> check);
extern Routine<void(Ptr<ShowPakMessage> show_message)> start_pak_thread;
extern Routine<ShowPakMessage> pak_message_loop;
extern Routine<void(s32, s32 quiet)> service_controller_paks;
extern Routine<s32(u32 bytes)> bytes_to_pak_pages;

extern Routine<void(s32, s32 quiet)> pak_scan_game_notes;  // quietly: no message comes up
extern Routine<void(s32 quiet)> write_dirty_pak_notes;
extern Routine<void(ProfileReference profile)> pak_file_release;
extern Routine<void(Ptr<void> note, u8 in_use)> set_note_in_use;

// A file that a pak holds, and the notes of each port.
struct SaveFileHandle;
using NoteReference = Ptr<Ptr<SaveFileHandle>>;
struct SaveFileHandle {
    NoteReference next;
    GAP(0x04, 0x10)
    Small<u8> port, slot;
    Small<u8> name[35], extension[11];
    GAP(0x40, 0x44)
    s32 pages;
    Ptr<void> buffer;  // null while it is not loaded
};
inline const Live<List[port_count]> pak_notes{0x80144D60};

inline s32 port_of(Ptr<void> note) { return (*NoteReference(note.address))->port; }
extern Routine<void(NoteReference note)> delete_pak_note;

// What is known of a port's pak: whether there is one, whether it is damaged or has been exchanged.
extern Routine<s32(s32 port)> get_pak_port_result, get_pak_port_mode, get_pak_port_state;
extern Routine<s32(s32 port)> get_pak_free_pages, count_free_pak_notes;

extern Routine<bool(ProfileReference profile)> load_profile_by_name;
extern Routine<ProfileReference(s32 port, Ptr<u8> name)> create_profile;  // null when the pak doesn't take it
extern Routine<void(ProfileReference profile)> delete_profile;

extern Routine<void(Ptr<void> note, Ptr<u8> first, u32 size)> mark_save_dirty;
extern Routine<bool(NoteReference note, s32 quiet)> flush_save_file;

}
