// The cars that the front end shows. Each is loaded when it is first wanted, and goes again once it is hidden.
#pragma once

#include "game/frontend/screens.h"
#include "game/scene/nodes.h"

namespace game::frontend {

inline constexpr Global<u32> shown_car_colour{0x803B65B4};

// In each frame, for a place of `car_models`. An alpha of 0 hides it.
extern Routine<void(s16 place, s16 view, u8 first_paint, u8 second_paint, u8 third_paint, s16 decal, const Vec3& position,
                    const Mat3& rotation, u8 alpha)>
    show_frontend_car;

}
