#include "mods/code/events.h"

#include "base/errors.h"
#include "base/log.h"
#include "guest/exports.h"
#include "mods/code/hooks.h"

namespace zarn::mods {

using guest::HostFunction;

// Who triggers an event hands over nothing but its number.
static const Events* events = nullptr;

Events::Events() : callbacks(overlays::get_base_event_count()) { events = this; }
Events::~Events() { events = nullptr; }

u32 Events::add_events(std::size_t count)
{
    const std::size_t first = callbacks.size();
    callbacks.resize(first + count);
    return u32(first);
}

// The last one gets the arguments themselves, whatever their size. Any function may write over its own, so those before it get
// a copy.
static void run_callbacks(std::span<HostFunction* const> callbacks, u8* memory, zarn_context* cpu)
{
    constexpr u32 most_arguments = 256;
    for (std::size_t left = callbacks.size(); HostFunction* const callback : callbacks)
        run_observer(callback, memory, cpu, --left > 0 ? most_arguments : 0);
}

void zarn_trigger_event(u8* memory, zarn_context* cpu, u32 event)
{
    if (!events) return;  // the program triggers its own without mods, too
    if (event >= events->callbacks.size()) {
        base::log("Event %u triggered, but only %zu events have been registered!", event, events->callbacks.size());
        base::report_error("Encountered an error with loaded mods: event index out of bounds");
        base::end_program(1);
    }
    run_callbacks(events->callbacks[event], memory, cpu);
}

}
