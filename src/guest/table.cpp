#include "guest/table.h"

#include "base/errors.h"
#include "base/log.h"

#include <algorithm>
#include <map>
#include <vector>

#include <sys/mman.h>

namespace zarn::overlays {

namespace {

struct Loaded {
    u32 address;
    std::size_t section;
};

// Code without a declaration in C++.
class CodeRoutine final : public RoutineBase {
public:
    CodeRoutine(u32 address, HostFunction* function)
        : RoutineBase(Section::Added, guest::Origin::Cartridge, address, "code", function, {})
    {}

    void run_body(zarn_context& caller) const override { entry(guest::memory, &caller); }
};

// All that the table has from a source of code. It goes with the source.
struct Brought {
    std::unique_ptr<CodeSource> source;
    std::map<std::pair<std::size_t, u32>, CodeRoutine> undeclared;  // by section and offset
    std::map<const RoutineBase*, HostFunction*> declared;           // what runs in their place

    HostFunction* code_at(std::size_t section, u32 offset) const { return source ? source->code_at(section, offset) : nullptr; }
};

struct Range {
    u32 start, size;

    u32 end() const { return start + size; }
    bool contains(Range other) const { return other.start >= start && other.end() <= end(); }
    bool overlaps(Range other) const { return other.start < end() && start < other.end(); }
};

}

static std::vector<CodeSection> sections;
static std::vector<std::vector<const RoutineBase*>> section_routines;  // of each section
static std::vector<const RoutineBase*> added_routines;
static std::vector<s32> addresses;
static std::vector<Loaded> loaded_sections;
static std::map<std::pair<u32, HostFunction*>, CodeRoutine> code_routines;
static Brought& brought = *new Brought;  // never destroyed: game threads may run until the process is gone

// One place for each word of the memory, so that a call costs a single look. The PC only provides what is in use.
constexpr std::size_t place_count = guest::memory_size / 4;
static const RoutineBase** const places = [] {
    void* const table = mmap(nullptr, place_count * sizeof(RoutineBase*), PROT_READ | PROT_WRITE,
                             MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (table == MAP_FAILED) base::fail("No memory for the table of routines");
    return static_cast<const RoutineBase**>(table);
}();

static const RoutineBase** place_of(u32 address)
{
    const u32 place = (address - guest::memory_start) / 4;
    return place < place_count && address % 4 == 0 ? places + place : nullptr;
}

static bool is_overlay(Section section) { return section == Section::FrontEnd || section == Section::Battle; }

// Overlays take turns; everything else has its address for itself.
static void check_addresses()
{
    std::vector<const RoutineBase*> routines;
    for (const RoutineBase* routine = RoutineBase::first; routine; routine = routine->next) routines.push_back(routine);
    std::ranges::sort(routines, {}, [](const RoutineBase* routine) { return std::pair(routine->address, routine->section); });

    const auto clash = [](const RoutineBase* one, const RoutineBase* other) {
        const bool take_turns = is_overlay(one->section) && is_overlay(other->section) && one->section != other->section;
        return one->address == other->address && !take_turns;
    };
    const auto found = std::ranges::adjacent_find(routines, clash);
    if (found != routines.end())
        base::fail("Two routines at 0x%08X: %s and %s", found[0]->address, found[0]->name, found[1]->name);
}

static std::vector<const RoutineBase*>& routines_beside(const RoutineBase& routine)
{
    if (routine.section == Section::Added) return added_routines;
    for (std::size_t i = 0; i < sections.size(); ++i) {
        const Range range{sections[i].address, sections[i].size};
        if (sections[i].section == routine.section && range.contains({routine.address, 4})) return section_routines[i];
    }
    base::fail("No section has the routine at 0x%08X: %s", routine.address, routine.name);
}

void use_code_source(std::unique_ptr<CodeSource> source)
{
    for (const auto& [routine, code] : brought.declared)
        if (routine->instead == code) routine->instead = nullptr;
    for (const auto& [key, routine] : brought.undeclared) {
        const RoutineBase** const place = place_of(u32(addresses[key.first]) + key.second);
        if (place && *place == &routine) *place = nullptr;
    }
    brought = {std::move(source), {}, {}};
}

void register_sections(std::span<const CodeSection> given)
{
    use_code_source(nullptr);
    sections.assign(given.begin(), given.end());
    std::ranges::sort(sections, {}, &CodeSection::rom);
    addresses.resize(sections.size());
    section_routines.assign(sections.size(), {});
    added_routines.clear();
    check_addresses();
    for (const RoutineBase* routine = RoutineBase::first; routine; routine = routine->next)
        routines_beside(*routine).push_back(routine);
}

std::span<const CodeSection> code_sections() { return sections; }

static void clear_table(Range range) { std::fill_n(place_of(range.start), range.size / 4, nullptr); }

void init_overlays()
{
    madvise(places, place_count * sizeof(RoutineBase*), MADV_DONTNEED);
    loaded_sections.clear();
    std::ranges::transform(sections, addresses.begin(), [](const CodeSection& section) { return s32(section.address); });
    for (const RoutineBase* routine : added_routines) *place_of(routine->address) = routine;
}

static bool bring_declared(const RoutineBase& routine, std::size_t section)
{
    HostFunction* const code = brought.code_at(section, routine.address - sections[section].address);
    if (code) routine.instead = brought.declared[&routine] = code;
    return code != nullptr;
}

static const RoutineBase* bring_undeclared(std::size_t section, u32 offset)
{
    HostFunction* const code = brought.code_at(section, offset);
    if (!code) return nullptr;
    return &brought.undeclared.try_emplace({section, offset}, sections[section].address + offset, code).first->second;
}

static void load_routine(const RoutineBase& routine, std::size_t section, u32 place)
{
    *place_of(place + routine.address - sections[section].address) = &routine;
    if (routine.origin == guest::Origin::StandIn && !routine.instead) bring_declared(routine, section);
}

void load_overlays(u32 rom, u32 address, u32 size)
{
    for (std::size_t i = 0; i < sections.size(); ++i) {
        const CodeSection& section = sections[i];
        if (!Range{rom, size}.contains({section.rom, section.size})) continue;
        const u32 place = section.rom - rom + address;
        for (const RoutineBase* routine : section_routines[i]) load_routine(*routine, i, place);
        addresses[i] = s32(place);
        loaded_sections.push_back({place, i});
    }
}

void unload_overlays(u32 address, u32 size)
{
    std::erase_if(loaded_sections, [=](const Loaded& loaded) {
        const CodeSection& section = sections[loaded.section];
        const Range place{loaded.address, section.size};
        if (!place.overlaps({address, size})) return false;
        if (!Range{address, size}.contains(place))
            base::fail("Cannot partially unload section\n  rom: 0x%08X size: 0x%08X loaded_addr: 0x%08X\n"
                       "  unloaded_ram: 0x%08X unloaded_size : 0x%08X",
                       section.rom, section.size, loaded.address, address, size);
        clear_table(place);
        addresses[loaded.section] = s32(section.address);
        return true;
    });
}

const RoutineBase& add_loaded_function(u32 address, HostFunction* function)
{
    return *(*place_of(address) = &code_routines.try_emplace({address, function}, address, function).first->second);
}

const RoutineBase* find_loaded_function(u32 address)
{
    const RoutineBase* const* const place = place_of(address);
    return place ? *place : nullptr;
}

const RoutineBase* find_routine(u32 address)
{
    const RoutineBase** const place = place_of(address);
    if (!place) return nullptr;
    for (const Loaded& loaded : loaded_sections)
        if (!*place && address - loaded.address < sections[loaded.section].size)
            *place = bring_undeclared(loaded.section, address - loaded.address);
    return *place;
}

HostFunction* function_of(const RoutineBase& routine) { return routine.instead ? routine.instead : routine.entry; }
HostFunction* get_function(u32 address) { return function_of(guest::routine_at(address)); }

void call_function(u8* memory, zarn_context* cpu, u32 address) { get_function(address)(memory, cpu); }

const RoutineBase* get_function_by_section_rom(u32 rom, u32 address)
{
    for (std::size_t i = 0; i < sections.size(); ++i) {
        if (sections[i].rom != rom) continue;
        const auto found = std::ranges::find(section_routines[i], address, &RoutineBase::address);
        if (found == section_routines[i].end()) return bring_undeclared(i, address - sections[i].address);
        const RoutineBase& routine = **found;
        if (routine.origin != guest::Origin::Written && !routine.instead) bring_declared(routine, i);
        return routine.origin != guest::Origin::Cartridge || routine.instead ? &routine : nullptr;
    }
    return nullptr;
}

std::span<const s32> section_addresses() { return addresses; }

}

namespace guest {

using namespace zarn::overlays;

[[noreturn]] static void fail_to_find(u32 address) { base::fail("Failed to find function at 0x%08X", address); }

const RoutineBase& routine_at(u32 address)
{
    if (const RoutineBase* routine = find_loaded_function(address)) return *routine;
    if (const RoutineBase* routine = find_routine(address)) return *routine;
    fail_to_find(address);
}

// Only from its own section: the other overlay has something else at the same address.
void bring_from_cartridge(const RoutineBase& routine)
{
    for (const Loaded& loaded : loaded_sections)
        if (std::ranges::count(section_routines[loaded.section], &routine) && bring_declared(routine, loaded.section)) return;
    fail_to_find(routine.address);
}

void switch_error(const char* function, u32 address, u32 table)
{
    base::log("Switch-case out of bounds in %s at 0x%08X for jump table at 0x%08X", function, address, table);
    base::end_program(1);
}

void do_break(u32 address)
{
    base::log("Encountered break at original vram 0x%08X", address);
    base::end_program(1);
}

}
