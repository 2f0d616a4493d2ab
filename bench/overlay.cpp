// What the settings that are open over a race cost the game. It needs a display.

#include "app/program.h"
#include "bench/game.h"
#include "bench/report.h"
#include "bench/saves.h"
#include "game/loop/game_loop.h"

#include <atomic>
#include <filesystem>
#include <thread>

#include <SDL.h>

using namespace game;
using namespace std::chrono_literals;

// Compares how many frames a second the game makes in a race before and after Escape is pressed.
// The game's frame routine is replaced by one that counts and then runs the original, while a
// second thread waits for the race, measures and ends the program. These two atomics are all that
// the threads share here.
static std::atomic<int> frames = 0;
static std::atomic<bool> races = false;

static void follow_frame(u8*, zarn_context* cpu)
{
    if (state_flags == state_start_screen) ask_for_race(1);
    races = state_flags == state_race_runs;
    ++frames;
    game_frame.run_body(*cpu);
}

static void press_escape()
{
    SDL_Event event{.key = {}};
    event.type = SDL_KEYDOWN;
    event.key.keysym.sym = SDLK_ESCAPE;
    event.key.keysym.scancode = SDL_SCANCODE_ESCAPE;
    SDL_PushEvent(&event);
}

static double measure_game_rate()
{
    constexpr int seconds = 10;
    std::this_thread::sleep_for(1s);
    // Set to zero only after a second of settling: 600 frames in the ten seconds that follow give
    // 60 a second.
    frames = 0;
    std::this_thread::sleep_for(std::chrono::seconds(seconds));
    return double(frames) / seconds;
}

static void compare()
{
    while (!races) std::this_thread::sleep_for(10ms);
    const double closed = measure_game_rate();
    press_escape();
    const double open = measure_game_rate();
    delete_saves(getenv("XDG_DATA_HOME"));
    report("the game's frames, with the settings open", open, "/s", at_least(0.99, "without them", closed));
    std::_Exit(0);
}

int main()
{
    std::string folder = std::filesystem::temp_directory_path() / "overlay-XXXXXX";
    setenv("XDG_DATA_HOME", mkdtemp(folder.data()), 1);
    // Unlike the folder above, a driver that is already set in the environment stays.
    setenv("SDL_AUDIODRIVER", "dummy", 0);
    game_frame.instead = follow_frame;
    std::thread(compare).detach();
    dravik::run_program({"--boot", "--show-console"});
}
