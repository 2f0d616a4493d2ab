// The signal processor's arithmetic on eight elements at once, for microcode that is written for the PC. The operations have the
// names of its instructions. The mixer's microcode takes from it what its results depend on.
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

// How an operation can read its second source, besides whole or as all(v[i]).
using Selector = std::array<u8, element_count>;
constexpr Selector select_1q{1, 1, 3, 3, 5, 5, 7, 7}, select_0h{0, 0, 0, 0, 4, 4, 4, 4}, select_2h{2, 2, 2, 2, 6, 6, 6, 6};

inline Vector select(const Vector& v, const Selector& selector)
{
    return each([&](std::size_t i) { return v[selector[i]]; });
}

// Products as functions of the index. An upper half has a sign, a lower half has none.
inline auto upper_by_lower(const Vector& s, const Vector& t)
{
    return [&](std::size_t i) { return s64(s[i]) * u16(t[i]); };
}
inline auto upper_by_upper(const Vector& s, const Vector& t)
{
    return [&](std::size_t i) { return s64(s[i] * t[i]) << 16; };
}

class VectorUnit {
public:
    enum Slice { High, Middle, Low };

    // 1 where a flag is set. Of the operations here, none sets the second or the last.
    Vector carry{}, not_equal{};
    Vector compare{}, clip{};

    Vector vsar(Slice slice) const { return accumulator[slice]; }

    // The product of two fractions, with halves rounded up.
    Vector vmulf(const Vector& s, const Vector& t)
    {
        accumulate([&](std::size_t i) { return 2 * s64(s[i] * t[i]) + 0x8000; });
        return each([&](std::size_t i) { return dravik::clamp16((s[i] * t[i] + 0x4000) >> 15); });
    }

    // The parts of a product of two numbers of 32 bits: of the lower halves, of s's upper and t's lower half, of s's lower and t's
    // upper half, and of the upper halves.
    Vector vmudl(const Vector& s, const Vector& t)
    {
        accumulate([&](std::size_t i) { return s64(u16(s[i])) * u16(t[i]) >> 16; });
        return accumulator[Low];
    }

    Vector vmudm(const Vector& s, const Vector& t) { return accumulate(upper_by_lower(s, t)), upper(); }
    Vector vmudn(const Vector& s, const Vector& t) { return accumulate(upper_by_lower(t, s)), lower(); }
    Vector vmudh(const Vector& s, const Vector& t) { return accumulate(upper_by_upper(s, t)), upper(); }

    // These add to the products before.
    Vector vmadm(const Vector& s, const Vector& t) { return add(upper_by_lower(s, t)), upper(); }
    Vector vmadn(const Vector& s, const Vector& t) { return add(upper_by_lower(t, s)), lower(); }
    Vector vmadh(const Vector& s, const Vector& t) { return add(upper_by_upper(s, t)), upper(); }

    // Adds lower halves. It wraps, and leaves a carry for the next vadd or vsub, which saturate.
    Vector vaddc(const Vector& s, const Vector& t)
    {
        carry = each([&](std::size_t i) { return (u16(s[i]) + u16(t[i])) >> 16; });
        not_equal = {};
        return accumulator[Low] = each([&](std::size_t i) { return s[i] + t[i]; });
    }

    Vector vadd(const Vector& s, const Vector& t)
    {
        return saturate([&, carried = take_carry()](std::size_t i) { return s[i] + t[i] + carried[i]; });
    }

    Vector vsub(const Vector& s, const Vector& t)
    {
        return saturate([&, carried = take_carry()](std::size_t i) { return s[i] - t[i] - carried[i]; });
    }

    Vector vand(const Vector& s, const Vector& t)
    {
        return accumulator[Low] = each([&](std::size_t i) { return s[i] & t[i]; });
    }

    // The lesser of both. Where that is s, the next vmrg takes its s, elsewhere its t.
    Vector vlt(const Vector& s, const Vector& t)
    {
        compare = each([&](std::size_t i) { return s[i] < t[i] || (s[i] == t[i] && carry[i] && not_equal[i]); });
        clip = {};
        return vmrg(s, t);
    }

    Vector vmrg(const Vector& s, const Vector& t)
    {
        carry = not_equal = {};
        return accumulator[Low] = each([&](std::size_t i) { return compare[i] ? s[i] : t[i]; });
    }

private:
    std::array<Vector, 3> accumulator{};  // 48 bits for each element

    Vector take_carry()
    {
        not_equal = {};
        return std::exchange(carry, {});
    }

    Vector saturate(auto sum)
    {
        accumulator[Low] = each(sum);
        return each([&](std::size_t i) { return dravik::clamp16(sum(i)); });
    }

    s64 accumulated(std::size_t i) const
    {
        return s64(accumulator[High][i]) << 32 | s64(u16(accumulator[Middle][i])) << 16 | u16(accumulator[Low][i]);
    }

    void accumulate(auto value)
    {
        for (std::size_t i = 0; i < element_count; ++i) {
            const s64 now = value(i);
            accumulator[High][i] = s16(now >> 32);
            accumulator[Middle][i] = s16(now >> 16);
            accumulator[Low][i] = s16(now);
        }
    }

    void add(auto value)
    {
        accumulate([&](std::size_t i) { return accumulated(i) + value(i); });
    }

    Vector upper() const
    {
        return each([&](std::size_t i) { return dravik::clamp16(accumulated(i) >> 16); });
    }

    // What doesn't fit 32 bits becomes the highest or the lowest number without a sign.
    Vector lower() const
    {
        return each([&](std::size_t i) {
            const s64 value = accumulated(i);
            return s32(value) == value ? value : value < 0 ? 0 : 0xFFFF;
        });
    }
};

// The signal processor's own memory, which goes round. Its words stand in the PC's order, as the console's do.
class DataMemory {
public:
    static constexpr u32 size = 4096;

    u8& operator[](u32 address) { return bytes[address % size ^ guest::mirror<u8>]; }

    // Sixteen bytes, or fewer: up to the next address that is a multiple of it.
    void load_quad(Vector& v, u32 address) { load(v, 0, address, line - address % line); }
    void store_quad(const Vector& v, u32 address) { store(v, 0, address, line - address % line); }

    // Four elements from the first or from the fifth on.
    void load_half(Vector& v, std::size_t first, u32 address) { load(v, first, address, line / 2); }
    void store_half(const Vector& v, std::size_t first, u32 address) { store(v, first, address, line / 2); }

private:
    static constexpr u32 line = 16;

    std::array<u8, size> bytes{};

    void load(Vector& v, std::size_t first, u32 address, u32 count)
    {
        for (u32 i = 0; i < count; ++i) {
            s16& element = v[first + i / 2];
            const u8 byte = (*this)[address + i];
            element = i % 2 ? s16((element & 0xFF00) | byte) : s16((element & 0xFF) | byte << 8);
        }
    }

    void store(const Vector& v, std::size_t first, u32 address, u32 count)
    {
        for (u32 i = 0; i < count; ++i) (*this)[address + i] = u8(v[first + i / 2] >> (i % 2 ? 0 : 8));
    }
};

}
