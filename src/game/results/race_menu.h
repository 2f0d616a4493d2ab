// The menu that leads from a race to the next one. It stands below a summary of the race, and can give way to its details.
#pragma once

#include "game/text/elements.h"

namespace game {

extern Routine<void()> run_race_menu_state;  // once a frame while its state lasts

struct RaceMenuPlace {
    Small<u8> x, y;  // the middle of the title's top edge
    GAP(0x02, 0x04)
};
inline constexpr Global<RaceMenuPlace> race_menu_place{0x80114724};
inline constexpr Global<ElementDescriptor> race_menu_element{0x80114700};
extern Routine<UpdateElement> draw_hud_results_table;

}
