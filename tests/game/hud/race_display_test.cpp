/*
 * Runs the race screen's update routines on one element and compares what they draw with expected
 * strings. The globals of a race in progress are set first, as the routines read the clock, laps
 * and position from there.
 */
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/text/elements.h"
#include "game/text/text_bank.h"
#include "game/vehicle/car.h"
#include "game/vehicle/player.h"
#include "tests/game/game.h"

namespace game {

extern Routine<UpdateElement> draw_hud_race_clock, draw_hud_race_clock_box, draw_hud_race_position, draw_hud_lap_counter;

}

using namespace game;

TEST_F(Game, RaceScreenShowsClockLapsAndPosition)
{
    make_font();
    Global<u8>(0x8015723C) = 1;  // the clock is shown
    Global<u8>(0x8016137C) = 1;  // laps and positions are shown
    text_bank_strings = Ptr<Text>(free_memory + 0x30000);
    text_bank_strings[206] = put(first_text, "%d of %d");
    state_flags = state_race_runs;
    view_count = 1;
    car_count = 6;
    race_laps = 3;
    // Positions and finished laps count from zero, so both ones appear as 2 below.
    players[0].race_position = 1;
    cars[0].laps_done = 1;
    HudElement& element = *Ptr<HudElement>(free_memory + 0x40000);
    // Calls the routine through the element, as one that clears its own update pointer needs.
    const auto update = [&](Ptr<UpdateElement> routine) {
        drawn.clear();
        element.update = routine;
        element.update(element);
        return drawn;
    };

    const struct {
        f32 time;
        const char* clock;
    } times[] = {
        {75.43f, "01:15.43"},
        {-3.0f, "00:00.00"},
        {3599.995f, "59:59.99"},
        {3600.0f, "00:00.00"},
    };
    for (const auto& time : times) {
        race_clock = time.time;
        update(draw_hud_race_clock);
        std::string lit;
        // Every character is drawn as a shadow in colour 0 and again in colour 1; collecting only
        // the latter gives the clock once.
        for (std::size_t at = 0; (at = drawn.find("<1>", at)) != std::string::npos; at += 3) lit += drawn[at + 3];
        EXPECT_TRUE(lit == time.clock) << lit;
    }
    EXPECT_TRUE(update(draw_hud_race_position) == "<0>2@-6,1 <red 0>2@-7,0 <0>/@-1,1 <1>/@-2,0 <0>6@4,1 <1>6@3,0 ") << drawn;
    EXPECT_TRUE(update(draw_hud_lap_counter) == "<0>2 of 3@-16,1 <1>2 of 3@-17,0 ") << drawn;
    element.detail = 2;  // the box for several views
    // With a single view, the box hides itself and drops its routine.
    EXPECT_TRUE(update(draw_hud_race_clock_box) == "<element>" && element.hidden && !element.update) << drawn;
}
