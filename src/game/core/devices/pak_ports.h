// What the game knows of the slot in each controller: nothing, a rumble pak, or a controller pak with its notes.
#pragma once

#include "os/paks.h"

namespace game {

// What is wrong with a pak. It is also the kind of the message that tells the player.
enum class PakReport : s32 {
    None,
    NoController,
    NoPak,
    OtherPak,
    Unusable,
    Unreadable,
    PakFull,
    BadNote,
    NoteExists,
    BadData,
    Damaged,  // or no pak at all
    ChangePak,
    NothingToRepair,
    NotRepaired,
    Passing,  // is answered at once
    Failed,
};

// A note is a file on a pak.
constexpr s32 notes_on_pak = 16;
struct SaveFileHandle;
using NoteReference = Ptr<Ptr<SaveFileHandle>>;

struct PakNoteEntry {
    Small<u8> in_use;
    Small<u8> dirty;    // its buffer holds changes that the pak doesn't
    Small<u8> partial;  // only its beginning was read
    GAP(0x03, 0x04)
    Small<u16> dirty_map_size;
    GAP(0x06, 0x08)
    OSPfsState file;  // of size 0 where there is no note
};

struct PakPortRecord {
    Small<s8> changed;   // during the last service
    Small<s8> ready;     // what is in the slot has been looked at
    Small<s8> inserted;  // as the controller says
    Small<s8> pulled;    // since the last service
    Small<s8> known;     // there are the identity and the notes of a pak, which may have been taken out since
    Small<s8> refused;   // until it is taken out
    Small<u8> has_rumble_pak;
    Small<s8> writing, written;
    Small<s8> current;        // the known pak is the one in the slot
    Small<s8> in_use, dirty;  // one of its notes is
    OSPfs pak;
    PakReport report;  // the last
    s32 free_bytes;
    Small<u8> motor_runs;
    Small<s8> wanted_level, level;  // from 10 on the motor runs all the time
    GAP(0x7F, 0x80)
    Small<s16> phase;
    GAP(0x82, 0x84)
    PakNoteEntry notes[notes_on_pak];
};
static_assert(sizeof(PakPortRecord) == 772);

inline const Live<PakPortRecord[4]> pak_ports{0x80144030};

}
