// What the game has for its viewports but never calls. Mods may.

#include "game/scene/viewports.h"

namespace game {

constexpr Global<u16> scene_table_cursor{0x80140618};
constexpr Global<Ptr<void>> scene_table{0x801406B8};
constexpr Ptr<void> scene_table_start{0x8011EA18};

extern Routine<void()> reset_scene_table_cursor;
extern Routine<void(s32 view, u32 x, u32 y)> set_viewport_position;
extern Routine<void(Ptr<u16> place, u16 a, u16 b, u16 c, u16 d)> store_four_halfwords;
extern Routine<void(u16 colour)> set_fill_color16;
extern Routine<Ptr<Viewport>(s32 view)> viewport_record;

GAME_ROUTINE(0x800A54FC, void, reset_scene_table_cursor)()
{
    scene_table_cursor = 0;
    scene_table = scene_table_start;
}

GAME_ROUTINE(0x800A6078, Ptr<Viewport>, viewport_record)(s32 view) { return address_of(viewports[0]) + view; }

GAME_ROUTINE(0x800A5518, void, set_viewport_position)(s32 view, u32 x, u32 y)
{
    const auto words = viewport_record(view).as<u32>();
    words[0] = x;
    words[1] = y;
}

GAME_ROUTINE(0x800A553C, void, store_four_halfwords)(Ptr<u16> place, u16 a, u16 b, u16 c, u16 d)
{
    place[0] = a, place[1] = b, place[2] = c, place[3] = d;
}

// The console fills two pixels of 16 bits at a time.
GAME_ROUTINE(0x800A5560, void, set_fill_color16)(u16 colour) { background_colour = u32(colour) << 16 | colour; }

}
