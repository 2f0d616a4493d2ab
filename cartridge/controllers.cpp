// Which of the console's buttons the game takes for its own, and how the cars follow the stick.

#include "cartridge/data.h"
#include "game/menus/bindings.h"

namespace cartridge {

static const Subject controllers("controllers", [] {
    const Ptr<u32> pad = room<u32>(0x8011FAD4, 19);
    pad[0] = 0x1000;
    pad[1] = 0x8000;
    pad[2] = 0x4000;
    pad[7] = 0x2000;
    pad[8] = 0x0020;
    pad[9] = 0x0010;
    pad[10] = 0x0800;
    pad[11] = 0x0400;
    pad[12] = 0x0200;
    pad[13] = 0x0100;
    pad[14] = 0x0008;
    pad[15] = 0x0004;
    pad[16] = 0x0002;
    pad[17] = 0x0001;

    // A control has the number of its button; those behind the buttons are axes.
    const Ptr<u32> masks = room(game::control_masks);
    for (u32 control = 0; control < game::control_masks.size(); ++control)
        masks[control] = control < 19 ? 1 << control : control;

    put<u8>(0x80111950, 0x80);   // nobody has looked at the ports yet
    put_text(0x80120308, "%d");  // of a player whose controller is missing
    put_text(0x8012030C, "%s%s%s%s%s%d%s");
    put<f32>(0x80123F94, 0.25);            // seconds between a held button's repeats
    put<f32>(0x80124498, -0.1, 0.1, 0.1);  // the dead zone of the stick
    put<f32>(0x801244AC, 0.05);            // the least that brakes
});

}
