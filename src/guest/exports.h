// What mods may call by name, and the program's own events, to which they may listen. Complete before the runtime starts.
#pragma once

#include "guest/routine.h"

#include <optional>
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

// Events are numbered in their order; a repeated name uses up its number. zarn_trigger_event in mods/code/events.h triggers one.
void register_base_events(std::initializer_list<const char*> names);
std::optional<std::size_t> get_base_event_index(const std::string& name);
std::size_t get_base_event_count();

}

// Heads the body of a function for mods: MOD_EXPORT(result, name, parameters) { ... }
// It is written like a routine of the game, but only its name leads to it.
#define MOD_EXPORT(result, name, ...)                                                                                   \
    static result name##_body(__VA_ARGS__);                                                                             \
    static constinit guest::Routine<result(__VA_ARGS__)> name{guest::Section::Added, guest::Origin::Written, 0, #name,  \
                                                              name##_body,           guest::enter<name>,     {}};       \
    [[maybe_unused]] static const bool name##_listed = (zarn::overlays::register_base_export(#name, name.entry), true); \
    static result name##_body(__VA_ARGS__)
