#include "guest/exports.h"

#include <unordered_map>

namespace zarn::overlays {

namespace {

struct Exports {
    std::unordered_map<std::string, HostFunction*> functions;
    std::unordered_map<std::string, ModFunction*> functions_of_mods;
    std::unordered_map<std::string, std::size_t> events;
    std::size_t event_count = 0;
};

}

// Functions register themselves while the program's variables are still being made.
static Exports& exports()
{
    static Exports all;
    return all;
}

template <class T> static T* find(const std::unordered_map<std::string, T*>& functions, const std::string& name)
{
    const auto found = functions.find(name);
    return found == functions.end() ? nullptr : found->second;
}

void register_base_export(const std::string& name, HostFunction* function) { exports().functions.emplace(name, function); }
void register_ext_base_export(const std::string& name, ModFunction* function)
{
    exports().functions_of_mods.emplace(name, function);
}

HostFunction* get_base_export(const std::string& name) { return find(exports().functions, name); }
ModFunction* get_ext_base_export(const std::string& name) { return find(exports().functions_of_mods, name); }

void register_base_events(std::initializer_list<const char*> names)
{
    for (const char* name : names) exports().events.emplace(name, exports().event_count++);
}

std::optional<std::size_t> get_base_event_index(const std::string& name)
{
    const auto found = exports().events.find(name);
    return found == exports().events.end() ? std::nullopt : std::optional(found->second);
}

std::size_t get_base_event_count() { return exports().event_count; }

}
