#include "base/log.h"

#include <cstdarg>
#include <cstdio>

namespace base {

void log(const char* format, ...)
{
    std::va_list values;
    va_start(values, format);
    flockfile(stderr);
    std::vfprintf(stderr, format, values);
    std::fputc('\n', stderr);
    funlockfile(stderr);
    va_end(values);
}

}
