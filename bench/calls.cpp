// What a call by game address costs, as translated code and callbacks make it, beside a direct one.

#include "bench/report.h"
#include "guest/table.h"

#include <chrono>

namespace bench {

using namespace guest;
constexpr Section section = Section::Added;

extern Routine<s32(s32 value)> add_one;
GAME_ROUTINE(0x80900000, s32, add_one)(s32 value) { return value + 1; }

}

constexpr int calls = 20'000'000;

// Each call takes the result of the one before, so the calls can't overlap or be dropped. Counting
// from 0 must end at exactly 20,000,000, which shows that each call reached add_one.
template <class Callee> static double measure(const Callee& callee)
{
    const auto start = std::chrono::steady_clock::now();
    s32 value = 0;
    for (int i = 0; i < calls; ++i) value = callee(value);
    if (value != calls) give_up("wrong result");
    return std::chrono::duration<double, std::nano>(std::chrono::steady_clock::now() - start).count() / calls;
}

int main()
{
    using namespace bench;
    start_memory();
    zarn::overlays::register_sections({});
    zarn::overlays::init_overlays();
    zarn_context registers{};
    registers.r[reg::sp] = 0x80A00000;
    cpu = &registers;

    const double direct = measure(add_one);
    // The same routine as above, but wrapped in a Ptr, so that the loop calls it through its
    // address in the game's memory.
    const double by_address = measure(Ptr<s32(s32)>(add_one));
    report("call by game address", by_address, "ns", at_most(20, "directly", direct));
}
