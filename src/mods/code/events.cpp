#include "mods/code/events.h"

#include "base/errors.h"
#include "base/log.h"
#include "mods/code/hooks.h"

namespace zarn::mods {

// The code of mods hands over nothing but the event's number.
static const Events* events = nullptr;

Events::Events() { events = this; }
Events::~Events() { events = nullptr; }

u32 Events::add_events(std::size_t count)
{
    const std::size_t first = callbacks.size();
    callbacks.resize(first + count);
    return u32(first);
}

void zarn_trigger_event(u8* memory, zarn_context* cpu, u32 event)
{
    if (event >= events->callbacks.size()) {
        base::log("Event %u triggered, but only %zu events have been registered!", event, events->callbacks.size());
        base::report_error("Encountered an error with loaded mods: event index out of bounds");
        base::end_program(1);
    }
    run_observers(events->callbacks[event], memory, cpu);
}

}
