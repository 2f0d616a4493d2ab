// The numbers before the start. Each flies towards the cameras for a second.
#pragma once

#include "game/library/vector.h"
#include "game/text/text.h"

namespace game {

constexpr Text first_countdown_image{0x80120288}, countdown_image_format{0x80120290};
inline constexpr Global<u32> countdown_colour{0x801140F4};
inline constexpr Global<Vec3[4]> countdown_corners{0x801140F8};  // in the camera's axes
inline constexpr Global<f32> countdown_lead{0x80123DD4};         // by which its seconds end before the timer's

}
