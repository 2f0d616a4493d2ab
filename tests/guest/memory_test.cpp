#include "tests/console.h"
#include "tests/output_of.h"

namespace {

struct Record {
    Small<u8> a;
    Small<s8> b;
    Small<u16> c;
    Wide<u64> d;
    f32 e;
};

using Memory = Console;

}

// The console sees big-endian bytes, whatever width they were written in.
TEST_F(Memory, LanesAreBigEndian)
{
    std::istringstream writes = output_of("/usr/bin/python3 tests/guest/lanes.py");
    u32 width = 0, offset = 0;
    u64 value = 0;
    while (writes >> width >> offset >> value && width) {
        const u32 address = free_memory + offset;
        if (width == 1) *Ptr<u8>(address) = u8(value);
        if (width == 2) *Ptr<u16>(address) = u16(value);
        if (width == 4) *Ptr<u32>(address) = u32(value);
        if (width == 8) *Ptr<u64>(address) = value;
    }
    u32 count = 0;
    for (u32 byte; writes >> byte; ++count) ASSERT_EQ(Ptr<u8>(free_memory)[count], byte) << count;
    EXPECT_EQ(count, 4096);
}

TEST_F(Memory, RecordsAndVariablesReadLikeCpp)
{
    const Ptr<Record> record{free_memory};
    record->a = 0x1FF;  // cut to its place
    record->b = -2;
    record->c = 0x1234;
    record->d = 0x0102030405060708;
    record->e = 1.0f;
    const u32 words[] = {0xFFFE1234, 0x01020304, 0x05060708, 0x3F800000};
    for (u32 i = 0; i < std::size(words); ++i) EXPECT_EQ(Ptr<u32>(free_memory)[i], words[i]);

    const Global<s16> variable{free_memory + 2};
    variable -= 0x1235;
    EXPECT_EQ(variable, -1);
    EXPECT_EQ(address_of(record->c), Ptr<u16>(free_memory + 2));
    EXPECT_EQ(truncate(1e20), std::numeric_limits<s32>::min());
}

TEST_F(Memory, BadAddressesFaultInsideTheMapping)
{
    for (const u32 address : {0u, 0x7FFFFFFCu, 0xA0000000u, 0xFFFFFFFFu})
        EXPECT_EXIT(*Ptr<u8>(address) = 1, [](int status) { return status != 0; }, "") << address;
}
