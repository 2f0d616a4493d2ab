// How long the game's threads work for a frame, as a share of the time that they have at 60 pictures a second.

#include "bench/game.h"
#include "bench/report.h"
#include "bench/work.h"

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
    report("frame of the demonstration", double(nanoseconds) / 1e6 / measured, "ms", at_most(1));
    std::_Exit(0);
}
