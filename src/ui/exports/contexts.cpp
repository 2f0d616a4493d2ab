#include "ui/exports/contexts.h"

#include "os/threads.h"

namespace zarnui {

void open_context(ContextId context)
{
    while (!context.try_open()) miravon::yield_hook();
}

}
