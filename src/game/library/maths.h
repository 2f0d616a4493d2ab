// The game's own maths. Cars and ghosts drive by its last bits, so none of it may come from the PC's library.
#pragma once

#include "guest/routine.h"

namespace game {

struct SineWave {
    Wide<f64> terms[4];
    Wide<f64> half_turns;      // in a radian
    Wide<f64> pi, more_of_pi;  // which no single number holds with enough digits
    f32 result_of_large_angles;
};
inline constexpr Global<SineWave> sine_wave{0x8002D758}, cosine_wave{0x8002D7A8};
inline constexpr Global<f32> not_a_number{0x8002D880};

extern Routine<f32(f32 angle)> game_sinf, game_cosf;
extern Routine<f32(f32 value)> game_sqrtf;
extern Routine<f32(f32 value)> fast_atanf;
extern Routine<f32(f32 y, f32 x)> fast_atan2f;
extern Routine<f32(f32 value, s32 arccosine)> fast_asinf;

// The `count` values that belong to `x`, from those that belong to `first_x` and `second_x`; also beyond these.
extern Routine<void(Ptr<f32> first, Ptr<f32> second, s16 count, f32 first_x, f32 second_x, f32 x, Ptr<f32> result)> table_lerp;

// These return the fraction.
extern Routine<f64(f64 value, Ptr<f64> whole)> game_modf;
extern Routine<f32(f32 value, f32& whole)> game_modff;

extern Routine<s32()> random_int;             // 0 to 32767
extern Routine<f32(f32 limit)> random_float;  // from 0, always below the limit

extern Routine<u8(u8 choice)> random_bit_from_mask;  // 0 to 31, of those that the choice allows

extern Routine<s32(u32& seed)> random_next;  // 0 to 32767, from a seed of the caller's

}
