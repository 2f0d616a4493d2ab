#include "tests/console.h"
#include "tests/mips/code.h"
#include "tests/output_of.h"

using Operations = Console;

// Every instruction gives the console's results, on every pair of operands. qemu-mips64 says what they are.
TEST_F(Operations, GiveTheConsolesResults)
{
    const std::string expected = output_of("qemu-mips64 \"$DRAVIK_BUILD/operations.mips64\"").str();
    MipsCode code("operations");
    const auto at = [&](const char* name) { return code.symbols.at(name); };
    code.context.functions.clear();
    code.context.functions_by_address.clear();
    for (u32 address = MipsCode::start; address < at("end_of_cases"); address += 64)
        code.add_function(address, 64, std::to_string(address));
    const auto output = code.translate();
    ASSERT_TRUE(output.good);

    const Ptr<u32> pair(free_memory), results(free_memory + 16);
    std::size_t place = 0;
    const auto run = [&](const char* cases, const char* end, const char* operands, const char* operands_end) {
        for (u32 address = at(cases); address < at(end); address += 64)
            for (u32 a = at(operands); a < at(operands_end); a += 8)
                for (u32 b = at(operands); b < at(operands_end); b += 8) {
                    const Ptr<u32> first(a), second(b);
                    const u32 given[] = {first[0], first[1], second[0], second[1], 0, 0, 0, 0};
                    if (std::string_view(cases) == "quotient_cases" && given[3] == 0) continue;
                    std::copy_n(given, 8, &pair[0]);
                    cpu->r[reg::a0] = u64(s32(pair.address));
                    cpu->r[reg::a0 + 1] = u64(s32(results.address));
                    output.functions[(address - MipsCode::start) / 64](memory, cpu);
                    std::string made;
                    for (int i = 0; i < 16; ++i) made += char(results.as<u8>()[i]);
                    ASSERT_EQ(testing::PrintToString(made), testing::PrintToString(expected.substr(place, 16)))
                        << std::hex << address << ' ' << given[0] << given[1] << ' ' << given[2] << given[3];
                    place += 16;
                }
    };
    run("integer_cases", "quotient_cases", "integers", "doubles");
    run("quotient_cases", "double_cases", "integers", "doubles");
    run("double_cases", "single_cases", "doubles", "singles");
    run("single_cases", "word_cases", "singles", "end_of_operands");
    run("word_cases", "end_of_cases", "integers", "doubles");
    EXPECT_EQ(place, expected.size());
}
