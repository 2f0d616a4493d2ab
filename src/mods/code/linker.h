// Ties the code of mods to the program, to the game and to each other.
#pragma once

#include "mods/code/code_mod.h"
#include "mods/code/events.h"
#include "mods/code/exports.h"
#include "mods/code/hooks.h"

namespace zarn::mods {

// Holds all that the ties need. When it goes, the game's routines are as they were.
class Linker {
public:
    Events events;

    explicit Linker(const LoadedMods& loaded) : loaded(loaded) {}

    // Those of other mods, or its own, that a mod's functions have to run because they take the place of a hooked routine.
    HooksByFunction hooks_on_replaced(const ModSymbols& symbols);

    // For each mod in their order, once all have their code. Throws a CodeFailure.
    void link_mod_code(const CodeMod& mod);

private:
    const LoadedMods& loaded;
    Hooks hooks;
    std::map<const RoutineBase*, std::string> replacers;  // the id of the mod that has replaced a routine
    std::deque<Caller> callers;
    std::deque<std::string> complaints;  // for calls into mods that aren't there
    std::vector<N64Zarn::BoundCallStub> stubs;

    HostFunction* bind(overlays::ModFunction* function, const void* value);
    HostFunction* find_import(const CodeMod& mod, const std::string& dependency, const std::string& name);
    void link_callback(const CodeMod& mod, const ModSymbols::Callback& callback);
    void link_replacement(const CodeMod& mod, const ModSymbols::GameTie& tie);
};

}
