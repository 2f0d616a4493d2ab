// What the pages of the results have in common.
#pragma once

#include "guest/memory.h"

namespace game {

constexpr s32 title_font = 13, time_font = 2;
constexpr u8 panel_alpha = 176;

}
