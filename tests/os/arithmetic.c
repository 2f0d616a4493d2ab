/* Prints what the console's processor makes of pairs of 64-bit numbers. */
#include <stdint.h>
#include <stdio.h>
#include <string.h>

/* Some of these sit at the edge of a rounding step. 0x1000001000000001 lies just over halfway
   between two floats and rounds up to 0x1000002000000000; by way of a double the last 1 would be
   lost and the tie would go down. */
static const uint64_t values[] = {
    0, 1, 2, 3, 7, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF, 0x100000000, 0x1000001000000001, 0x7FFFFFFFFFFFFFFF, 0x8000000000000000,
    0x8000008000000001, 0x8000000000000400, 0xFFFFFF7FFFFFFFFF, 0xFFFFFFFFFFFFFFF9, 0xFFFFFFFFFFFFFFFF,
};

int main(void)
{
    const int count = sizeof values / sizeof *values;
    /* b starts at the second value, since the first, 0, can't divide. */
    for (int i = 0; i < count; ++i)
        for (int j = 1; j < count; ++j) {
            const uint64_t a = values[i], b = values[j];
            const double wide = (double)a;
            const float narrow = (float)a;
            uint64_t wide_bits;
            uint32_t narrow_bits;
            memcpy(&wide_bits, &wide, 8);
            memcpy(&narrow_bits, &narrow, 4);
            /* The lowest number divided by -1 overflows, which C leaves undefined. Negated as
               unsigned, 0x8000000000000000 stays as it is. */
            const int64_t quotient = b == (uint64_t)-1 ? (int64_t)-a : (int64_t)a / (int64_t)b;
            printf("%llu %llu %llu %llu %llu %llu %llu %u\n", (unsigned long long)a, (unsigned long long)b,
                   (unsigned long long)(a / b), (unsigned long long)(a % b), (unsigned long long)quotient,
                   (unsigned long long)(a * b), (unsigned long long)wide_bits, narrow_bits);
        }
}
