// What mods may call by name. Complete before the runtime starts.
#pragma once

#include "guest/routine.h"

#include <string>

namespace zarn::overlays {

using guest::HostFunction;
using ModFunction = void(u8* memory, zarn_context* cpu, std::size_t mod);  // is told which mod calls

// A name that is taken stays with its first function.
void register_base_export(const std::string& name, HostFunction* function);
void register_ext_base_export(const std::string& name, ModFunction* function);

// Null for a name that nobody registered.
HostFunction* get_base_export(const std::string& name);
ModFunction* get_ext_base_export(const std::string& name);

}

// Heads the body of a function for mods: MOD_EXPORT(result, name, parameters) { ... }
// It is written like a routine of the game, but only its name leads to it.
#define MOD_EXPORT(result, name, ...)                                                                                   \
    static result name##_body(__VA_ARGS__);                                                                             \
    static constinit guest::Routine<result(__VA_ARGS__)> name{guest::Section::Added, guest::Origin::Written, 0, #name,  \
                                                              name##_body,           guest::enter<name>,     {}};       \
    [[maybe_unused]] static const bool name##_listed = (zarn::overlays::register_base_export(#name, name.entry), true); \
    static result name##_body(__VA_ARGS__)
