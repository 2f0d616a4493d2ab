#include "cartridge/image.h"
#include "game/core/clock.h"
#include "game/core/devices/controllers.h"
#include "game/core/frame.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/loop/game_loop.h"
#include "game/loop/picture.h"
#include "game/loop/race_frame.h"
#include "game/loop/screens.h"
#include "game/loop/states.h"
#include "game/scene/flat.h"
#include "game/scene/game_objects.h"
#include "game/scene/nodes.h"
#include "game/scene/views.h"
#include "game/text/elements.h"
#include "game/text/text_bank.h"
#include "game/text/text_style.h"
#include "tests/game/game.h"

using namespace game;

static std::string trace;

namespace game_loop_models {

using namespace game;
constexpr Section section = Section::Added;

#define TRACE(address, routine)             \
    extern Routine<void()> trace_##routine; \
    GAME_ROUTINE(address, void, trace_##routine)() { trace += #routine " "; }

TRACE(0x80900900, wait_next_frame)
TRACE(0x80900904, begin_gfx_frame)
TRACE(0x80900908, update_player_inputs)
TRACE(0x8090090C, update_game_mode)
TRACE(0x80900910, dispatch_screen)
TRACE(0x80900914, update_race_flow)
TRACE(0x80900918, race_frame)
TRACE(0x8090091C, run_hud_element_callbacks)
TRACE(0x80900920, game_objects_update)
TRACE(0x80900924, views_update)
TRACE(0x80900928, draw_frame)
TRACE(0x8090092C, unlink_hud_elements)

extern Routine<u32()> start_group;
GAME_ROUTINE(0x80900930, u32, start_group)()
{
    trace += "start_group ";
    return 1;
}

}

class GameLoop : public Game {
protected:
    void SetUp() override
    {
        Game::SetUp();
        using namespace game_loop_models;
        const std::pair<const RoutineBase&, const RoutineBase&> all[] = {
            {wait_next_frame, trace_wait_next_frame},
            {begin_gfx_frame, trace_begin_gfx_frame},
            {update_player_inputs, trace_update_player_inputs},
            {update_game_mode, trace_update_game_mode},
            {dispatch_screen, trace_dispatch_screen},
            {update_race_flow, trace_update_race_flow},
            {race_frame, trace_race_frame},
            {run_hud_element_callbacks, trace_run_hud_element_callbacks},
            {game_objects_update, trace_game_objects_update},
            {views_update, trace_views_update},
            {draw_frame, trace_draw_frame},
            {unlink_hud_elements, trace_unlink_hud_elements},
            {start_hud_element_group, start_group},
        };
        for (const auto& [routine, body] : all) model(routine, body);
        seconds_per_tick = 1;
    }

    static std::string run_frame()
    {
        trace.clear();
        trace += game_frame() ? "drawn" : "not drawn";
        return trace;
    }
};

static const std::string drawing = "run_hud_element_callbacks game_objects_update views_update draw_frame drawn";

TEST_F(GameLoop, RunsWhatTheStateNeeds)
{
    const struct {
        u32 state, requested;
        s32 menu;
        std::string calls;
    } cases[] = {
        {0, 0, 0, "wait_next_frame update_game_mode " + drawing},
        {0, 1, 0, "begin_gfx_frame update_player_inputs update_game_mode not drawn"},
        {2, 2, 0, "wait_next_frame update_game_mode dispatch_screen " + drawing},
        {0x400000, 0x400000, 0, "wait_next_frame update_game_mode update_race_flow race_frame " + drawing},
        {0x400000, 0x400000, 3, "wait_next_frame update_game_mode update_race_flow " + drawing},
        {0x40000, 0x40000, 3, "wait_next_frame update_game_mode race_frame " + drawing},
    };
    for (const auto& expected : cases) {
        state_flags = expected.state;
        requested_state_flags = expected.requested;
        open_menu_number = expected.menu;
        EXPECT_EQ(run_frame(), expected.calls) << expected.state;
    }
}

TEST_F(GameLoop, CountsItsFramesFromTheFirstOne)
{
    const Global<u32> frame_counter{0x80142AFC};
    frame_counter = 7;
    for (u32 frames = 1; frames < 3; ++frames) {
        run_frame();
        EXPECT_EQ(frame_counter, frames);
    }
    EXPECT_EQ(Global<u8>(0x801146EC), 1);
}

TEST_F(GameLoop, ShowsAnOverlayWhenNobodyPlays)
{
    const auto group_calls = [](u32 ticks) {
        retrace_count = ticks;
        const auto called = [calls = run_frame()](const char* routine) { return calls.find(routine) != calls.npos; };
        return std::string(called("start_group") ? "start" : called("unlink") ? "end" : "");
    };
    last_input_tick = 100;
    EXPECT_EQ(group_calls(400), "");
    EXPECT_EQ(group_calls(401), "start");
    EXPECT_EQ(group_calls(500), "");
    last_input_tick = 500;
    EXPECT_EQ(group_calls(501), "end");
    EXPECT_EQ(group_calls(99), "start");  // the clock has run over
}

TEST_F(GameLoop, WarnsOfAMissingController)
{
    cartridge::write_to_memory();
    requested_state_flags = 0;
    make_font();
    const Ptr<Text> texts{free_memory + 0x8000};
    text_bank_strings = texts;
    const char* const parts[] = {"A", "B", "C", "D", "E"};
    for (s32 i = 0; i < 5; ++i) texts[124 + i] = put(Text(free_memory + 0x9000 + u32(i) * 16), parts[i]);
    text_depth = 0;
    player_count = clock_frame_ticks = 2;
    controllers[0].connected = controllers[1].connected = 1;

    const auto warning = [] {
        drawn.clear();
        run_frame();
        return drawn;
    };
    EXPECT_EQ(warning(), "");
    controllers[1].connected = 0;
    EXPECT_EQ(warning(), "<22>A2B2C2DE@320,205 ");
    state_flags = requested_state_flags = 4;
    EXPECT_EQ(warning(), "<22>A2B2C2DE@319,8 ");
    state_flags = requested_state_flags = 1;
    EXPECT_EQ(warning(), "<22>");

    controllers[1].connected = 1;
    EXPECT_EQ(warning(), "");
    controllers[1].connected = 0;
    state_flags = requested_state_flags = 0;
    EXPECT_EQ(warning(), "<22>A2B2C2DE@320,205 ");
}
