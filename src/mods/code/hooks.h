// Puts functions of mods in the place of the game's routines, before them and behind them.
#pragma once

#include "translator/live_generator.h"

namespace zarn::mods {

using guest::HostFunction;
using guest::RoutineBase;

// Calls functions that only look on: each finds the registers as they are now, and so does the caller afterwards.
void run_observers(std::span<HostFunction* const> functions, u8* memory, zarn_context* cpu);

// Changes while no game code runs. When it goes, every routine is as it was.
class Hooks {
public:
    // Hooks stay around a replacement, whichever came first.
    void replace(const RoutineBase& routine, HostFunction* function);

    // Of those before a routine the one added first runs first, of those behind it last.
    void add_hook(const RoutineBase& routine, HostFunction* function, bool at_return);

private:
    struct Changed {
        const RoutineBase& routine;
        HostFunction* const before = routine.instead;
        HostFunction* body = before;  // null for the routine's own
        std::vector<HostFunction*> at_entry, at_return;
        std::optional<N64Zarn::BoundCallStub> stub;  // once it has a hook

        explicit Changed(const RoutineBase& routine) : routine(routine) {}
        Changed(const Changed&) = delete;
        ~Changed() { routine.instead = before; }
    };
    std::map<const RoutineBase*, Changed> changed;

    static void run_hooked(u8* memory, zarn_context* cpu, u64 changed);
};

}
