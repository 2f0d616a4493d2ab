// Where a car has blown up, the ground stays scorched. That holds for races of all kinds.
#pragma once

#include "game/battle/battle.h"

namespace game::battle {

inline constexpr Global<u8[12]> ground_mark_image_name{0x80394D14};
inline constexpr Global<Vec3[4]> first_ground_mark_corners{0x80394888};
inline constexpr Global<u32[5]> ground_mark_colours{0x803948B8};  // of the newest, then of the four that go next

}
