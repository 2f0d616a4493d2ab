// With what the game begins.

#include "cartridge/elements.h"
#include "game/core/game_state.h"
#include "game/menus/help_texts.h"
#include "game/scene/nodes.h"
#include "game/text/elements.h"

namespace cartridge {

using namespace game;

static const Subject states("states", [] {
    put(requested_state_flags, state_start);
    put(target_screen_flags, state_start);
    put<f32>(0x80123FB4, 0.5, 0.5, 0.5);  // seconds until the sounds of a menu have their volume

    put(initial_rotation, Mat3{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}});
    put(zero_vector, Vec3{});
    put<u32>(0x80110664, 0x0A0A20FF);  // of boxes

    // Over everything when nobody plays.
    describe(*room<ElementDescriptor>(0x801146C4), drawn_by_itself, draw_controls_menu_help);
});

}
