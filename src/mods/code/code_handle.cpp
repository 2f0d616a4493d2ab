#include "mods/code/code_handle.h"

#include "guest/control_registers.h"
#include "guest/table.h"
#include "mods/code/events.h"
#include "mods/code/native_library.h"
#include "mods/errors.h"
#include "os/interruption.h"
#include "os/messages.h"
#include "translator/faults.h"
#include "translator/live_generator.h"

namespace zarn::mods {

using namespace N64Zarn;

static HostFunction* find_reference(u16 section_index, u32 offset)
{
    const overlays::CodeSection& section = overlays::code_sections()[section_index];
    const guest::RoutineBase* const routine = overlays::get_function_by_section_rom(section.rom, section.address + offset);
    if (routine) return overlays::function_of(*routine);
    throw CodeFailure{CodeModLoadError::InvalidReferenceSymbol, print("section: %x func offset: 0x%x", section_index, offset)};
}

namespace {

class LiveTranslatorCodeHandle final : public ModCodeHandle {
    LiveGeneratorOutput output;

public:
    explicit LiveTranslatorCodeHandle(const CodeSetting& setting);

    HostFunction* get_function_handle(std::size_t function) const override { return output.functions[function]; }
    void set_imported_function(u32 import, HostFunction* function) override { output.bind_import_calls(import, function); }

    void populate_reference_symbols() override
    {
        for (std::size_t i = 0; i < output.reference_call_count(); ++i) {
            const auto [section, offset] = output.reference_call_details(i);
            output.bind_reference_call(i, find_reference(section, offset));
        }
    }
};

class DynamicLibraryCodeHandle final : public ModCodeHandle {
    const base::Path path;
    const NativeLibrary library{path};
    const ModSymbols& symbols;
    std::vector<HostFunction*> functions;
    HostFunction** const imports = require<HostFunction*>("imported_funcs");
    HostFunction** const references = require<HostFunction*>("reference_symbol_funcs");

    template <class T> T* require(const std::string& name) const
    {
        if (T* const symbol = library.find<T>(name)) return symbol;
        throw CodeFailure{CodeModLoadError::FailedToLoadNativeCode, path};
    }
    template <class T> void set(const char* variable, T value) const { *require<T>(variable) = value; }

public:
    DynamicLibraryCodeHandle(const base::Path& path, const CodeSetting& setting);

    HostFunction* get_function_handle(std::size_t function) const override { return functions[function]; }
    void set_imported_function(u32 import, HostFunction* function) override { imports[import] = function; }

    void populate_reference_symbols() override
    {
        std::ranges::transform(symbols.reference_calls, references, [](const RelocationInfo& call) {
            return find_reference(call.target_section, call.target_section_offset);
        });
    }
};

}

LiveTranslatorCodeHandle::LiveTranslatorCodeHandle(const CodeSetting& setting)
{
    const std::size_t count = setting.symbols.functions.size();
    if (count == 0) return;
    LiveGenerator generator(count, {.pause_thread = [](u8*, zarn_context*) { miravon::idle_loop(); },
                                    .yield = [](u8*, zarn_context*) { miravon::yield_hook(); },
                                    .let_others_run = [](u8*, zarn_context*) { miravon::interrupt_mod(); },
                                    .trigger_event = zarn_trigger_event,
                                    .base_event_index = setting.base_event_index,
                                    .run_hook = run_hook,
                                    .entry_hooks = setting.hooks.at_entry,
                                    .return_hooks = setting.hooks.at_return,
                                    .reference_section_addresses = overlays::section_addresses(),
                                    .local_section_addresses = setting.section_addresses});
    for (std::size_t i = 0; i < count; ++i)
        if (!translate_function_live(generator, setting.symbols, i)) break;
    output = generator.finish();
    if (!output.good) throw CodeFailure{CodeModLoadError::FailedToTranslate};
}

DynamicLibraryCodeHandle::DynamicLibraryCodeHandle(const base::Path& path, const CodeSetting& setting)
    : path(path), symbols(setting.symbols)
{
    library.check_api_version(path);  // before anything is written: another version may have other variables
    for (const FunctionInfo& function : symbols.functions) functions.push_back(require<HostFunction>(function.name));
    set("base_event_index", setting.base_event_index);
    set("zarn_trigger_event", zarn_trigger_event);
    set("get_function", overlays::get_function);
    set("cop0_status_write", cop0_status_write);
    set("cop0_status_read", cop0_status_read);
    set("switch_error", guest::switch_error);
    set("do_break", guest::do_break);
    set("reference_section_addresses", overlays::section_addresses().data());
    std::ranges::copy(setting.section_addresses, require<s32>("section_addresses"));
}

std::unique_ptr<ModCodeHandle> translate_mod_code(const CodeSetting& setting)
{
    return std::make_unique<LiveTranslatorCodeHandle>(setting);
}

std::unique_ptr<ModCodeHandle> open_native_code(const base::Path& library, const CodeSetting& setting)
{
    return std::make_unique<DynamicLibraryCodeHandle>(library, setting);
}

}
