// All types of car stand on one frame. Its origin is a car's middle.
#pragma once

#include "guest/memory.h"

namespace cartridge {

constexpr f32 wheel_radius = 1.1f;
constexpr f32 half_track = 2.6f, half_wheelbase = 4.5f, mount_height = -1.5f;

}
