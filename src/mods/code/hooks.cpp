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

// The functions get a copy, which costs half of what keeping one and putting it back would.
void run_observers(std::span<HostFunction* const> functions, u8* memory, zarn_context* registers)
{
    constexpr u32 most_arguments = 16;  // from the fifth on they lie on the stack
    const Ptr<u32> arguments(u32(registers->r[reg::sp]));
    for (HostFunction* const function : functions) {
        cpu = registers;
        Frame copy(most_arguments);
        std::copy_n(&arguments[0], most_arguments, &Ptr<u32>(u32(copy.r[reg::sp]))[0]);
        function(memory, &copy);
    }
}

static void run_hooks(std::span<HostFunction* const> hooks, u8* memory, zarn_context* registers)
{
    const InsideHook inside(*registers);
    run_observers(hooks, memory, registers);
}

void Hooks::run_hooked(u8* memory, zarn_context* registers, u64 changed)
{
    const Changed& hooked = *std::bit_cast<const Changed*>(changed);
    run_hooks(hooked.at_entry, memory, registers);
    if (hooked.body) hooked.body(memory, registers);
    else hooked.routine.run_body(*registers);
    run_hooks(hooked.at_return, memory, registers);
}

void Hooks::replace(const RoutineBase& routine, HostFunction* function)
{
    Changed& entry = changed.try_emplace(&routine, routine).first->second;
    entry.body = function;
    if (!entry.stub) routine.instead = function;
}

void Hooks::add_hook(const RoutineBase& routine, HostFunction* function, bool at_return)
{
    Changed& entry = changed.try_emplace(&routine, routine).first->second;
    if (at_return) entry.at_return.insert(entry.at_return.begin(), function);
    else entry.at_entry.push_back(function);
    if (!entry.stub) routine.instead = entry.stub.emplace(run_hooked, std::bit_cast<u64>(&entry)).entry();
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
