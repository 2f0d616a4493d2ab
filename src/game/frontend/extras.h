// The list of extras. Each is locked until its sequence of buttons is pressed while the cursor is on it.
#pragma once

#include "game/frontend/screens.h"
#include "game/text/elements.h"
#include "game/text/text.h"

namespace game::frontend::extras {

constexpr s32 extra_count = 21, title_text = 54;

inline constexpr Global<ElementDescriptor> panel{0x803B3068};
constexpr Text number_format{0x803B8668};

extern Routine<UpdateElement> draw_unlockable_options;

}
