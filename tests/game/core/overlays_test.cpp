#include "game/core/data/overlays.h"
#include "tests/game/loaded_game.h"

using namespace game;

TEST_F(LoadedGame, OverlaysTakeTurns)
{
    const Ptr<void> overlay{0x8038A400};
    const Global<u32> front_end_variable{0x803B9A50};
    front_end_variable = 1;
    frontend_overlay_load();
    EXPECT_TRUE(heap_block_size(overlay) == 0x30F80 && front_end_variable == 0);
    front_end_variable = 2;
    compact_heap(nullptr);
    frontend_overlay_load();
    EXPECT_EQ(front_end_variable, 2u) << "loaded once";

    frontend_overlay_unload();
    mode_overlay_load();
    EXPECT_EQ(heap_block_size(overlay), 0x30F80u);
    mode_overlay_unload();
    mode_overlay_unload();
    EXPECT_GT(heap_block_size(overlay), 0x600000u);
}
