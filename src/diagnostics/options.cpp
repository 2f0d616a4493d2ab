#include "diagnostics/options.h"

#include "base/log.h"

#include <charconv>

namespace dravik {

// The whole text, as numbers from 0 on between separators. None when anything else is in it.
template <class T> static std::vector<T> numbers_of(std::string_view text, char separator, auto... base)
{
    std::vector<T> numbers;
    for (const char *at = text.data(), *const end = at + text.size();;) {
        const auto [rest, error] = std::from_chars(at, end, numbers.emplace_back(), base...);
        if (error != std::errc() || !(numbers.back() >= T()) || (rest != end && *rest != separator)) return {};
        if (rest == end) return numbers;
        at = rest + 1;
    }
}

std::optional<u32> parse_address(const char* option, const std::string& text)
{
    const std::size_t prefix = text.starts_with("0x") || text.starts_with("0X") ? 2 : 0;
    const std::vector<u32> numbers = numbers_of<u32>(std::string_view(text).substr(prefix), '\0', 16);
    if (numbers.empty()) base::log("%s: \"%s\" is no hexadecimal address", option, text.c_str());
    else if ((numbers[0] & ~guest::memory_start) >= guest::memory_size)
        base::log("%s: %08X lies outside the game's memory", option, numbers[0]);
    else return numbers[0];
    return {};
}

std::optional<TimeWindow> parse_time_window(const char* option, const std::string& delay, const std::string& duration)
{
    const std::string text = delay + " " + duration;
    const std::vector<s32> seconds = numbers_of<s32>(text, ' ');
    if (seconds.size() == 2 && seconds[1] > 0) return TimeWindow{seconds[0], seconds[1]};
    base::log("%s: \"%s\" is no delay and duration in whole seconds", option, text.c_str());
    return {};
}

MemoryDumps parse_dump_ram_option(const std::string& prefix, const std::string& times)
{
    MemoryDumps dumps{prefix, numbers_of<f64>(times, ',')};
    if (dumps.times.empty()) base::log("--dump-ram: \"%s\" is no list of seconds, like 10,12.5", times.c_str());
    return dumps;
}

std::optional<ListDumps> parse_dump_dl_option(const std::string& file, const std::string& times)
{
    const std::vector<f64> seconds = numbers_of<f64>(times, '-');
    if (seconds.size() == 1) return ListDumps{file, seconds[0], {}};
    if (seconds.size() == 2 && seconds[0] <= seconds[1]) return ListDumps{file, seconds[0], seconds[1]};
    base::log("--dump-dl: \"%s\" is no time or range of seconds, like 10 or 10-12.5", times.c_str());
    return {};
}

}
