// On a PC the sound thread can fall behind its retraces. Then it does the work of the last one only.
#pragma once

#include "guest/memory.h"

#include <atomic>

namespace dravik {

// For any thread to read.
struct MusicTickCounts {
    std::atomic<u32> ticks, skipped;
    std::atomic<u32> most_commands;  // in flight at once, since its reader has last cleared it
};

MusicTickCounts& skip_late_music_ticks();

}
