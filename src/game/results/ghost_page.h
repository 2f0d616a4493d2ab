// What becomes of the ghost of a race: the player saves it on a pak, or it is kept in memory.
#pragma once

#include "game/saves/ghosts.h"

namespace game {

inline constexpr Global<GhostReference> new_ghost{0x801461A8};

bool pack_recording();        // tells whether its ghost is to be offered for saving
void keep_ghost_in_memory();  // unless it is saved, or there is none

void open_ghost_page();
extern Routine<void()> update_save_screen, draw_ghost_save_page;
void close_ghost_page();

constexpr Text ghost_title_measure{0x80120600};  // as wide as the page's title
constexpr Text new_ghost_time_format{0x80120654}, old_ghost_time_format{0x80120664};

}
