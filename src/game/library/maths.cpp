#include "game/library/maths.h"

#include <cmath>

namespace game {

constexpr Global<u32[]> random_masks{0x80123418};

constexpr Global<f32[9]> arctangent_terms{0x801238C0};
constexpr Global<f32> small_slope{0x801238E4};
constexpr Global<f32> large_slope{0x801238E8};
constexpr Global<f32> right_angle{0x801238EC};
constexpr Global<f32> half_right_angle{0x801238F0};
constexpr Global<f32> angle_up{0x801238F4};
constexpr Global<f32> angle_down{0x801238F8};
constexpr Global<f32> half_turn{0x801238FC};
constexpr Global<f32> half_turn_back{0x80123900};

constexpr Global<u32> random_state{0x8011735C};

extern Routine<f32(f32 x)> atan_core_poly, fast_atanf_positive;

static f32 follow(const SineWave& wave, f64 angle)
{
    const f64 square = angle * angle;
    const f64 sum = ((wave.terms[3] * square + wave.terms[2]) * square + wave.terms[1]) * square + wave.terms[0];
    return f32(angle + angle * square * sum);
}

// The wave repeats after every half turn, with the other sign.
static f32 follow(const SineWave& wave, f64 angle, f64 half_turns, bool downwards)
{
    const f32 value = follow(wave, angle - half_turns * wave.pi - half_turns * wave.more_of_pi);
    return downwards ? -value : value;
}

static f32 without_wave(const SineWave& wave, f32 angle)
{
    return std::isnan(angle) ? f32(not_a_number) : wave.result_of_large_angles;
}

static bool is_large(f32 angle) { return !(std::abs(angle) < 0x1p28f); }

GAME_ROUTINE(0x80008730, f32, game_sinf)(f32 angle)
{
    if (is_large(angle)) return without_wave(sine_wave, angle);
    if (std::abs(angle) < 0x1p-12f) return angle;
    if (std::abs(angle) < 1.5f) return follow(sine_wave, angle);

    const f64 exact = angle * sine_wave->half_turns;
    const s32 half_turns = truncate(exact + (exact >= 0 ? 0.5 : -0.5));
    return follow(sine_wave, angle, half_turns, half_turns % 2 != 0);
}

GAME_ROUTINE(0x800088F0, f32, game_cosf)(f32 angle)
{
    if (is_large(angle)) return without_wave(cosine_wave, angle);
    const f32 positive = std::abs(angle);
    const f64 exact = positive * cosine_wave->half_turns + 0.5;  // the wave of a sine, a quarter of a turn earlier
    const s32 half_turns = truncate(exact + 0.5);
    return follow(cosine_wave, positive, half_turns - 0.5, half_turns % 2 != 0);
}

GAME_ROUTINE(0x8000E3C0, f32, game_sqrtf)(f32 value) { return std::sqrt(value); }

template <class T> static T split(T value, T& whole)
{
    whole = std::trunc(value);
    if (whole == 0) whole = value < 0 ? T(0) : -T(0);  // As the game does: a zero has the other sign.
    return std::isinf(value) ? 0 : value - whole;
}

GAME_ROUTINE(0x80002A64, f32, game_modff)(f32 value, f32& whole) { return split(value, whole); }

GAME_ROUTINE(0x800028A0, f64, game_modf)(f64 value, Ptr<f64> whole)
{
    f64 truncated;
    const f64 fraction = split(value, truncated);
    *whole = truncated;
    return fraction;
}

GAME_ROUTINE(0x8008C5E0, f32, atan_core_poly)(f32 x)
{
    const auto& c = arctangent_terms;
    const f32 s = x * x;
    const f32 numerator = c[0] + s * (c[4] + s * (c[3] + s * (c[2] + s * c[1])));
    const f32 denominator = c[0] + s * (c[8] + s * (c[7] + s * (c[6] + s * (c[5] + s))));
    return numerator / denominator * x;
}

GAME_ROUTINE(0x8008C680, f32, fast_atanf_positive)(f32 x)
{
    if (small_slope > x) return atan_core_poly(x);
    if (x > large_slope) return right_angle - atan_core_poly(1.0f / x);
    return half_right_angle + atan_core_poly((x - 1.0f) / (x + 1.0f));
}

GAME_ROUTINE(0x8008C720, f32, fast_atanf)(f32 x) { return x > 0 ? fast_atanf_positive(x) : -fast_atanf_positive(-x); }

GAME_ROUTINE(0x8008C768, f32, fast_atan2f)(f32 y, f32 x)
{
    if (y + x == y) return y == 0 ? 0.0f : y > 0 ? angle_up : angle_down;
    if (x < 0) return y >= 0 ? half_turn - fast_atanf_positive(-y / x) : half_turn_back + fast_atanf_positive(y / x);
    return y > 0 ? fast_atanf(y / x) : -fast_atanf(-y / x);
}

GAME_ROUTINE(0x800D50E4, s32, random_next)(u32& seed)
{
    seed = seed * 1103515245 + 12345;
    return seed >> 16 & 0x7FFF;
}

GAME_ROUTINE(0x8008B2B4, s32, random_int)() { return random_next(random_state); }
GAME_ROUTINE(0x8008B2E4, f32, random_float)(f32 limit) { return f32(random_int()) * limit / 32768.0f; }

GAME_ROUTINE(0x800B23E0, u8, random_bit_from_mask)(u8 choice)
{
    const u32 allowed = random_masks[choice];
    u8 value = 0;
    do value = u8(random_int() >> 10);
    while (allowed && !(allowed >> value & 1));
    return allowed ? value : 0;
}

}
