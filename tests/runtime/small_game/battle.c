/*
 * An overlay that calls back into the main program through calculate; for 1, aim gives 2 and 5, so
 * draw_battle returns 10.
 */
#include "game.h"

static __attribute__((noinline)) int aim(int value) { return calculate(2, value) - 1; }

__attribute__((section(".text.first"))) int draw_battle(int value) { return aim(value) * aim(value + 1); }
