/* A game mode that says when it runs. */
#include "zarn.h"

HOOK(MAIN, 0x800B0EA0) void before(s32 weight) { zarn_printf("arena %d\n", weight); }
