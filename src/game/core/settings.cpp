#include "game/core/settings.h"

#include "game/core/devices/screen.h"

namespace game {

GAME_ROUTINE(0x800CCB40, s32, default_setting_value)(Setting setting)
{
    constexpr u8 defaults[setting_count] = {1, 1, 1, 1, 1, 1, 1, 1, 1, 0, 1, 1, 10, 10, 12, 0,  0, 0,  1, 0, 0,
                                            3, 5, 1, 2, 0, 2, 0, 0, 0, 0, 0, 0, 0,  69, 5,  30, 0, 10, 8, 0};
    return setting == Setting::Kilometres ? tv_type == Television::Pal : defaults[u8(setting)];
}

}
