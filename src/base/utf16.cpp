#include "base/utf16.h"

#include <algorithm>
#include <bit>
#include <limits>

namespace win32 {

// Takes the first letter off the text. Only its shortest spelling counts, and halves of UTF-16's pairs are no letters.
static char32_t takeLetter(std::string_view& text)
{
    constexpr char32_t lowest[] = {0, 0, 0x80, 0x800, 0x10000}, last = 0x10FFFF;  // by the number of bytes
    const u8 first = u8(text[0]);
    const std::size_t marks = std::size_t(std::countl_one(first)), length = std::max<std::size_t>(marks, 1);
    bool isValid = marks != 1 && marks < std::size(lowest) && length <= text.size();
    char32_t letter = first & 0x7F >> marks;
    for (std::size_t i = 1; isValid && i < length; ++i) {
        isValid = (text[i] & 0xC0) == 0x80;
        letter = letter << 6 | (text[i] & 0x3F);
    }
    if (!isValid || letter < lowest[length] || letter > last || (letter >= 0xD800 && letter < 0xE000))
        throw Utf8ConversionException("Invalid UTF-8 sequence found in input string.", no_unicode_translation);
    text.remove_prefix(length);
    return letter;
}

std::u16string utf8ToUtf16(std::string_view text)
{
    if (text.size() > std::size_t(std::numeric_limits<int>::max()))
        throw std::overflow_error("Input string too long: size_t-length doesn't fit into int.");
    std::u16string units;
    units.reserve(text.size());
    while (!text.empty()) {
        const char32_t letter = takeLetter(text), beyond = letter - 0x10000;
        if (letter < 0x10000) units += char16_t(letter);
        else units += {char16_t(0xD800 | beyond >> 10), char16_t(0xDC00 | (beyond & 0x3FF))};
    }
    return units;
}

}
