// What a frame of each of the game's menus costs with four players, and how long it takes until the next menu is there.

#include "bench/game.h"
#include "bench/report.h"
#include "bench/work.h"
#include "game/core/game_state.h"

#include <map>

using namespace game;

namespace {

enum Button : u16 { A = 0x8000, B = 0x4000, Start = 0x1000, Up = 0x800, Down = 0x400, Left = 0x200, Right = 0x100 };

// Everybody presses the same, once in so many frames.
constexpr s32 frames_per_press = 30, frames_held = 3;
constexpr Button walk[]{
    Start, Left,  Down,  A,     B,                        // four players, and the records
    Down,  A,     B,     Down,  A,     B,    Down, A, B,  // settings, sound and the picture's position
    Start, Right, A,     Down,  B,                        // profiles, and their controls
    Start, Start, Right, Start, Right, Down, Down, B,     // the mode, the track, the cars
};

const std::pair<u32, const char*> names[]{
    {state_main_menu, "main menu"}, {state_records, "records"},           {state_settings, "settings"},
    {state_sounds, "sound"},        {state_screen_position, "position"},  {state_profiles, "profiles"},
    {state_race_kinds, "modes"},    {state_race_options, "race options"}, {state_car_setup, "car set-up"},
};

struct Cost {
    s64 frames = 0, work = 0;  // in nanoseconds
    s64 longest_wait = 0;
};

struct WalkingHost : BlindHost {
    inline static std::atomic<u16> buttons = 0;
    std::optional<HostInput> get_input(s32) override { return HostInput{.buttons = buttons}; }
};

}

static std::map<u32, Cost> costs;

static void report_all()
{
    for (const auto& [state, name] : names) {
        const Cost& cost = costs[state];
        report(std::string(name) + ", a frame", double(cost.work) / 1e6 / double(cost.frames), "ms", at_most(1));
        report(std::string(name) + ", until it is there", double(cost.longest_wait) / 1e6, "ms", at_most(250));
    }
    std::_Exit(0);
}

// Between two frames. A screen is there when the frame after its first one begins.
static void count_frame()
{
    static std::optional<s64> asked;
    Cost& cost = costs[state_flags];
    const s64 work = nanoseconds.exchange(0);
    if (asked) {
        cost.longest_wait = std::max(cost.longest_wait, now() - *asked);
        asked.reset();
    } else if (requested_state_flags == state_flags) {
        cost.frames += 1, cost.work += work;
    }
    if (requested_state_flags != state_flags) asked = now();
}

static void follow_frame()
{
    static s32 frame = -2 * frames_per_press;  // the game first looks for controllers
    if (state_flags < state_start_screen || state_flags == state_pak_check) return;
    count_frame();
    if (++frame < 0) return;
    if (frame / frames_per_press == std::ssize(walk)) report_all();
    WalkingHost::buttons = frame % frames_per_press < frames_held ? u16(walk[frame / frames_per_press]) : u16();
}

int main()
{
    dravik::reset_rewind_hook = follow_frame;
    count_work();
    WalkingHost host;
    run_game(host);
}
