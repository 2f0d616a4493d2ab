// Finds the game's own notes on the paks, and keeps the lists of profiles and ghosts in step with them.
#pragma once

#include "game/library/lists.h"
#include "game/saves/paks/notes.h"

namespace game {

// The game knows its notes by how their names begin; those with another extension than a profile's are ghosts.
constexpr s32 game_name_length = 8;
inline constexpr Text game_note_name{0x801211BC}, profile_extension{0x801211C8};

// A pak wants these with each note, and shows them in its lists. The game itself doesn't look at them again.
constexpr u16 company_code = 0x445A;
u32 code_of_game();  // as the cartridge's header has it

extern Routine<void(s32, s32 quiet)> pak_scan_game_notes;  // quietly: no message comes up
inline const Live<s8> scanned_port{0x80117430};            // -1 for none
void scan_all_paks_next();                                 // also those that have long been there

// The profile or the ghost that a note holds is forgotten with it.
void watch_note(NoteReference note);
extern Routine<void(NoteReference note)> remove_profile_by_key;
extern Routine<void(NoteReference note, NoteReference other)> replace_handle_reference;  // when its pak has moved

template <class Record> Ptr<Ptr<Record>> holder_of(const List& list, NoteReference note)
{
    return Nodes<Record>(list).find([=](const Record& record) { return record.note == note; });
}

}
