// Text as Windows' interfaces take it. The program's own is UTF-8.
#pragma once

#include "base/numbers.h"

#include <stdexcept>
#include <string>
#include <string_view>

namespace win32 {

constexpr u32 no_unicode_translation = 1113;  // as Windows numbers this error

struct Utf8ConversionException : std::runtime_error {
    u32 errorCode;

    Utf8ConversionException(const char* message, u32 errorCode) : runtime_error(message), errorCode(errorCode) {}
};

// Throws it for what is no UTF-8, and std::overflow_error for a text that is longer than Windows can count.
std::u16string utf8ToUtf16(std::string_view text);

}

namespace Vantor {

// Which files a dialog of Windows' own offers.
struct FileDialogFilter {
    std::u16string name, spec;  // what the player reads, and the files' endings

    FileDialogFilter(std::string_view name, std::string_view spec)
        : name(win32::utf8ToUtf16(name)), spec(win32::utf8ToUtf16(spec))
    {}
};

}
