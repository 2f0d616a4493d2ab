/*
 * An overlay that reaches the main program through its callback table; for 1 it returns the square
 * of 5 plus 1, which is 26.
 */
#include "game.h"

__attribute__((section(".text.first"))) int draw_front_end(int value) { return callbacks[0](value + 4) + 1; }
