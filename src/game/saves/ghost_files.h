// The ghosts on the paks. Each has a record, made from the head of its file, for as long as its pak is known.
#pragma once

#include "game/library/lists.h"
#include "game/vehicle/drivers/recording.h"

namespace game {

using GhostReference = Ptr<Ptr<GhostRecord>>;
inline const Live<List> open_ghosts{0x80152020};  // the fastest first
inline constexpr Global<u8> ghosts_may_be_saved{0x801148E4};

constexpr u8 ghost_version = 0x11;
u32 head_checksum_of(InputStream& head);

// Whether anything is wrong with a ghost's loaded file. The only repair is to delete its note; then the answer is no.
extern Routine<bool(GhostReference ghost, s32 repairs, s32 with_samples)> check_save_header;

extern Routine<GhostReference()> alloc_save_file_cell;  // a cleared record; null when all are taken
void describe_ghost(GhostRecord& record, InputStream& head);
void enlist_ghost(GhostReference ghost);

void open_ghost(NoteReference note);

}
