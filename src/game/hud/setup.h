// The race screen is made of groups of elements, as the cartridge's tables describe them. Their callbacks do the rest.
#pragma once

#include "game/text/elements.h"

namespace game {

inline constexpr Global<ElementDescriptor[8]> race_hud_common_descriptors{0x801158DC};
inline constexpr Global<ElementDescriptor[89]> race_hud_descriptors{0x80114C58};  // arenas have their own
inline constexpr Global<ElementDescriptor[1]> race_hud_demo_descriptor{0x80115A44};

// For the part of the screen that two or three views leave.
inline constexpr Global<ElementDescriptor[1]> race_hud_split2_descriptor{0x801159FC}, race_hud_split3_descriptor{0x80115A20};

inline constexpr Global<ElementGroup> race_hud_item_group{0x801541A0};  // the instruments, the map and the times

extern Routine<void()> setup_race_hud;  // with each frame; the first builds it

extern Routine<void()> close_race_panels;         // all but what stands between the views
extern Routine<void()> close_race_message_group;  // that

extern Routine<UpdateElement> hud_callback_keep;
extern Routine<UpdateElement> set_hud_box_colour;
inline constexpr Global<u32> hud_box_colour{0x801146FC};

}
