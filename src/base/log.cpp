#include "base/log.h"

#include <cstdio>
#include <mutex>
#include <set>

namespace base {

void log(const char* format, ...)
{
    std::va_list values;
    va_start(values, format);
    log_values(format, values);
    va_end(values);
}

void log_values(const char* format, std::va_list values)
{
    flockfile(stderr);
    std::vfprintf(stderr, format, values);
    std::fputc('\n', stderr);
    funlockfile(stderr);
}

void log_once(const std::string& line)
{
    static std::mutex mutex;
    static auto& said = *new std::set<std::string>;  // threads may still log while the program ends
    const std::lock_guard lock(mutex);
    if (said.insert(line).second) log("%s", line.c_str());
}

}
