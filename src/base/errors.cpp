#include "base/errors.h"

#include "base/log.h"
#include "base/save_writer.h"

#include <cstdlib>

namespace base {

void end_program(int status, std::source_location place)
{
    std::fflush(stdout);
    if (status != 0)
        log("Exiting with exit status '%i'. Function %s, at file %s:%u", status, place.function_name(), place.file_name(),
            unsigned(place.line()));
    constexpr std::chrono::seconds slow_disk{20};  // one that slept, or is busy
    if (!finish_saving(slow_disk)) log("[dravik] not all that was saved is on the disk");
    std::fflush(stderr);
    std::_Exit(status);
}

void fail_at(std::source_location place, const char* format, ...)
{
    std::va_list values;
    va_start(values, format);
    log_values(format, values);
    va_end(values);
    end_program(1, place);
}

void report_error(const std::string& text) { report_titled_error(text, nullptr); }

void report_titled_error(const std::string& text, const char* title)
{
    log("[error] %s", text.c_str());
    if (const auto show = show_error.load()) show(text, title);
}

}
