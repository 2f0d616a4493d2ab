// The console's video modes, and where the game's picture lies in them.

#include "game/core/devices/screen.h"
#include "cartridge/data.h"
#include "game/core/clock.h"

namespace cartridge {

using namespace game;

static void put_mode(s32 number, u32 lines)
{
    constexpr OSViMode::Field field{640, 1024, 0x2501FF, 0xE0204, 2};
    *room<OSViMode>(address_of(video_modes[number]).address) = {0x02000000, 0x311E,   320,   0x3E52239, lines,         0xC15,
                                                                0xC150C15,  0x6C02EC, 0x200, 0,         {field, field}};
}

static const Subject screen("screen", [] {
    put_mode(0, 525);   // NTSC
    put_mode(14, 625);  // PAL
    put_mode(28, 525);  // MPAL

    put(picture_width, 320);
    put(picture_height, 220);
    put<f32>(0x8002D4C0, 1.6);   // the scale of a picture 320 pixels wide is 512
    put<f32>(0x8002D4C4, 4.58);  // of one 220 pixels high 1024, which is that of the mode; else the screen stays black
    room(edge_limits);
    for (EdgeLimits& limits : edge_limits) {
        limits.left[0] = 40, limits.left[1] = 180, limits.right[0] = 680, limits.right[1] = 820;
        limits.top[0] = 0, limits.top[1] = 80, limits.bottom[0] = 470, limits.bottom[1] = 550;
    }

    put<f32>(0x8002D4C8, 1.0 / 50, 1.0 / 60);  // seconds per tick
    put(ticks_per_second, 60.0f);
    put(seconds_per_tick, 1.0f / 60);

    put_text(0x8002DDF0, "RSP Gfx ucode F3DEX       fifo 2.08\n");  // by which the renderer knows the commands
    for (const u32 empty_list : {0x8002E4A0, 0x8002E528}) put<u32>(empty_list, 0xDF000000, 0);
});

}
