// How long the game's threads work for a frame, as a share of the time that they have at 60 pictures a second.

#include "bench/game.h"
#include "bench/work.h"

#include <cstdio>
#include <thread>

using namespace miravon;
using namespace std::chrono_literals;

int main()
{
    count_work();
    BlindHost host;
    start_game(host);

    constexpr int measured = 300;
    while (BlindHost::pictures < measured) std::this_thread::sleep_for(1ms);
    const double frame = double(nanoseconds) / 1e6 / measured;
    std::printf("frame: %.3f ms, %.2f %% of 16.7 ms (at most 6 %%)\n", frame, frame / 0.167);
    std::fflush(stdout);
    std::_Exit(0);
}
