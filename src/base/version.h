// Versions of the program and of mods, like 0.1.82 or 1.0.0-beta.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace base {

extern const char* const program_version;

struct Version {
    int major = -1, minor = -1, patch = -1;  // up to 65535
    std::string suffix;                      // begins with "-" or "+"
};

std::optional<Version> parse_version(std::string_view text);
std::string to_string(const Version& version);

bool is_older(const Version& version, const Version& other);  // whatever their suffixes

}
