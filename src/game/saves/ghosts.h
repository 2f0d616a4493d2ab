// The races that players have kept, to drive against them: packed into a file, which lies on a pak or only in memory.
#pragma once

#include "game/core/devices/controllers.h"
#include "game/saves/ghost_files.h"
#include "game/text/text.h"

namespace game {

// The best of those in memory, the slowest first. The larger memory has three for each course, the smaller one for all.
constexpr s32 best_ghosts_of_course = 3;
inline const Live<GhostReference> best_ghosts{0x8012E6F8};
inline const Live<u8> best_ghost_count{0x8013FECA};

// Makes a file of a recording, whose samples are freed. Null when there is no record for it.
extern Routine<GhostReference(InputStream& recording, Ptr<u8> pages)> compress_save_block;

// Moves a new ghost into a note, in place of the driver's old one of that course. When that fails, the ghost is as before.
// One that is only kept in memory gives up its record, whether it is among the best or not.
extern Routine<bool(s32 port, ProfileReference driver, GhostReference ghost, s32 only_in_memory)> save_game_data;

// That of the driver's note, then the course.
struct GhostNoteName : Local<u8> {
    GhostNoteName(NoteReference driver, const GhostRecord& ghost);
};
constexpr Text ghost_name_format{0x801211E4}, backwards_mark{0x801211EC}, forwards_mark{0x801211F0};
constexpr Text ghost_extension{0x801211F4};

// Reads a ghost's file and tells whether it is sound. Only once they are inflated can its samples be driven.
extern Routine<s32(GhostReference ghost, s32 inflate, s32 compact)> load_save_file;
extern Routine<s32(GhostReference ghost)> reload_save_file;  // ready to be driven
extern Routine<void(GhostReference ghost)> close_save_file;

}
