// Warns the players, before the first menu, when no pak can take a profile.
#pragma once

#include "game/frontend/screens.h"
#include "game/text/elements.h"
#include "game/text/text.h"

namespace game::frontend::paks {

inline constexpr Global<ElementDescriptor> warning{0x803B83A4};
extern Routine<UpdateElement> draw_pak_space_panel;

constexpr Text warning_format{0x803B92B4};
constexpr s32 no_pak_text = 152, no_room_text = 153, no_saving_text = 154, make_room_text = 156;

// The pak manager too tells what a profile needs.
constexpr s32 pages_text = 86, profile_text = 88, needs_text = 90;

}
