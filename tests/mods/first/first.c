/* Hooks a routine, and offers a function and an event. */
#include "zarn.h"

void blended(s32 weight) EVENT(blended);

HOOK(MAIN, 0x800B0EA0) void before(s32 weight, u16 from, u16 to)
{
    zarn_printf("first(%d %d %d) ", weight, from, to);
    blended(weight + 1);
}

HOOK_RETURN(MAIN, 0x800B0EA0) void after(void) { zarn_printf("first=%d ", zarnhook_get_return_s16()); }

CALLBACK(SELF, blended) void heard(s32 weight) { zarn_printf("first:%d ", weight); }

/* More than any call has in registers. */
typedef struct {
    s32 times[30];
} Laps;

void finished(Laps laps) EVENT(finished);

REPLACE(MAIN, 0x800FD00C) void finish(void)
{
    Laps laps;
    for (s32 i = 0; i < 30; ++i) laps.times[i] = i;
    finished(laps);
}

/* Writes over what it was given, as it may. */
CALLBACK(SELF, finished) void add_up(Laps laps)
{
    volatile s32* const times = laps.times;
    s32 sum = 0;
    for (s32 i = 0; i < 30; ++i) {
        sum += times[i];
        times[i] = 0;
    }
    zarn_printf("first=%d ", sum);
}

EXPORT s32 twice(s32 value) { return 2 * value; }

/* A routine that is a stand-in, one that only a cartridge has, and one whose result is a float. */
HOOK(MAIN, 0x80092B80) void before_stand_in(void) { zarn_printf("stand-in "); }
HOOK_RETURN(MAIN, 0x80092B90) void after_cartridge(void) { zarn_printf("cartridge=%d ", zarnhook_get_return_s32()); }
HOOK_RETURN(MAIN, 0x800BEA30) void after_pulse(void) { zarn_printf("pulse=%.2f ", zarnhook_get_return_float()); }
