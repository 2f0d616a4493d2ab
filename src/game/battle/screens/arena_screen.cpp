#include "game/battle/screens/arena_screen.h"

#include "game/battle/screens/icons.h"
#include "game/battle/screens/notices.h"
#include "game/battle/screens/trick_screen.h"
#include "game/hud/upwards.h"
#include "game/scene/upwards.h"

namespace game::battle {

constexpr Global<ElementGroup> arena_group{0x80395ED4};

GAME_ROUTINE(0x803925D0, void, setup_mode46_hud)()
{
    if (arena_group) return;
    if (race_mode == RaceMode::Battle) open_group(arena_group, battle_descriptors);
    if (race_mode == RaceMode::Tricks) {
        open_trick_panels();
        open_group(arena_group, trick_descriptors);
    }
    clear_notices();
    for (s32 view = 0; view < most_fighters; ++view) {
        forget_battle_icons(view);
        forget_trick_markers(view);
    }
}

// Before it has been built, the numbers of the nodes are not those of this scene.
GAME_ROUTINE(0x8039244C, void, close_mode_panels)()
{
    if (!arena_group) return;
    close_group(arena_group);
    for (s32 view = 0; view < view_count; ++view) {
        free_battle_icons(view);
        free_trick_markers(view);
    }
}

// Without the screen, nobody would free them.
GAME_ROUTINE(0x80391B00, void, update_mode_view_icons)()
{
    if (!arena_group) return;
    if (race_mode == RaceMode::Battle) update_battle_icons();
    if (race_mode == RaceMode::Tricks) update_trick_markers();
}

}
