// How long a key takes from SDL's queue to the game's read, beside the time until a bare loop on SDL has the event.
// With a display it measures SDL's real wait; without one, SDL looks only once a millisecond.

#include "app/event_loop.h"
#include "app/host/pc_host.h"
#include "bench/report.h"
#include "bench/time.h"
#include "tests/app/no_menus.h"

#include <thread>

using namespace std::chrono_literals;

// The median. This thread is the main thread; another one presses the key, and reads until it sees that.
static double latency(const std::function<void()>& handle_events, const std::function<bool()>& is_seen_down)
{
    std::vector<double> times;
    std::atomic<bool> is_done = false;
    const std::jthread game([&] {
        for (int round = 0; round < 400; ++round) {
            std::this_thread::sleep_for(1300us);  // until the main thread sleeps too
            const bool down = round % 2 == 0;
            SDL_Event event{down ? SDL_KEYDOWN : SDL_KEYUP};
            event.key.keysym.scancode = SDL_SCANCODE_SPACE;
            times.push_back(milliseconds([&] {
                SDL_PushEvent(&event);
                while (is_seen_down() != down) std::this_thread::yield();
            }));
        }
        is_done = true;
    });
    while (!is_done) handle_events();
    return median_of(times);
}

int main()
{
    if (!std::getenv("DISPLAY")) setenv("SDL_VIDEODRIVER", "dummy", 0);
    SDL_Init(SDL_INIT_VIDEO | SDL_INIT_GAMECONTROLLER);
    SDL_CreateWindow("", 0, 0, 320, 240, 0);

    const dravik::RunSettings settings;
    dravik::PcHost host(settings);
    dravik::NoMenus menus;
    dravik::EventLoop events(host.input, menus);
    const auto read_game = [&] {
        host.poll_input();
        int buttons = 0;
        for (int port = 0; port < zarninput::max_players; ++port) buttons |= host.get_input(port)->buttons;
        return buttons != 0;
    };
    const double ours = latency([&] { std::ignore = events.handle_events(); }, read_game);

    std::atomic<bool> is_down = false;
    const auto bare_loop = [&] {
        SDL_Event event;
        if (SDL_WaitEventTimeout(&event, 10) && (event.type == SDL_KEYDOWN || event.type == SDL_KEYUP))
            is_down = event.type == SDL_KEYDOWN;
    };
    const double bare = latency(bare_loop, [&] { return is_down.load(); });

    constexpr int reads = 10'000;
    const double all_reads = milliseconds([&] {
        for (int i = 0; i < reads; ++i) read_game();
    });
    report("key, from SDL's event to the game's read", ours, "ms", at_most(2));
    report("the same for SDL alone", bare, "ms");
    report("reading all ports", 1000 * all_reads / reads, "us");
}
