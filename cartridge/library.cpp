// What the game's C library and maths read.

#include "cartridge/data.h"
#include "game/library/maths.h"
#include "game/library/vector.h"

#include <limits>
#include <numbers>

namespace cartridge {

using namespace game;

static void put_texts()
{
    put_text(0x8002D4F0, "inf");
    put_text(0x8002D4F4, "nan");
    put_text(0x8002D4F8, "0123456789abcdef");  // of addresses
    put_text(0x8002D50C, "(null)");
    put_text(0x8002D514, "0123456789ABCDEF");
    put_text(0x8002D528, "0123456789abcdef");
    put<f64>(0x8002D6C0, 0.01);    // added to a tenth of a whole number, so that no digit comes out too small
    put<f64>(0x8002D6C8, 0.0001);  // what g shows without an exponent
}

// The terms of the sine's series, then pi in two parts: the first has so few bits that multiples of it are exact.
static void put_wave(const Global<SineWave>& variable)
{
    SineWave& wave = *room(variable);
    for (s32 i = 0; const f64 term : {-1.0 / 6, 1.0 / 120, -1.0 / 5040, 1.0 / 362880}) wave.terms[i++] = term;
    wave.half_turns = 1 / std::numbers::pi;
    wave.pi = 3.1415926218032837, wave.more_of_pi = 3.178650954705639e-8;
}

static const Subject library("library", [] {
    put_texts();
    put_wave(sine_wave);
    put_wave(cosine_wave);
    put(not_a_number, std::numeric_limits<f32>::quiet_NaN());
    put<f64>(0x8002D7F0, std::numbers::pi / 180);

    // The arctangent: a quotient of two polynomials up to 22.5 degrees, the other angles by what lies symmetric to them.
    put<f32>(0x801238C0, 733.15875, 15.511968, 242.54875, 997.8222, 1492.0423, 55, 476.66666, 1430, 1736.4286);
    put<f32>(0x801238E4, std::numbers::sqrt2 - 1, std::numbers::sqrt2 + 1, std::numbers::pi / 2, std::numbers::pi / 4);
    put<f32>(0x801238F4, std::numbers::pi / 2, -std::numbers::pi / 2, std::numbers::pi, -std::numbers::pi);
    put<u32>(0x8011735C, 1);  // where random numbers start
});

static const Subject vectors("vectors", [] {
    put<f32>(0x80123884, 1e-12);  // the smallest squares of which a root is taken
    put<f32>(0x80123888, 1e-12);
    put<f32>(0x8012388C, 1e-5);  // what points up or down more exactly has no side of its own, and gets this one
    put(side_of_vertical, Vec3{1, 0, 0});
    put<f32>(0x8012394C, 1e-6);         // shorter vectors keep their length
    put<f32>(0x801239D8, -1e-6, 1e-6);  // angles by which nothing is turned
});

}
