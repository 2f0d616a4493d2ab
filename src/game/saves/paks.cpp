/*
 * Walks the notes of all ports and flushes those that have a buffer, quietly if asked.
 */
#include "game/saves/paks.h"

namespace game {

GAME_ROUTINE(0x800B55FC, void, write_dirty_pak_notes)(s32 quiet)
{
    for (const List& notes : pak_notes)
        for (NoteReference note = notes.first.as<Ptr<SaveFileHandle>>(); note; note = (*note)->next)
            if ((*note)->buffer) flush_save_file(note, quiet);
}

}
