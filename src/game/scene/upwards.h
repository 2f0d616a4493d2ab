// What the scene calls on the floors above it.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<void()> init_text_bank, init_hud_element_pool;
extern Routine<void()> skid_marks_update, skid_marks_clear;
extern Routine<s32(s32)> view_icons_update;
extern Routine<void(s32 shown)> update_countdown_display;

namespace battle {
extern Routine<void()> update_mode_view_icons;
}

}
