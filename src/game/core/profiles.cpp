#include "game/core/profiles.h"

namespace game {

GAME_ROUTINE(0x800C77C4, void, init_default_setting_bytes)(Ptr<u8> controls)
{
    constexpr u8 defaults[control_count] = {1, 2, 19, 9, 15, 16, 14, 8, 13, 7};
    for (u32 i = 0; i < control_count; ++i) controls[i] = defaults[i];
}

}
