// The signal processor's arithmetic on eight elements at once, as far as the mixer's results depend on it.
// The operations have the names of its instructions.
#pragma once

#include "audio/samples.h"

namespace rsp {

constexpr std::size_t element_count = 8;
using Vector = std::array<s16, element_count>;

// A vector of what the function gives for each index.
Vector each(auto element)
{
    Vector result;
    for (std::size_t i = 0; i < element_count; ++i) result[i] = s16(element(i));
    return result;
}

inline Vector all(s16 value)
{
    return each([=](std::size_t) { return value; });
}

class VectorUnit {
    Vector carry{}, compare{};

    Vector take_carry() { return std::exchange(carry, {}); }

public:
    // The product of two fractions, with halves rounded up.
    static Vector vmulf(const Vector& s, const Vector& t)
    {
        return each([&](std::size_t i) { return dravik::clamp16((s[i] * t[i] + 0x4000) >> 15); });
    }

    // Adds lower halves. It wraps, and leaves a carry for the next vadd or vsub, which saturate.
    Vector vaddc(const Vector& s, const Vector& t)
    {
        carry = each([&](std::size_t i) { return (u16(s[i]) + u16(t[i])) >> 16; });
        return each([&](std::size_t i) { return s[i] + t[i]; });
    }

    Vector vadd(const Vector& s, const Vector& t)
    {
        return each([&, carried = take_carry()](std::size_t i) { return dravik::clamp16(s[i] + t[i] + carried[i]); });
    }

    Vector vsub(const Vector& s, const Vector& t)
    {
        return each([&, carried = take_carry()](std::size_t i) { return dravik::clamp16(s[i] - t[i] - carried[i]); });
    }

    // Notes where s is less than t. There the next vmrg takes its s, elsewhere its t.
    void vlt(const Vector& s, const Vector& t)
    {
        carry = {};
        compare = each([&](std::size_t i) { return s[i] < t[i]; });
    }

    Vector vmrg(const Vector& s, const Vector& t)
    {
        carry = {};
        return each([&](std::size_t i) { return compare[i] ? s[i] : t[i]; });
    }
};

}
