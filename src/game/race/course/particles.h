// A new scene has no dust and no smoke, but room and images for both.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<void()> init_race_sprite_pool;

}
