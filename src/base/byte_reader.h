// Reads bytes that come from outside, whose lengths and offsets can't be believed.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

namespace base {

using Bytes = std::span<const std::byte>;

inline Bytes bytes_of(std::string_view text) { return std::as_bytes(std::span(text)); }
inline std::string_view text_of(Bytes bytes) { return {reinterpret_cast<const char*>(bytes.data()), bytes.size()}; }

// Numbers are little-endian. Once a read has gone beyond the end, all reads give zeros or nothing and the reader is false, so
// a whole record can be read before one check.
class ByteReader {
public:
    explicit ByteReader(Bytes bytes) : bytes(bytes) {}

    explicit operator bool() const { return !failed; }
    std::size_t position() const { return next; }
    std::size_t left() const { return failed ? 0 : bytes.size() - next; }

    Bytes take(std::uint64_t count)
    {
        if (count > left()) failed = true;
        if (failed) return {};
        next += count;
        return bytes.subspan(next - count, count);
    }
    std::string_view take_text(std::uint64_t count) { return text_of(take(count)); }
    void skip(std::uint64_t count) { take(count); }

    void seek(std::uint64_t offset)
    {
        if (offset > bytes.size()) failed = true;
        if (!failed) next = offset;
    }

    std::uint8_t u8() { return number<std::uint8_t>(); }
    std::uint16_t u16() { return number<std::uint16_t>(); }
    std::uint32_t u32() { return number<std::uint32_t>(); }
    std::uint64_t u64() { return number<std::uint64_t>(); }

private:
    Bytes bytes;
    std::size_t next = 0;
    bool failed = false;

    template <class Number> Number number()
    {
        const Bytes digits = take(sizeof(Number));
        std::uint64_t value = 0;
        for (std::size_t i = 0; i < digits.size(); ++i) value |= std::uint64_t(digits[i]) << 8 * i;
        return Number(value);
    }
};

}
