// One mod with code, from its files to functions that can be called. Each step throws a CodeFailure.
#pragma once

#include "mods/code/code_handle.h"
#include "mods/code/native_library.h"
#include "mods/mod.h"

#include <map>

namespace zarn::mods {

class CodeMod {
public:
    const ModPointer mod;
    const ModSymbols symbols;
    std::unique_ptr<ModCodeHandle> code;  // once it is loaded

    explicit CodeMod(ModPointer mod);

    // Copies its sections into the memory from an address on, and gives the address behind them.
    u32 load_mod_sections(u32 address);

    // From then on its functions can be called at their addresses.
    void load_mod_code(u32 first_event, const HooksByFunction& hooks);
    bool is_native() const;

    HostFunction* find_exported_function(const std::string& name) const;  // null when there is none
    std::optional<std::size_t> find_event_index(const std::string& name) const;

private:
    std::vector<s32> section_addresses;
    u32 base_event_index = 0;
    std::vector<NativeLibrary> libraries;
    std::map<std::string, HostFunction*> native_functions;

    u32 distance_moved(std::size_t section) const
    {
        return u32(section_addresses[section]) - symbols.sections[section].ram_address;
    }
    void relocate_words() const;
    void load_native_library(const NativeLibraryManifest& wanted);
};

}
