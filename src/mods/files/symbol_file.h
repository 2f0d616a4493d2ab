// What "mod_syms.bin" says of a mod's code: its sections and functions, and all its ties to the game and to other mods.
#pragma once

#include "translator/symbols.h"

#include <optional>

namespace zarn::mods {

// Two dependencies that no manifest has to name.
constexpr std::string_view the_program = "*", the_mod_itself = ".";

// Functions, dependencies and events are known by their places in their lists. Every such index has been checked.
struct ModSymbols : N64Zarn::TranslationContext {
    struct Placement {
        u32 bss_size;
        bool is_fixed;  // it lies where it says, and nothing is copied there
    };
    struct Foreign {
        std::string name;
        u32 dependency;
    };
    struct GameTie {
        u32 function;
        u32 section_rom, address;  // of the game's routine
        bool at_return;            // of a hook
    };
    struct Callback {
        u32 dependency_event, function;
    };

    std::vector<Placement> placements;                     // of each section
    std::vector<N64Zarn::RelocationInfo> reference_calls;  // into the game, in the file's order
    std::vector<std::string> dependencies, events;
    std::vector<Foreign> imports, dependency_events;
    std::vector<GameTie> replacements, hooks;
    std::vector<u32> exports;  // such a function has the name under which it is exported
    std::vector<Callback> callbacks;
};

// Nothing for a damaged file, mostly after a line of output that says why. The game's sections must be registered.
std::optional<ModSymbols> read_mod_symbols(std::string_view file, std::string_view binary);

}
