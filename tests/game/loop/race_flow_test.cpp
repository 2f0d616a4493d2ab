/*
 * Plays the pause menus of a race through the buttons of the second of two players and checks
 * where they lead. Each letter of a string is one frame, in which the race flow runs first and the
 * callbacks of the menu's elements after it. The models of unwanted routines write to drawn, so
 * that leaving, restarting, a halted simulation and a requested end can be told apart by one
 * string.
 */
#include "game/core/devices/controllers.h"
#include "game/core/race_rules.h"
#include "game/loop/game_loop.h"
#include "game/loop/race_flow.h"
#include "game/loop/setup.h"
#include "game/menus/pause_box.h"
#include "game/race/ending.h"
#include "game/race/feedback.h"
#include "game/scene/flat.h"
#include "game/scene/upwards.h"
#include "game/sound/listeners.h"
#include "game/text/element_table.h"
#include "game/text/font.h"
#include "game/text/text_bank.h"
#include "game/vehicle/simulation.h"
#include "tests/game/loaded_game.h"

using namespace game;

namespace race_flow_models {

using namespace game;
constexpr Section section = Section::Added;
// Restarting goes through the same routine as leaving, and only the flag tells which was meant.
MODEL(0x80902710, void, leave_race)() { drawn += race_restart_flag ? "<restart>" : "<leave>"; }
MODEL(0x80902714, void, restore_player_listeners)() {}

}

namespace {

class Pause : public LoadedGame {
protected:
    void SetUp() override
    {
        LoadedGame::SetUp();
        use(register_2d_element, select_font_locked, select_font);
        model(leave_race, race_flow_models::model_leave_race);
        model(restore_player_listeners, race_flow_models::model_restore_player_listeners);
        init_race_globals();
        init_text_bank();
        init_hud_element_pool();
        current_font = no_font;
        player_count = view_count = 2;
        for (PlayerInputRecord& player : player_inputs) player.listener = no_listener;
        for (ControllerState& controller : controllers) controller.connected = 1;
    }

    // A frame for each button of the second player.
    static void press(std::string_view buttons)
    {
        // A space is a frame without a button. A letter that isn't listed makes at() throw.
        const std::map<char, u32> bits = {{'S', button_start}, {'A', button_a},    {'B', button_b}, {'^', button_up},
                                          {'v', button_down},  {'<', button_left}, {' ', 0}};
        for (const char button : buttons) {
            player_inputs[1].input.pressed = bits.at(button);
            update_race_flow();
            run_hud_element_callbacks();
        }
    }

    static s32 elements_shown()
    {
        // Only elements below the current count are looked at, and those already freed among them
        // don't count.
        return s32(std::count_if(flat_elements.begin(), flat_elements.begin() + flat_element_count,
                                 [](const FlatElement& element) { return element.state != Free; }));
    }
};

}

TEST_F(Pause, LeadsWhereItsItemsSay)
{
    // Up from the first item wraps to the last, which leaves, and twice up restarts. From 15
    // seconds on both ask first, and the answer starts on No: "S^^AA" falls back to the pause,
    // while "S^^A<A" restarts. After "<B" the question starts on No again.
    const struct {
        u32 state;
        f32 clock;
        const char* buttons;
        MenuBox box;
        const char* end;
    } cases[] = {
        {state_race_runs, 20, "ABv", MenuBox::None, "runs"},
        {state_race_runs, 20, "Sv", MenuBox::Pause, ""},
        {state_race_runs, 20, "SS", MenuBox::None, "runs"},
        {state_race_runs, 20, "S^vA", MenuBox::None, "runs"},
        {state_race_runs, 20, "SvvvvvA", MenuBox::RumblePaks, ""},
        {state_race_runs, 20, "SvvvvvAA", MenuBox::Pause, ""},
        {state_race_runs, 14.99f, "S^^A", MenuBox::None, "<restart>"},
        {state_race_runs, 15, "S^^A", MenuBox::Restart, ""},
        {state_race_runs, 15, "S^^AA", MenuBox::Pause, ""},
        {state_race_runs, 15, "S^^A<BAA", MenuBox::Pause, ""},
        {state_race_runs, 15, "S^^A<A", MenuBox::None, "<restart>"},
        {state_race_runs, 15, "S^A<A", MenuBox::None, "ends"},
        {state_countdown, -2, "S^A", MenuBox::None, "<leave>"},
    };
    for (const auto& expected : cases) {
        // Each case starts from a running simulation without a request, whatever the one before
        // has left.
        state_flags = expected.state;
        race_clock = expected.clock;
        simulation_gate = 1;
        race_end_request = 0;
        drawn.clear();
        press(expected.buttons);
        EXPECT_EQ(open_menu_box(), expected.box) << expected.buttons;
        EXPECT_EQ(drawn + (simulation_gate ? "runs" : "") + (race_end_request ? "ends" : ""), expected.end) << expected.buttons;
        // Cases may end with an open box; closing it must free all its elements.
        set_menu_box_kind(MenuBox::None);
        EXPECT_EQ(elements_shown(), 0) << expected.buttons;
    }
}

TEST_F(Pause, BelongsToThePlayerWhoseControllerIsMissing)
{
    state_flags = state_race_runs;
    const auto title = [] {
        drawn.clear();
        draw_pause_title(*Local<HudElement>());
        // The text stands between the first '>' of the font's note and the '@' before its place.
        return drawn.substr(0, drawn.find('@')).substr(drawn.find('>') + 1);
    };
    controllers[0].connected = 0;
    press("SB");
    // The second player pressed the buttons, but the menu belongs to the first, and B doesn't get
    // rid of it.
    EXPECT_TRUE(open_menu_box() == MenuBox::Pause && race_menu_player == 0);
    EXPECT_EQ(title(), "Controller 1 is missing");
    controllers[0].connected = 1;
    press(" ");
    EXPECT_EQ(title(), "Player 1: Pause");

    front_end_aborted = 1;
    press(" ");
    // The title is still in drawn from before, so only the end is compared.
    EXPECT_TRUE(drawn.ends_with("<leave>"));
}
