// The races that players have kept, to drive against them.
#pragma once

#include "game/vehicle/recording.h"

namespace game {

// Reads a ghost's file and tells whether it is sound. Only once they are inflated can its samples be driven.
extern Routine<s32(Ptr<Ptr<GhostRecord>> ghost, s32 inflate, s32 compact)> load_save_file;
extern Routine<void(Ptr<Ptr<GhostRecord>> ghost)> close_save_file;

}
