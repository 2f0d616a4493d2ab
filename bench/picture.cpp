// How long the player waits for a picture after the game has submitted its display list, beside the time from one retrace to the
// next, and how many frames the game makes when the display keeps each present waiting. It needs a display.

#include "bench/report.h"
#include "bench/seeing_host.h"
#include "settings/settings.h"

#include <algorithm>
#include <thread>

using namespace std::chrono_literals;

static Vantor::PresentStatistics wait_for(u64 pictures)
{
    for (;; std::this_thread::sleep_for(1ms))
        if (auto statistics = renderer.load()->getStatistics(); statistics.shown >= pictures) return statistics;
}

static std::atomic<int> display_delay = 0;  // milliseconds

static double measure_game_rate(int delay)
{
    const auto count = [] {
        const Vantor::PresentStatistics statistics = renderer.load()->getStatistics();
        return statistics.shown + statistics.leftOut;
    };
    constexpr int seconds = 4;
    display_delay = delay;
    std::this_thread::sleep_for(1s);
    const u64 before = count();
    std::this_thread::sleep_for(std::chrono::seconds(seconds));
    return double(count() - before) / seconds;
}

static void compare_displays()
{
    static const auto present = vkQueuePresentKHR;
    vkQueuePresentKHR = [](VkQueue queue, const VkPresentInfoKHR* info) {
        std::this_thread::sleep_for(std::chrono::milliseconds(display_delay));
        return present(queue, info);
    };
    const double unhindered = measure_game_rate(0);
    for (const int delay : {33, 1000}) {
        report("frames while a present waits " + std::to_string(delay) + " ms", measure_game_rate(delay), "/s",
               beside("without the wait", unhindered));
    }
}

int main()
{
    // As the player finds them.
    dravik::resolution = dravik::Resolution::OfWindow;
    dravik::picture_fills_window = true;
    dravik::precision = dravik::Precision::Standard;
    SDL_Init(SDL_INIT_VIDEO);
    SeeingHost host;
    start_game(host);

    constexpr u64 first_pictures = 60, measured = 600;
    const auto before = wait_for(first_pictures);
    const auto start = std::chrono::steady_clock::now();
    auto after = wait_for(before.shown + measured);
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;

    std::vector<double>& latencies = after.latencies.samples;
    std::ranges::sort(latencies);
    const double median = latencies[measured / 2], retrace = 1000 / 60.0;
    report("picture, after its list", median, "ms", beside("a retrace", retrace));
    report("95 % of them", latencies[measured * 95 / 100], "ms");
    report("pictures shown", measured / time.count(), "/s", beside("the game's", 60));
    compare_displays();
    std::_Exit(0);
}
