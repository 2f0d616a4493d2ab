/* The translator's programs as a mod: calls, tables of addresses and switches that all have to move with it. */
#include "../../mips/programs.c"

#include "zarn.h"

REPLACE(MAIN, 0x800C2428) u32 run_program(u32 number, u32 rounds)
{
    static unsigned (*const programs[])(unsigned) = {checksum, sort, multiply_matrices, decode_picture};
    return programs[number](rounds);
}
