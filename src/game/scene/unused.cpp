// What the game has for its viewports but never calls. Mods may.

#include "game/scene/viewports.h"

namespace game {

extern Routine<void(s32 view, u32 x, u32 y)> set_viewport_position;
extern Routine<void(Ptr<u16> place, u16 a, u16 b, u16 c, u16 d)> store_four_halfwords;
extern Routine<Ptr<Viewport>(s32 view)> viewport_record;

// Plain pointer arithmetic without a range check: the number must be 0 to 3.
GAME_ROUTINE(0x800A6078, Ptr<Viewport>, viewport_record)(s32 view) { return address_of(viewports[0]) + view; }

GAME_ROUTINE(0x800A5518, void, set_viewport_position)(s32 view, u32 x, u32 y)
{
    // Both values go unconverted into the first two words of the record, whatever Viewport names
    // there.
    const auto words = viewport_record(view).as<u32>();
    words[0] = x;
    words[1] = y;
}

GAME_ROUTINE(0x800A553C, void, store_four_halfwords)(Ptr<u16> place, u16 a, u16 b, u16 c, u16 d)
{
    // Fills 8 bytes in a row from place on.
    place[0] = a, place[1] = b, place[2] = c, place[3] = d;
}

}
