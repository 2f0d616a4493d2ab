// What the players' buttons do in their menus of controls. Who opens it sets the player's `controls::is_open`.
#pragma once

#include "game/menus/controls/state.h"
#include "game/text/elements.h"

namespace game {

extern Routine<void()> run_controls_screen, close_controls_screen;

}

namespace game::controls {

inline constexpr Global<ElementDescriptor[81]> front_end_elements{0x80112AB8};
inline constexpr Global<ElementDescriptor[21]> one_view_elements{0x8011361C};
inline constexpr Global<ElementDescriptor[41]> split_screen_elements{0x80113910};
inline constexpr Global<u8[control_masks.size()]> can_be_bound{0x80114060};

}
