// Puts functions of mods in the place of the game's routines, before them and behind them.
#pragma once

#include "translator/live_generator.h"

namespace zarn::mods {

using guest::HostFunction;
using guest::RoutineBase;

// Calls a function that only looks on: it finds the registers as they are now, and so does the caller afterwards. The arguments
// that lie on the stack are the caller's own, or a copy of so many words.
void run_observer(HostFunction* function, u8* memory, zarn_context* cpu, u32 copied_arguments);

// Where hooks are kept for the functions that run them: what `run_hook` is given.
struct HooksByFunction {
    std::map<std::size_t, u64> at_entry, at_return;
};
void run_hook(u8* memory, zarn_context* cpu, u64 slot);

// Changes while no game code runs. When it goes, every routine is as it was.
class Hooks {
public:
    // Hooks stay around a replacement, whichever came first. Translated ones run them themselves.
    void replace(const RoutineBase& routine, HostFunction* function, bool runs_hooks);

    // Of those before a routine the one added first runs first, of those behind it last.
    void add_hook(const RoutineBase& routine, HostFunction* function, bool at_return);

    u64 slot_of(const RoutineBase& routine, bool at_return);

private:
    using Slot = std::vector<HostFunction*>;

    struct Changed {
        const RoutineBase& routine;
        HostFunction* const before = routine.instead;
        HostFunction* body = before;  // null for the routine's own
        bool runs_hooks = false;
        Slot at_entry, at_return;
        std::optional<N64Zarn::BoundCallStub> stub;  // once something has to run the hooks for it

        explicit Changed(const RoutineBase& routine) : routine(routine) {}
        Changed(const Changed&) = delete;
        ~Changed() { routine.instead = before; }
        void update();
    };
    std::map<const RoutineBase*, Changed> changed;

    Changed& entry_of(const RoutineBase& routine) { return changed.try_emplace(&routine, routine).first->second; }
    static void run_hooked(u8* memory, zarn_context* cpu, u64 changed);
    friend void run_hook(u8* memory, zarn_context* cpu, u64 slot);
};

}
