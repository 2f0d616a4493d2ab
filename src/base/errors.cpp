#include "base/errors.h"

#include <cstdarg>
#include <cstdlib>

namespace base {

void fail(const char* format, ...)
{
    std::va_list values;
    va_start(values, format);
    std::vfprintf(stderr, format, values);
    va_end(values);
    end_program(1);
}

void end_program(int status)
{
    std::fflush(stdout);
    std::fflush(stderr);
    std::_Exit(status);
}

void report_error(const std::string& text)
{
    std::fprintf(stderr, "%s\n", text.c_str());
    if (const auto show = show_error.load()) show(text);
}

}
