// The whole game, played by a script. Time passes only when the script says so, and then as fast as the PC can go.
#pragma once

#include "game/core/game_state.h"
#include "tests/game/boot.h"

#include <sched.h>

constexpr u16 pad_a = 0x8000, pad_b = 0x4000, pad_start = 0x1000, pad_l = 0x20, pad_c_up = 0x8, pad_z = 0x2000;
constexpr u16 pad_up = 0x800, pad_down = 0x400, pad_left = 0x200, pad_right = 0x100;

// Free bytes of the heap, nodes, quads and flat elements: what a screen must leave as it has found it.
std::array<s64, 4> things_in_use();

class Played : public Boot {
    cpu_set_t all_cores;

protected:
    void SetUp() override;
    void TearDown() override;

    // Boots the game and runs the script, as the least of its threads: all others rest while it looks at them.
    void play(const std::function<void()>& script, u32 memory = 8 << 20);

    // For the script.
    static void set_frame_rate(u32 rate);  // 30 at first
    static void pass_retrace();
    static void pass_retraces_at_once(s32 count);  // while no thread of the game gets to run
    static void pass(f32 seconds);
    [[nodiscard]] static bool pass_until(const std::function<bool()>& condition, f32 most_seconds);
    [[nodiscard]] static bool reach(u32 state, f32 most_seconds);
    void press(u16 buttons, s32 port = 0);
    void press_each(const std::vector<u16>& buttons, s32 port = 0);
    void connect(s32 players);  // who then take part

    // On through the menus with what they suggest, by all who take part, to a screen or to where a race is loaded.
    [[nodiscard]] bool walk_to(u32 state);

    // The texts of the next picture, as one reads them.
    static std::string words_on_screen();

    // Past the pages that follow a race, and from its menu to the start screen.
    void leave_results();

    // From the start screen to the countdown, with the mode, the track and the settings that stand.
    [[nodiscard]] bool begin_race(s32 players);
};
