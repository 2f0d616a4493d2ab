// The elements that the screen is made of. Whoever needs one takes the next of the pool.

#include "game/core/game_loop.h"
#include "game/hud/hud.h"

namespace game {

constexpr s32 element_count = 200;
constexpr Global<HudElement[element_count]> elements{0x80146210};
constexpr Global<Ptr<HudElement>[element_count]> element_pool { 0x80149450 };  // those in use come first
constexpr Global<s32> elements_in_use{0x80149788};
constexpr Global<Ptr<HudElement>> screen_elements{0x801146E8};

GAME_ROUTINE(0x800A5488, void, init_hud_element_pool)()
{
    for (s32 i = 0; i < element_count; ++i) element_pool[i] = address_of(elements[i]);
    elements_in_use = 0;
    screen_elements = nullptr;
}

}
