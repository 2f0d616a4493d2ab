/*
 * The resident part of the small game, which the boot code and the overlays call. It offers a
 * dense switch, a table of function pointers and a function with its argument in an unusual
 * register.
 */
#include "game.h"

__attribute__((section(".text.first"))) int add_thousand_to_s4(void)
{
    register int s4 asm("s4");
    /* The empty instruction claims to set s4, so the compiler takes whatever the caller left
       there. */
    asm volatile("" : "=r"(s4));
    return s4 + 1000;
}

/* The program can't run the instruction, only the rest of the function. */
int clear_cache(int value)
{
    if (value != 0) return value;
    asm volatile("cache 0, 0($zero)");
    return 0;
}

int calculate(int kind, int value)
{
    switch (kind) {
    case 0: return value + 1;
    case 1: return value - 1;
    case 2: return value * 3;
    case 3: return value / 7;
    case 4: return -value;
    case 5: return (int)((float)value * 0.25f);
    case 6: return value % 7;
    default: return 0;
    }
}

static int square(int value) { return value * value; }
static int count_bits(int value)
{
    int count = 0;
    /* Each step clears the lowest set bit, so 12 (1100) takes two steps: 12, 8, 0. */
    for (; value; value &= value - 1) ++count;
    return count;
}
static int factorial(int value) { return value < 2 ? 1 : value * factorial(value - 1); }

/* Callers use fixed positions: the front end needs square at 0 and the boot code passes factorial
   from 2. */
int (*const callbacks[3])(int) = {square, count_bits, factorial};
