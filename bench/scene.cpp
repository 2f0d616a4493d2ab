// What one view of the demonstration race costs the game's thread, and the whole program at the console's resolution. Both
// are times of the processor, which hold on a busy machine too. It needs a display.

#include "bench/report.h"
#include "bench/seeing_host.h"
#include "bench/time.h"
#include "game/core/game_state.h"
#include "game/scene/flat.h"

static void timed_drawing(u8*, zarn_context* cpu)
{
    constexpr int warming_up = 180, measured = 420;  // the first frames compile shaders
    static int frames = 0;
    static double drawing, program_start, wall_start;
    static u64 shown_before;

    drawing += thread_milliseconds([&] { game::draw_frame.run_body(*cpu); });
    if (!(game::state_flags & game::state_demo_race)) return;

    if (++frames == warming_up) {
        drawing = 0;
        program_start = time_on(CLOCK_PROCESS_CPUTIME_ID);
        wall_start = time_on(CLOCK_MONOTONIC);
        shown_before = renderer.load()->getStatistics().shown;
    } else if (frames == warming_up + measured) {
        const double shown = double(renderer.load()->getStatistics().shown - shown_before);
        const double program = time_on(CLOCK_PROCESS_CPUTIME_ID) - program_start;
        const double wall = time_on(CLOCK_MONOTONIC) - wall_start;
        report("drawing a view", drawing / measured, "ms", at_most(0.5));
        report("all threads for a picture shown", program / shown, "ms");
        report("pictures shown", 1000 * shown / wall, "/s", beside("the game's", 60));
        std::_Exit(0);
    }
}

int main()
{
    game::draw_frame.instead = timed_drawing;
    SDL_Init(SDL_INIT_VIDEO);
    SeeingHost host;
    run_game(host);
}
