#include "guest/exports.h"

#include <unordered_map>

namespace zarn::overlays {

namespace {

struct Exports {
    std::unordered_map<std::string, HostFunction*> functions;
    std::unordered_map<std::string, ModFunction*> functions_of_mods;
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

}
