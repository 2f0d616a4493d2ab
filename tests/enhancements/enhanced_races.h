// Races with what the port changes about them, in the whole game.
#pragma once

#include "game/core/race_rules.h"
#include "tests/game/played.h"

class EnhancedRaces : public Played {
protected:
    bool is_held = false;  // the button that rewinds

    // From the start screen on, with the hooks that the program sets.
    void play_enhanced(const std::function<void()>& script);
    void TearDown() override;

    void start(game::RaceMode mode, s32 players = 1);
    void leave();

    // What the player does depends on the race's tick alone.
    void drive_to(s32 tick, f32 swerving = 0.4f);

    void rewind_to(s32 tick);  // the button stays held
    static s32 ticks_in(f32 seconds);

    static void create_driver();

    // Ends a ghost race as if at the finish, says yes if asked, and tells whether the pak has the ghost.
    bool finish_and_save();
};
