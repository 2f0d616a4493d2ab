// The mods that a game runs with.
#pragma once

#include "mods/code/code_mod.h"
#include "mods/code/linker.h"
#include "mods/errors.h"

namespace zarn::mods {

struct ModLoadErrorDetails {
    ModPointer mod;
    ModLoadError error;
    std::string parameter = {};
};

// Mods know these numbers.
enum class DependencyStatus : u32 { Met, InvalidDependency, NotFound, WrongVersion };

// There is one at a time. It never changes once it is made, so game threads use it without a lock.
class LoadedMods {
public:
    // While no game code runs. Each phase goes through all mods, so that the player learns of all their faults at once: these
    // are thrown as a vector of ModLoadErrorDetails, and no routine stays hooked or replaced.
    LoadedMods(std::vector<ModPointer> mods_in_order, u32 address);
    LoadedMods(const LoadedMods&) = delete;

    u32 end() const { return end_address; }
    bool is_tied_to_others(const Mod& mod) const;  // it has dependencies, or is one

    const Mod* find(std::string_view id) const;
    const CodeMod* find_code(std::string_view id) const;
    bool is_hooked(const ModSymbols::GameTie& routine, bool at_return) const;
    DependencyStatus is_dependency_met(const Mod& mod, std::string_view dependency) const;

private:
    const std::vector<ModPointer> mods;
    u32 end_address;
    std::deque<CodeMod> code_mods;
    Linker linker{*this};

    void check_dependencies() const;
};

}
