#include "mods/files/symbol_file.h"

#include "base/byte_reader.h"
#include "base/log.h"
#include "guest/table.h"

namespace zarn::mods {

using namespace N64Zarn;

// Entries may share their bytes, so a small file could ask for much.
constexpr u32 longest_name = 1024;
constexpr u64 most_code = 64 << 20;

namespace {

struct Malformed {};

// As they stand in the file's header.
struct Counts {
    u32 sections, dependencies, imports, dependency_events, replacements, exports, callbacks, events, hooks, string_bytes;
};

class SymbolReader {
    base::ByteReader& file;
    const Counts counts{file.u32(), file.u32(), file.u32(), file.u32(), file.u32(),
                        file.u32(), file.u32(), file.u32(), file.u32(), file.u32()};
    const std::string_view strings = file.take_text(counts.string_bytes);
    ModSymbols& symbols;
    u64 code_size = 0;

    void read_table(const char* what, u32 count, u32 words_each, const auto& read_entry);
    std::string read_name(const char* kind, u32 entry);
    u32 read_function_index(const char* kind, u32 entry);
    void read_section(u16 index);
    void read_function(u16 section_index, u32 entry);
    void read_relocation(u16 section_index, u32 entry);
    void find_target(RelocationInfo& relocation, u32 target, u16 section_index, u32 entry) const;
    void read_dependency(u32 entry);
    ModSymbols::Foreign read_foreign(const char* kind, u32 entry);
    ModSymbols::GameTie read_game_tie(const char* kind, u32 entry);
    void read_export(u32 entry);
    void read_callback(u32 entry);

public:
    SymbolReader(base::ByteReader& file, ModSymbols& symbols) : file(file), symbols(symbols) {}
    void read();
};

}

[[gnu::format(printf, 2, 3)]] static void require(bool condition, const char* format, ...)
{
    if (condition) return;
    std::va_list values;
    va_start(values, format);
    base::log_values(format, values);
    va_end(values);
    throw Malformed();
}

void SymbolReader::read_table(const char* what, u32 count, u32 words_each, const auto& read_entry)
{
    require(u64(count) * words_each * 4 <= file.left(), "Failed to read %s (count: %u)", what, count);
    for (u32 entry = 0; entry < count; ++entry) read_entry(entry);
}

std::string SymbolReader::read_name(const char* kind, u32 entry)
{
    const u32 start = file.u32(), size = file.u32();
    require(u64(start) + size <= strings.size(),
            "%s %u has a name start of %u and size of %u, which extend beyond the string data's total size of %zu", kind, entry,
            start, size, strings.size());
    require(size <= longest_name, "%s %u has a name of more than %u bytes", kind, entry, longest_name);
    return std::string(strings.substr(start, size));
}

u32 SymbolReader::read_function_index(const char* kind, u32 entry)
{
    const u32 function = file.u32();
    require(function < symbols.functions.size(), "%s %u has a function index of %u, but the symbol file only has %zu functions",
            kind, entry, function, symbols.functions.size());
    return function;
}

void SymbolReader::read_function(u16 section_index, u32 entry)
{
    const SectionInfo& section = symbols.sections[section_index];
    const u32 offset = file.u32(), size = file.u32();
    const u64 rom = u64(section.rom_address) + offset;
    require(rom % 4 == 0 && offset % 4 == 0, "Function %u in section %u file offset is not a multiple of 4", entry,
            section_index);
    require(size % 4 == 0, "Function %u in section %u size is not a multiple of 4", entry, section_index);
    require(u64(offset) + size <= section.size && rom + size <= symbols.rom.size(),
            "Function %u in section %u lies outside its section or the binary", entry, section_index);
    require((code_size += size) <= most_code, "The mod has too much code");
    const std::size_t index = symbols.functions.size();
    symbols.functions_by_address[section.ram_address + offset].push_back(index);
    symbols.functions.push_back({section.ram_address + offset, u32(rom), copy_words(symbols.rom, u32(rom), size),
                                 "mod_func_" + std::to_string(index), section_index});
}

void SymbolReader::find_target(RelocationInfo& relocation, u32 target, u16 section_index, u32 entry) const
{
    constexpr u32 an_import = 0xFFFFFFFE, an_event = 0xFFFFFFFD, is_own_section = 0x80000000;
    if (target == an_import || target == an_event) {
        relocation.target_section = target == an_import ? import_section : event_section;
        relocation.symbol_index = std::exchange(relocation.target_section_offset, 0);
        require(relocation.symbol_index < (target == an_import ? counts.imports : counts.events),
                "Reloc %u in section %u references an import or event that doesn't exist", entry, section_index);
    } else if (target & is_own_section) {
        relocation.target_section = u16(target);
        relocation.is_reference_symbol = false;
        require(u16(target) < counts.sections, "Reloc %u in section %u references local section %u, but only %u exist", entry,
                section_index, u16(target), counts.sections);
    } else {
        const auto sections = overlays::code_sections();
        const auto found = std::ranges::find(sections, target, &overlays::CodeSection::rom);
        require(found != sections.end(),
                "Reloc %u in section %u has a target section vrom (%08X) that doesn't match any original section", entry,
                section_index, target);
        relocation.target_section = u16(found - sections.begin());
    }
}

void SymbolReader::read_relocation(u16 section_index, u32 entry)
{
    SectionInfo& section = symbols.sections[section_index];
    const u32 offset = file.u32(), type = file.u32(), target_offset = file.u32(), target = file.u32();
    require(u64(offset) + 4 <= section.size, "Reloc %u in section %u lies outside its section", entry, section_index);
    RelocationInfo relocation{section.ram_address + offset, target_offset, 0, 0, RelocationType(u8(type)), true};
    find_target(relocation, target, section_index, entry);
    section.relocations.push_back(relocation);
    if (relocation.type == RelocationType::Jump && relocation.is_reference_symbol &&
        relocation.target_section < first_special_section)
        symbols.reference_calls.push_back(relocation);
}

void SymbolReader::read_section(u16 index)
{
    constexpr u32 fixed_address = 1, globally_loaded = 2;
    const u32 flags = file.u32(), rom = file.u32(), address = file.u32(), size = file.u32(), bss_size = file.u32();
    const u32 function_count = file.u32(), relocation_count = file.u32();
    if (!file) throw Malformed();
    const bool is_fixed = flags & fixed_address, is_global = flags & globally_loaded;
    require(!is_fixed || is_global, "Fixed address sections that aren't globally loaded aren't currently supported");
    require(is_fixed || !is_global, "A globally loaded section must have a fixed address");
    require(is_fixed || u64(rom) + size <= symbols.rom.size(), "Section %u lies outside the binary", index);
    symbols.sections.push_back({rom, address, size, {}, true});
    symbols.placements.push_back({bss_size, is_fixed});
    read_table("funcs", function_count, 2, [&](u32 entry) { read_function(index, entry); });
    read_table("relocs", relocation_count, 4, [&](u32 entry) { read_relocation(index, entry); });
    std::ranges::stable_sort(symbols.sections[index].relocations, {}, &RelocationInfo::address);
}

void SymbolReader::read_dependency(u32 entry)
{
    file.skip(4);
    const std::string name = read_name("Dependency", entry);
    require(!std::ranges::count(symbols.dependencies, name), "Dependency %u repeats the name %s", entry, name.c_str());
    symbols.dependencies.push_back(name);
}

ModSymbols::Foreign SymbolReader::read_foreign(const char* kind, u32 entry)
{
    ModSymbols::Foreign foreign{read_name(kind, entry), file.u32()};
    require(foreign.dependency < counts.dependencies, "%s %u belongs to dependency %u, but only %u dependencies were specified",
            kind, entry, foreign.dependency, counts.dependencies);
    return foreign;
}

ModSymbols::GameTie SymbolReader::read_game_tie(const char* kind, u32 entry)
{
    constexpr u32 at_return = 1;
    return {read_function_index(kind, entry), file.u32(), file.u32(), (file.u32() & at_return) != 0};
}

void SymbolReader::read_export(u32 entry)
{
    const u32 function = read_function_index("Export", entry);
    const std::string name = read_name("Export", entry);
    const std::string before = std::exchange(symbols.functions[function].name, name);
    require(!std::ranges::count(symbols.exports, function), "Function %u is exported twice (%s and %s)", function,
            before.c_str(), name.c_str());
    symbols.exports.push_back(function);
}

void SymbolReader::read_callback(u32 entry)
{
    const u32 event = file.u32(), function = file.u32();
    require(event < counts.dependency_events,
            "Callback %u is connected to dependency event %u, but only %u dependency events were specified", entry, event,
            counts.dependency_events);
    require(function < symbols.functions.size(), "Callback %u uses function %u, but only %zu functions were specified", entry,
            function, symbols.functions.size());
    symbols.callbacks.push_back({event, function});
}

void SymbolReader::read()
{
    require(counts.string_bytes % 4 == 0, "String data size of %u is not a multiple of 4", counts.string_bytes);
    if (!file || counts.sections > first_special_section) throw Malformed();
    for (u16 section = 0; section < counts.sections; ++section) read_section(section);
    read_table("dependencies", counts.dependencies, 3, [&](u32 entry) { read_dependency(entry); });
    read_table("imports", counts.imports, 3, [&](u32 entry) { symbols.imports.push_back(read_foreign("Import", entry)); });
    read_table("dependency events", counts.dependency_events, 3,
               [&](u32 entry) { symbols.dependency_events.push_back(read_foreign("Dependency event", entry)); });
    read_table("replacements", counts.replacements, 4,
               [&](u32 entry) { symbols.replacements.push_back(read_game_tie("Replacement", entry)); });
    read_table("exports", counts.exports, 3, [&](u32 entry) { read_export(entry); });
    read_table("callbacks", counts.callbacks, 2, [&](u32 entry) { read_callback(entry); });
    read_table("events", counts.events, 2, [&](u32 entry) { symbols.events.push_back(read_name("Event", entry)); });
    read_table("hooks", counts.hooks, 4, [&](u32 entry) { symbols.hooks.push_back(read_game_tie("Hook", entry)); });
    if (file.left()) throw Malformed();
}

std::optional<ModSymbols> read_mod_symbols(std::string_view file, std::string_view binary)
try {
    constexpr std::string_view magic = "N64ZSYMS";
    constexpr u32 version = 1;
    base::ByteReader reader(base::bytes_of(file));
    if (reader.take_text(magic.size()) != magic || reader.u32() != version) return {};
    ModSymbols symbols;
    symbols.rom.assign(binary.begin(), binary.end());
    SymbolReader(reader, symbols).read();
    return symbols;
} catch (const Malformed&) {
    return {};
}

}
