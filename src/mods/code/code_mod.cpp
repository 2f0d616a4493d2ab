#include "mods/code/code_mod.h"

#include "guest/table.h"
#include "mods/errors.h"
#include "mods/files/mod_files.h"

namespace zarn::mods {

using namespace guest;
using namespace N64Zarn;
using enum CodeModLoadError;

static ModSymbols read_symbols(const Mod& mod)
try {
    const ModFiles files = mod.open_files();
    const std::optional<std::string> file = files.read_file(symbol_file), binary = files.read_file(binary_file);
    if (file && !binary) throw CodeFailure{HasSymsButNoBinary};
    if (binary && !file) throw CodeFailure{HasBinaryButNoSyms};
    std::optional<ModSymbols> symbols = file ? read_mod_symbols(*file, *binary) : std::nullopt;
    if (!symbols) throw CodeFailure{FailedToParseSyms};
    return std::move(*symbols);
} catch (const OpenFailure& failure) {
    throw CodeFailure{FailedToParseSyms, error_to_string(failure.error)};
}

CodeMod::CodeMod(ModPointer mod) : mod(mod), symbols(read_symbols(*mod))
{
    for (const std::string& dependency : symbols.dependencies)
        if (dependency != the_program && dependency != the_mod_itself && !mod->manifest.find_dependency(dependency))
            throw CodeFailure{MissingDependencyInManifest, dependency};
}

static void require_room(u32 address, u64 size)
{
    constexpr u32 smallest_heap = 1 << 20;
    if (address % 4 != 0 || u64(address - memory_start) + size > memory_size - smallest_heap)
        throw CodeFailure{FailedToParseSyms};
}

u32 CodeMod::load_mod_sections(u32 address)
{
    constexpr u32 alignment = 16, gap = 0x400;
    for (std::size_t i = 0; i < symbols.sections.size(); ++i) {
        const SectionInfo& section = symbols.sections[i];
        const auto [bss_size, is_fixed] = symbols.placements[i];
        section_addresses.push_back(s32(is_fixed ? section.ram_address : address));
        require_room(u32(section_addresses[i]), u64(section.size) + bss_size);
        if (is_fixed) continue;
        write_bytes(Ptr<void>(address), std::span(symbols.rom).subspan(section.rom_address, section.size));
        write_bytes(Ptr<void>(address + section.size), std::vector<u8>(bss_size));
        address = (address + section.size + bss_size + alignment - 1) / alignment * alignment + gap;
    }
    relocate_words();
    return address;
}

// In a packed structure it may lie anywhere.
static void move_address(Ptr<u8> place, u32 distance)
{
    u64 sum = distance;
    for (s32 i = 3; i >= 0; --i, sum >>= 8) {
        sum += place[i];
        place[i] = u8(sum);
    }
}

// The addresses in its data. Those in its instructions are left to its code.
void CodeMod::relocate_words() const
{
    for (std::size_t i = 0; i < symbols.sections.size(); ++i)
        for (const RelocationInfo& relocation : symbols.sections[i].relocations)
            if (relocation.type == RelocationType::Word && !relocation.is_reference_symbol)
                move_address(Ptr<u8>(relocation.address + distance_moved(i)), distance_moved(relocation.target_section));
}

void CodeMod::load_native_library(const NativeLibraryManifest& wanted)
{
    const std::string file = wanted.name + library_extension;
    if (!base::is_plain_name(file) || mod->in_memory) throw CodeFailure{FailedToLoadNativeLibrary, file};
    const NativeLibrary& library = libraries.emplace_back(mod->path.parent_path() / file);
    if (!library) throw CodeFailure{FailedToLoadNativeLibrary, file};
    library.check_api_version(file);
    for (const std::string& name : wanted.exports) {
        HostFunction* const function = library.find<HostFunction>(name);
        if (!native_functions.emplace(name, function).second) throw CodeFailure{DuplicateExport, name};
        if (!function) throw CodeFailure{FailedToFindNativeExport, wanted.name + ":" + name};
    }
}

bool CodeMod::is_native() const { return mod->path.native().ends_with(std::string(".offline") + mod_extension); }

void CodeMod::load_mod_code(u32 first_event, const HooksByFunction& hooks)
{
    base_event_index = first_event;
    const CodeSetting setting{symbols, section_addresses, base_event_index, hooks};
    code = is_native() ? open_native_code(base::Path(mod->path).replace_extension(library_extension), setting)
                       : translate_mod_code(setting);
    for (const NativeLibraryManifest& library : mod->manifest.native_libraries) load_native_library(library);
    for (std::size_t i = 0; i < symbols.functions.size(); ++i) {
        const FunctionInfo& function = symbols.functions[i];
        overlays::add_loaded_function(function.address + distance_moved(function.section_index), code->get_function_handle(i));
    }
}

HostFunction* CodeMod::find_exported_function(const std::string& name) const
{
    for (const u32 function : symbols.exports)
        if (symbols.functions[function].name == name) return code->get_function_handle(function);
    const auto native = native_functions.find(name);
    return native == native_functions.end() ? nullptr : native->second;
}

std::optional<std::size_t> CodeMod::find_event_index(const std::string& name) const
{
    const auto found = std::ranges::find(symbols.events, name);
    if (found == symbols.events.end()) return {};
    return base_event_index + std::size_t(found - symbols.events.begin());
}

}
