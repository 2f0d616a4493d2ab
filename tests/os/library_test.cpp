/*
 * Compares the 64-bit arithmetic and address routines with the console's. A MIPS program runs
 * under qemu-mips and prints pairs of numbers with their results, which are read back line by line
 * and calculated again here. Floating point results are compared bit by bit.
 */
#include "os/library.h"
#include "tests/console.h"
#include "tests/output_of.h"

using namespace miravon;
using Library = Console;

TEST_F(Library, CalculatesAsTheConsoleDoes)
{
    std::istringstream results = output_of("qemu-mips \"$DRAVIK_BUILD/arithmetic.mips\"");
    int count = 0;
    u32 narrow = 0;
    // The variables have to be read in the order in which the program prints its columns.
    for (u64 a, b, quotient, rest, signed_quotient, product, wide;
         results >> a >> b >> quotient >> rest >> signed_quotient >> product >> wide >> narrow; ++count) {
        EXPECT_EQ(u64_div(a, b), quotient) << a << " " << b;
        EXPECT_EQ(u64_rem(a, b), rest) << a << " " << b;
        EXPECT_EQ(u64(s64_div(s64(a), s64(b))), signed_quotient) << a << " " << b;
        EXPECT_EQ(u64(s64_mul(s64(a), s64(b))), product) << a << " " << b;
        EXPECT_EQ(std::bit_cast<u64>(u64_to_double(a)), wide) << a;
        EXPECT_EQ(std::bit_cast<u32>(u64_to_float(a)), narrow) << a;
    }
    // 17 values of a with 16 of b give 272 lines; without this check a program that prints nothing
    // would pass.
    EXPECT_GT(count, 200);
    EXPECT_EQ(u64_div(5, 0), 0);  // the console's routines don't end the program
    EXPECT_EQ(s64_div(5, 0), 0);
}

TEST_F(Library, NamesPhysicalAddresses)
{
    for (const auto& [address, physical] :
         {std::pair{0x80000400u, 0x400u}, {0xA0000400, 0x400}, {0xC0000400, 0xC0000400}, {0x400, 0x400}})
        EXPECT_EQ(osVirtualToPhysical(address), physical);
}
