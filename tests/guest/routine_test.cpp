#include "guest/control_registers.h"
#include "guest/exports.h"
#include "tests/console.h"

using namespace guest::reg;

namespace test_code {

using namespace guest;
constexpr Section section = Section::Added;

struct Halves {
    s32 high, low;
};
struct Pair {
    s32 first, second;
};

extern Routine<Halves(u64 value)> halves;
extern Routine<f64(s32 a, f64 b, u16 c, s64 d, s16& e)> mix;
extern Routine<f64(s32 a, ...)> add_float;
extern Routine<s32(s32 value)> in_other_registers;
extern Routine<void(const Pair& pair, Pair& result)> swap;

GAME_ROUTINE(0x80900010, Halves, halves)(u64 value) { return {s32(value >> 32), s32(value)}; }
GAME_ROUTINE(0x80900020, f64, mix)(s32 a, f64 b, u16 c, s64 d, s16& e) { return a + b + c + f64(d) + e++; }
GAME_ROUTINE(0x80900030, f64, add_float)(s32 a, Ptr<u32> values) { return a + *(values + 1).as<f64>(); }
GAME_ROUTINE(0x80900040, s32, in_other_registers, s2)(s32 value) { return value + 1; }
GAME_ROUTINE(0x80900050, void, swap)(const Pair& pair, Pair& result) { result = {pair.second, pair.first}; }

MOD_EXPORT(s32, test_export, s32 value) { return -value; }

}

using namespace test_code;
using Routines = Console;

// The console's calling convention. 64 bits begin at even words.
static_assert(standard_places<s32, s32, Pair&, u16, u8> == Places{a0, a1, a2, a3, stack + 16});
static_assert(standard_places<f32, f32, f32, s32> == Places{f12, f14, a2, a3});
static_assert(standard_places<s32, f64, f32, u64> == Places{a0, a2, stack + 16, stack + 24});

TEST_F(Routines, TakeAndGiveRegisters)
{
    zarn_context& registers = *cpu;
    registers.r[a0] = 0x80000001;
    registers.r[a1] = 5;
    halves.entry(guest::memory, &registers);
    EXPECT_EQ(registers.r[v0], 0xFFFFFFFF80000001);
    EXPECT_EQ(registers.r[v1], 5);

    registers.r[s2] = 41;
    zarn::overlays::get_function(0x80900040)(guest::memory, &registers);
    EXPECT_EQ(registers.r[v0], 42);
}

// Called directly, and as by a mod that hooks each of them and goes on with the routine itself.
TEST_F(Routines, AreFunctionsToCpp)
{
    const auto call_all = [] {
        s16 count = 7;
        EXPECT_EQ(mix(1, 0.5, 0x10002, -4, count), 6.5);  // the third is cut to 2
        EXPECT_EQ(count, 8);
        EXPECT_EQ(add_float(1, 2.5f), 3.5);
        EXPECT_EQ(halves(0x100000002).low, 2);
        EXPECT_EQ(in_other_registers(1), 2);
        Pair result{};
        swap({1, 2}, result);
        EXPECT_EQ(result.first, 2);
    };
    call_all();

    static s32 hooked;
    hooked = 0;
    const Instead hooks[] = {
        {mix, [](u8*, zarn_context* cpu) { ++hooked, mix.run_body(*cpu); }},
        {add_float, [](u8*, zarn_context* cpu) { ++hooked, add_float.run_body(*cpu); }},
        {halves, [](u8*, zarn_context* cpu) { ++hooked, halves.run_body(*cpu); }},
        {in_other_registers, [](u8*, zarn_context* cpu) { ++hooked, in_other_registers.run_body(*cpu); }},
        {test_code::swap, [](u8*, zarn_context* cpu) { ++hooked, test_code::swap.run_body(*cpu); }},
    };
    call_all();
    EXPECT_EQ(hooked, std::ssize(hooks));
}

TEST_F(Routines, CanBeCalledBack)
{
    const Ptr<Ptr<s32(s32)>> callback{free_memory};
    *callback = in_other_registers;
    EXPECT_EQ((*callback)(5), 6);
    EXPECT_EQ(callback->address, 0x80900040);
}

TEST_F(Routines, AreExportedToMods)
{
    using namespace zarn::overlays;
    cpu->r[a0] = 3;
    get_base_export("test_export")(guest::memory, cpu);
    EXPECT_EQ(cpu->r[v0], u64(-3));
    register_base_export("test_export", halves.entry);  // the first stays
    EXPECT_NE(get_base_export("test_export"), halves.entry);
    EXPECT_EQ(get_base_export("test_exports"), nullptr);
}

TEST_F(Routines, OddFloatsFollowTheStatusRegister)
{
    zarn_context& registers = *cpu;
    u32* const cells = reinterpret_cast<u32*>(registers.f);
    for (const auto& [status, odd_register] : {std::pair{1u << 26, cells + 2}, {1u << 31, cells + 1}}) {
        cop0_status_write(&registers, status);
        EXPECT_EQ(registers.f_odd, odd_register);
        EXPECT_EQ(cop0_status_read(&registers), s32(status));
    }
}

TEST_F(Routines, RoundingFollowsTheControlRegister)
{
    const volatile f32 one = 1, three = 3;
    const f32 nearest = one / three;
    for (const auto& [control, up] : {std::pair{0x1000002u, true}, {3u, false}}) {
        write_float_control(control);
        EXPECT_EQ(read_float_control(), control & 3);
        const f32 quotient = one / three;
        write_float_control(0);
        EXPECT_EQ(quotient < nearest, !up);
    }
}
