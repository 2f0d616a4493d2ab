#include "guest/interruption.h"
#include "tests/console.h"
#include "tests/mips/code.h"
#include "tests/output_of.h"

// Other threads may change all of the PC's registers that a call may change.
[[gnu::naked]] static void change_registers(u8*, zarn_context*)
{
    asm(R"(
        .irp name, rax, rcx, rdx, rsi, rdi, r8, r9, r10, r11
            not %\name
        .endr
        .irp number, 0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15
            pcmpeqd %xmm\number, %xmm\number
        .endr
        ret)");
}

// Once undisturbed, and once with an interruption in each round of each loop.
class Programs : public Console, public testing::WithParamInterface<bool> {
protected:
    N64Zarn::LiveGeneratorInputs inputs;

    void SetUp() override
    {
        Console::SetUp();
        if (GetParam()) inputs.yield = inputs.let_others_run = change_registers;
        guest::interruption() = GetParam();
    }
    void TearDown() override
    {
        guest::interruption() = false;
        Console::TearDown();
    }
};
INSTANTIATE_TEST_SUITE_P(, Programs, testing::Bool());

// Whole programs with loops, calls, tables and floats give what they give under qemu-mips.
TEST_P(Programs, GiveTheConsolesResults)
{
    const MipsCode code("programs");
    const auto output = code.translate(inputs);
    ASSERT_TRUE(output.good);
    const char* const names[] = {"checksum", "sort", "multiply_matrices", "decode_picture"};
    for (int i = 0; i < 4; ++i) {
        u32 expected;
        output_of("qemu-mips \"$DRAVIK_BUILD/programs.mips\" " + std::to_string(i) + " 3") >> expected;
        cpu->r[reg::a0] = 3;
        const u32 address = code.symbols.at(names[i]);
        output.functions[code.context.functions_by_address.at(address)[0]](memory, cpu);
        EXPECT_EQ(u32(cpu->r[reg::v0]), expected) << names[i];
    }
}

// Delay slots that change what their branch looks at or are jumped to, calls that depend on a condition, backward tail calls,
// two jumps through one table, one through a table whose address seems to be another.
TEST_P(Programs, FindTheirWay)
{
    const MipsCode code("control");
    const auto output = code.translate(inputs);
    ASSERT_TRUE(output.good);
    for (std::size_t i = 0; i < output.functions.size(); ++i)
        zarn::overlays::add_loaded_function(code.context.functions[i].address, output.functions[i]);

    std::istringstream results = output_of("qemu-mips \"$DRAVIK_BUILD/control.mips\"");
    int count = 0;
    for (std::string name; results >> name; ++count) {
        s32 argument, expected;
        results >> argument >> expected;
        Ptr<s32(s32, s32)> function;
        function.address = code.symbols.at(name);
        EXPECT_EQ(function(argument, 100), expected) << name << ' ' << argument;
    }
    EXPECT_EQ(count, 81);
}
