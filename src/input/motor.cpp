#include "input/motor.h"

#include "settings/settings.h"

#include <algorithm>

namespace zarninput {

void Motor::advance()
{
    constexpr float rise = 0.17f, decay = 0.92f, friction = 0.01f;
    level = std::clamp(is_on ? level + rise : level * decay - friction, 0.0f, 1.0f);
}

std::uint16_t Motor::intensity() const
{
    const float eased = (3 - 2 * level) * level * level;
    return std::uint16_t(dravik::rumble_strength * UINT16_MAX / 100 * eased);
}

}
