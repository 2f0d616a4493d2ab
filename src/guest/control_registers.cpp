#include "guest/control_registers.h"

#include <algorithm>
#include <array>
#include <cfenv>

constexpr u32 whole_floats_shift = 26;

void cop0_status_write(zarn_context* cpu, u32 value)
{
    cpu->status_reg = value;
    cpu->mips3_float_mode = value >> whole_floats_shift & 1;
    cpu->f_odd = guest::odd_floats(*cpu);
}

s64 cop0_status_read(const zarn_context* cpu) { return s32(cpu->status_reg); }

namespace guest {

constexpr std::array rounding_modes{FE_TONEAREST, FE_TOWARDZERO, FE_UPWARD, FE_DOWNWARD};

void write_float_control(u32 value) { std::fesetround(rounding_modes[value % rounding_modes.size()]); }

u32 read_float_control() { return u32(std::ranges::find(rounding_modes, std::fegetround()) - rounding_modes.begin()); }

}
