// The control registers that translated code reads and writes.
#pragma once

#include "guest/routine.h"

// Native mods and translated code call these by name.
void cop0_status_write(zarn_context* cpu, u32 value);
s64 cop0_status_read(const zarn_context* cpu);

namespace guest {

// Only the rounding mode counts; the calling thread's own stands for the console's.
void write_float_control(u32 value);
u32 read_float_control();

}
