// The two race kinds whose code comes in an overlay of its own.
#pragma once

#include "guest/routine.h"

namespace game::battle {

constexpr Section section = Section::Battle;

}
