#include "mods/code/hooks.h"

#include "guest/exports.h"

namespace zarn::mods {

using namespace guest;

// Of the innermost routine whose hooks run on this thread.
static constinit thread_local zarn_context* hooked_registers = nullptr;

namespace {

// A game thread may end in the middle of a hook.
class InsideHook {
    zarn_context* const outer;

public:
    explicit InsideHook(zarn_context& registers) : outer(std::exchange(hooked_registers, &registers)) {}
    ~InsideHook() { hooked_registers = outer; }
    InsideHook(const InsideHook&) = delete;
};

}

// The function gets a copy of the registers, which costs half of what keeping one and putting it back would.
void run_observer(HostFunction* function, u8* memory, zarn_context* registers, u32 copied_arguments)
{
    cpu = registers;
    Frame copy(0);
    const Ptr<u32> arguments(u32(registers->r[reg::sp])), copied = arguments + -s64(copied_arguments);
    copy.r[reg::sp] = u64(s32(copied.address));
    std::copy_n(&arguments[0], copied_arguments, &copied[0]);
    function(memory, &copy);
}

void run_hook(u8* memory, zarn_context* registers, u64 slot)
{
    constexpr u32 most_arguments = 16;  // compiled hooks may write over them, and the routine still needs its own
    const InsideHook inside(*registers);
    for (HostFunction* const hook : *std::bit_cast<const Hooks::Slot*>(slot))
        run_observer(hook, memory, registers, most_arguments);
}

void Hooks::run_hooked(u8* memory, zarn_context* registers, u64 changed)
{
    const Changed& hooked = *std::bit_cast<const Changed*>(changed);
    run_hook(memory, registers, std::bit_cast<u64>(&hooked.at_entry));
    if (hooked.body) hooked.body(memory, registers);
    else hooked.routine.run_body(*registers);
    run_hook(memory, registers, std::bit_cast<u64>(&hooked.at_return));
}

void Hooks::Changed::update()
{
    const bool needs_stub = !runs_hooks && !(at_entry.empty() && at_return.empty());
    if (needs_stub && !stub) stub.emplace(run_hooked, std::bit_cast<u64>(this));
    routine.instead = needs_stub ? stub->entry() : body;
}

void Hooks::replace(const RoutineBase& routine, HostFunction* function, bool runs_hooks)
{
    Changed& entry = entry_of(routine);
    entry.body = function;
    entry.runs_hooks = runs_hooks;
    entry.update();
}

void Hooks::add_hook(const RoutineBase& routine, HostFunction* function, bool at_return)
{
    Changed& entry = entry_of(routine);
    if (at_return) entry.at_return.insert(entry.at_return.begin(), function);
    else entry.at_entry.push_back(function);
    entry.update();
}

u64 Hooks::slot_of(const RoutineBase& routine, bool at_return)
{
    const Changed& entry = entry_of(routine);
    return std::bit_cast<u64>(at_return ? &entry.at_return : &entry.at_entry);
}

template <class T> static T result() { return hooked_registers ? read<T>(*hooked_registers, result_place<T>) : T(); }

MOD_EXPORT(s32, zarnhook_get_return_s32) { return result<s32>(); }
MOD_EXPORT(u32, zarnhook_get_return_u32) { return result<u32>(); }
MOD_EXPORT(u32, zarnhook_get_return_ptr) { return result<u32>(); }
MOD_EXPORT(s16, zarnhook_get_return_s16) { return result<s16>(); }
MOD_EXPORT(u16, zarnhook_get_return_u16) { return result<u16>(); }
MOD_EXPORT(s8, zarnhook_get_return_s8) { return result<s8>(); }
MOD_EXPORT(u8, zarnhook_get_return_u8) { return result<u8>(); }
MOD_EXPORT(s64, zarnhook_get_return_s64) { return result<s64>(); }
MOD_EXPORT(u64, zarnhook_get_return_u64) { return result<u64>(); }
MOD_EXPORT(f32, zarnhook_get_return_float) { return result<f32>(); }
MOD_EXPORT(f64, zarnhook_get_return_double) { return result<f64>(); }

}
