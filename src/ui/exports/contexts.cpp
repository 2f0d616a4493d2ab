#include "ui/exports/contexts.h"

#include "os/threads.h"

namespace zarnui {

void context_error(std::string_view message, std::source_location place)
{
    base::report_error("Fatal error in mod - " + std::string(message) + ".");
    base::end_program(1, place);
}

void require_none_open()
{
    if (has_open_context()) context_error("Attempted to open a UI context without closing another UI context");
}

void open_context(ContextId context)
{
    require_none_open();
    if (!context.exists()) context_error("Attempted to open an invalid UI context");
    while (!context.try_open()) miravon::yield_hook();
}

void close_context(ContextId context)
{
    if (!has_open_context()) context_error("Attempted to close a UI context without one being open");
    if (get_current_context() != context) context_error("Attempted to close a different UI context than the one that's open");
    try_close_current_context();
}

void require_open(ContextId context)
{
    if (!has_open_context()) context_error("Attempted to create a UI resource with no open UI context");
    if (get_current_context() != context)
        context_error("Attempted to create a UI resource in a different UI context than the one that's open");
}

}
