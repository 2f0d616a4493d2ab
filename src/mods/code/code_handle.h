// A mod's functions as the PC runs them: translated from its binary, or from a library that was made of it beforehand.
#pragma once

#include "base/files.h"
#include "mods/code/hooks.h"
#include "mods/files/symbol_file.h"

#include <memory>

namespace zarn::mods {

class ModCodeHandle {
public:
    virtual ~ModCodeHandle() = default;
    virtual HostFunction* get_function_handle(std::size_t function) const = 0;
    virtual void set_imported_function(u32 import, HostFunction* function) = 0;

    // Ties its calls into the game to what runs there now, so all hooks and replacements come first. Throws a CodeFailure.
    virtual void populate_reference_symbols() = 0;
};

// What the code must know of its surroundings. The symbols and the addresses outlive it.
struct CodeSetting {
    const ModSymbols& symbols;
    std::span<const s32> section_addresses;
    u32 base_event_index;
    const HooksByFunction& hooks;  // native code can't run them
};

// Both throw a CodeFailure.
std::unique_ptr<ModCodeHandle> translate_mod_code(const CodeSetting& setting);
std::unique_ptr<ModCodeHandle> open_native_code(const base::Path& library, const CodeSetting& setting);

}
