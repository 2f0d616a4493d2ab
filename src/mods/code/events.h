// Events that the program or a mod triggers, and mods listen to. All have one row of numbers: the program's, then mod after mod.
#pragma once

#include "guest/routine.h"

#include <vector>

namespace zarn::mods {

// There is one at a time, which changes while no game code runs.
class Events {
    std::vector<std::vector<guest::HostFunction*>> callbacks;  // of each event

    friend void zarn_trigger_event(u8* memory, zarn_context* cpu, u32 event);

public:
    Events();
    ~Events();
    Events(const Events&) = delete;

    u32 add_events(std::size_t count);  // gives the number of the first
    void add_event_callback(std::size_t event, guest::HostFunction* function) { callbacks[event].push_back(function); }
};

// Runs the event's callbacks in the order in which they were added. The registers are those of a call, which C++ makes with a
// guest::Frame.
void zarn_trigger_event(u8* memory, zarn_context* cpu, u32 event);

}
