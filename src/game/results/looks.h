// What the pages of the results have in common.
#pragma once

#include "guest/memory.h"

namespace game {

constexpr s32 time_font = 2;

}
