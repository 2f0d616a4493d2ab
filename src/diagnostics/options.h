// What the command line asks of the diagnostics. Times are seconds since the program's start.
#pragma once

#include "guest/memory.h"

#include <optional>
#include <string>
#include <vector>

namespace dravik {

struct TimeWindow {
    s32 delay, duration;
};

struct MemoryDumps {
    std::string prefix;  // the number of the time and ".bin" follow
    std::vector<f64> times;
};

struct ListDumps {
    std::string file;  // for a range of times, a point and a number follow
    f64 first;
    std::optional<f64> last;
};

struct DiagnosticOptions {
    bool stacks = false, probes = false;
    std::vector<u32> watches;
    std::optional<u32> hardware_watch;
    std::optional<TimeWindow> profile, gpu_profile;
    MemoryDumps memory_dumps;
    std::optional<ListDumps> list_dumps;
};

// Each gives nothing for a value that it can't use, after a line in the log that begins with the option.
std::optional<u32> parse_address(const char* option, const std::string& text);
std::optional<TimeWindow> parse_time_window(const char* option, const std::string& delay, const std::string& duration);
MemoryDumps parse_dump_ram_option(const std::string& prefix, const std::string& times);
std::optional<ListDumps> parse_dump_dl_option(const std::string& file, const std::string& times);

}
