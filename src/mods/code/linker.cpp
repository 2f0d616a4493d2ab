#include "mods/code/linker.h"

#include "base/errors.h"
#include "guest/table.h"
#include "mods/loaded_mods.h"
#include "translator/faults.h"

namespace zarn::mods {

using enum CodeModLoadError;

[[noreturn]] static void unmet_dependency_handler(u8*, zarn_context*, u64 complaint)
{
    base::report_error(*std::bit_cast<const std::string*>(complaint));
    base::end_program(1);
}

// Only an optional one can be missing by now, or so old that it lacks something.
static bool is_unmet(const LoadedMods& loaded, const CodeMod& mod, const std::string& dependency)
{
    return dependency != the_program && dependency != the_mod_itself &&
           loaded.is_dependency_met(*mod.mod, dependency) != DependencyStatus::Met;
}

static const CodeMod* code_of(const LoadedMods& loaded, const CodeMod& mod, const std::string& dependency)
{
    return dependency == the_mod_itself ? &mod : loaded.find_code(dependency);
}

HostFunction* Linker::bind(overlays::ModFunction* function, const void* value)
{
    return stubs.emplace_back(function, std::bit_cast<u64>(value)).entry();
}

HostFunction* Linker::find_import(const CodeMod& mod, const std::string& dependency, const std::string& name)
{
    if (dependency == the_program) {
        if (HostFunction* const function = overlays::get_base_export(name)) return function;
        overlays::ModFunction* const function = overlays::get_ext_base_export(name);
        return function ? bind(function, &callers.emplace_back(*mod.mod, loaded)) : nullptr;
    }
    const CodeMod* const other = code_of(loaded, mod, dependency);
    HostFunction* const function = other ? other->find_exported_function(name) : nullptr;
    if (function || !is_unmet(loaded, mod, dependency)) return function;
    complaints.push_back("Fatal error in mod \"" + mod.mod->manifest.display_name + "\": Called function \"" + name +
                         "\" in unmet optional dependency \"" + dependency + "\".\n");
    return bind(unmet_dependency_handler, &complaints.back());
}

void Linker::link_callback(const CodeMod& mod, const ModSymbols::Callback& callback)
{
    const auto& [name, index] = mod.symbols.dependency_events[callback.dependency_event];
    const std::string& dependency = mod.symbols.dependencies[index];
    const CodeMod* const other = code_of(loaded, mod, dependency);
    const auto event = dependency == the_program ? overlays::get_base_event_index(name)
                       : other                   ? other->find_event_index(name)
                                                 : std::nullopt;
    if (event) events.add_event_callback(*event, mod.code->get_function_handle(callback.function));
    else if (!is_unmet(loaded, mod, dependency)) throw CodeFailure{InvalidCallbackEvent, dependency + ":" + name};
}

static const RoutineBase& routine_of(const ModSymbols::GameTie& tie, CodeModLoadError error)
{
    if (const RoutineBase* const routine = overlays::get_function_by_section_rom(tie.section_rom, tie.address)) return *routine;
    throw CodeFailure{error, N64Zarn::print("section: 0x%x func: 0x%08x", tie.section_rom, tie.address)};
}

void Linker::link_replacement(const CodeMod& mod, const ModSymbols::GameTie& tie)
{
    const RoutineBase& routine = routine_of(tie, InvalidFunctionReplacement);
    const auto [first, is_first] = replacers.emplace(&routine, mod.mod->id());
    if (!is_first) throw CodeFailure{ModConflict, first->second};
    hooks.replace(routine, mod.code->get_function_handle(tie.function), !mod.is_native());
}

HooksByFunction Linker::hooks_on_replaced(const ModSymbols& symbols)
{
    HooksByFunction found;
    for (const ModSymbols::GameTie& tie : symbols.replacements) {
        const RoutineBase* const routine = overlays::get_function_by_section_rom(tie.section_rom, tie.address);
        for (const bool at_return : {false, true})
            if (routine && loaded.is_hooked(tie, at_return))
                (at_return ? found.at_return : found.at_entry).try_emplace(tie.function, hooks.slot_of(*routine, at_return));
    }
    return found;
}

void Linker::link_mod_code(const CodeMod& mod)
{
    const ModSymbols& symbols = mod.symbols;
    for (u32 import = 0; const auto& [name, index] : symbols.imports) {
        const std::string& dependency = symbols.dependencies[index];
        HostFunction* const function = find_import(mod, dependency, name);
        if (!function) throw CodeFailure{InvalidImport, dependency + ":" + name};
        mod.code->set_imported_function(import++, function);
    }
    for (const ModSymbols::Callback& callback : symbols.callbacks) link_callback(mod, callback);
    for (const ModSymbols::GameTie& hook : symbols.hooks)
        hooks.add_hook(routine_of(hook, InvalidHook), mod.code->get_function_handle(hook.function), hook.at_return);
    for (const ModSymbols::GameTie& replacement : symbols.replacements) link_replacement(mod, replacement);
}

}
