// How much faster than in a real race one core drives six computer cars, on each kind of track.

#include "bench/report.h"
#include "cartridge/image.h"
#include "tests/game/vehicle/race.h"

#include <ctime>

using namespace bare_race;

int main()
{
    start_memory();
    cartridge::write_to_memory();
    Frame registers;
    registers.r[reg::sp] = 0x80700000;
    for (const RoutineBase* routine : sounds) routine->instead = do_nothing;

    constexpr s32 seconds = 80;
    for (const cartridge::Track& track : cartridge::tracks()) {
        if (track.light != cartridge::Light::Day || track.layout == cartridge::Layout::Square) continue;
        build_track(track);
        line_up(0, most_cars);
        const std::clock_t start = std::clock();
        for (s32 i = 0; i < seconds * second; ++i) tick();
        const double spent = double(std::clock() - start) / CLOCKS_PER_SEC;
        report("six cars on " + std::string(track.name) + ", to the race's clock", seconds / spent, "times", at_least(100));
    }
}
