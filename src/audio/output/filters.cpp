#include "audio/output/filters.h"

#include <cmath>
#include <numbers>

namespace dravik {

// The modified Bessel function of the first kind and of order 0.
static f64 bessel_i0(f64 x)
{
    f64 sum = 1, term = 1;
    for (int k = 1; k < 32; ++k) {
        term *= x / (2 * k);
        sum += term * term;
    }
    return sum;
}

f64 sinc(f64 x) { return x == 0 ? 1 : std::sin(std::numbers::pi * x) / (std::numbers::pi * x); }

f64 kaiser(f64 x, f64 shape) { return std::abs(x) < 1 ? bessel_i0(shape * std::sqrt(1 - x * x)) / bessel_i0(shape) : 0; }

}
