/*
 * Compares zarn_printf with the output of a MIPS program run in qemu-mips, then checks what
 * depends on the game's memory. Texts are first copied into that memory by put, since the routine
 * takes addresses there. The helper print captures what was written and also checks the returned
 * length.
 */
#include "guest/exports.h"
#include "tests/console.h"
#include "tests/output_of.h"

namespace zarn {
using namespace guest;
extern Routine<s32(Ptr<u8> format, ...)> zarn_printf;
}

namespace {

using Printf = Console;

Ptr<u8> put(u32 address, const std::string& text)
{
    const Ptr<u8> place{address};
    // The bound includes size(), where c_str() has the terminating zero that the routine needs to
    // find the end.
    for (std::size_t i = 0; i <= text.size(); ++i) place[s64(i)] = u8(text.c_str()[i]);
    return place;
}

template <class... Values> std::string print(const std::string& format, Values... values)
{
    testing::internal::CaptureStdout();
    const s32 length = zarn::zarn_printf(put(free_memory, format), values...);
    const std::string output = testing::internal::GetCapturedStdout();
    EXPECT_EQ(length, s32(output.size()));
    return output;
}

}

TEST_F(Printf, PrintsAsTheConsolesLibraryDoes)
{
    std::istringstream console = output_of("qemu-mips \"$DRAVIK_BUILD/printf.mips\"");
    std::string expected;
// The same header drives both programs, so the n-th line read here belongs to the n-th case.
// Adding a case means that the MIPS program must be built again.
#define CASE(...)                    \
    std::getline(console, expected); \
    EXPECT_EQ(print(__VA_ARGS__), expected);
#include "tests/runtime/printf_cases.h"
}

TEST_F(Printf, TakesTextsAndAddressesFromTheGame)
{
    // Each print writes its format at free_memory, so the text lies 0x100 bytes further on, where
    // a short format can't overwrite it.
    const Ptr<u8> text = put(free_memory + 0x100, "Zarned");
    EXPECT_EQ(print("[%8s] [%.3s] [%s] %p", text, text, Ptr<u8>(), text), "[  Zarned] [Zar] [(null)] 0x80900100");
    // Unknown conversions come out as they stand, but one that the text ends in the middle of is
    // dropped.
    EXPECT_EQ(print("%y %-5k %-"), "%y %-5k ");
    // A huge width is cut off at 4096 characters.
    EXPECT_EQ(print("%999999999d", 1).size(), 4096u);
}
