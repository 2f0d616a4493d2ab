// Which of the console's buttons the game takes for its own, and how the cars follow the stick.

#include "cartridge/data.h"

namespace cartridge {

static const Subject controllers("controllers", [] {
    const Ptr<u32> pad = room<u32>(0x8011FAD4, 19);
    pad[0] = 0x1000;
    pad[1] = 0x8000;
    pad[2] = 0x4000;
    pad[10] = 0x0800;
    pad[11] = 0x0400;
    pad[12] = 0x0200;
    pad[13] = 0x0100;

    put<u8>(0x80111950, 0x80);   // nobody has looked at the ports yet
    put_text(0x80120308, "%d");  // of a player whose controller is missing
    put_text(0x8012030C, "%s%s%s%s%s%d%s");
    put<f32>(0x80123F94, 0.25);            // seconds between a held button's repeats
    put<f32>(0x80124498, -0.1, 0.1, 0.1);  // the dead zone of the stick
    put<f32>(0x801244AC, 0.05);            // the least that brakes
});

}
