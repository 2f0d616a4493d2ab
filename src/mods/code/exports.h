// Functions for mods that need to know which mod calls. Those that don't are written with MOD_EXPORT.
#pragma once

#include "guest/exports.h"
#include "mods/mod.h"

namespace zarn::mods {

class LoadedMods;

// Its address is the third argument of an overlays::ModFunction.
struct Caller {
    const Mod& mod;
    const LoadedMods& loaded;
};

template <class R, class... Args> void run_for(const Caller& caller, R (*body)(const Caller&, Args...), zarn_context& cpu)
{
    [&]<std::size_t... i>(std::index_sequence<i...>) {
        const auto run = [&] { return body(caller, guest::read<Args>(cpu, guest::standard_places<Args...>[i])...); };
        if constexpr (std::is_void_v<R>) run();
        else guest::write<R>(cpu, guest::result_place<R>, run());
    }(std::index_sequence_for<Args...>());
}

template <auto body> void enter_for_caller(u8*, zarn_context* cpu, std::size_t caller)
{
    run_for(*std::bit_cast<const Caller*>(caller), body, *(guest::cpu = cpu));
}

}

// Heads the body of such a function: CALLER_EXPORT(result, name, const Caller& caller, parameters) { ... }
#define CALLER_EXPORT(result, name, ...)                                                             \
    static result name(__VA_ARGS__);                                                                 \
    [[maybe_unused]] static const bool name##_listed =                                               \
        (zarn::overlays::register_ext_base_export(#name, zarn::mods::enter_for_caller<name>), true); \
    static result name(__VA_ARGS__)
