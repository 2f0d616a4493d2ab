#include "base/version.h"

#include <charconv>
#include <cstdint>
#include <tuple>

namespace base {

const char* const program_version = DRAVIK_VERSION;

// Takes a number off the text. Signs and blanks are none.
static bool take_number(std::string_view& text, int& number)
{
    std::uint16_t value;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error != std::errc()) return false;
    text.remove_prefix(std::size_t(end - text.data()));
    number = value;
    return true;
}

static bool take_dot(std::string_view& text)
{
    if (!text.starts_with('.')) return false;
    text.remove_prefix(1);
    return true;
}

std::optional<Version> parse_version(std::string_view text)
{
    Version version;
    if (!take_number(text, version.major) || !take_dot(text) || !take_number(text, version.minor) || !take_dot(text) ||
        !take_number(text, version.patch))
        return {};
    if (!text.empty() && text[0] != '-' && text[0] != '+') return {};
    version.suffix = text;
    return version;
}

std::string to_string(const Version& version)
{
    return std::to_string(version.major) + "." + std::to_string(version.minor) + "." + std::to_string(version.patch) +
           version.suffix;
}

bool is_older(const Version& version, const Version& other)
{
    return std::tie(version.major, version.minor, version.patch) < std::tie(other.major, other.minor, other.patch);
}

}
