// Finds the routine at a game address. The game's code comes in sections, which it loads and unloads as it runs.
#pragma once

#include "guest/routine.h"

#include <memory>
#include <span>

namespace zarn::overlays {

using guest::HostFunction;
using guest::RoutineBase;
using guest::Section;

struct CodeSection {
    u32 rom;      // where its code stands on the cartridge, or, if that is packed, behind the cartridge's end
    u32 address;  // where the game loads it
    u32 size;
    Section section;
};

// Once, before the first game starts. The sections stay in the order of their places on the cartridge.
// Ends the program when a routine lies in no section, or two claim one address.
void register_sections(std::span<const CodeSection> sections);

std::span<const CodeSection> code_sections();

// Has the code for places where no routine is written.
class CodeSource {
public:
    virtual ~CodeSource() = default;
    virtual HostFunction* code_at(std::size_t section, u32 offset) = 0;  // null when it has none there either
};

// For the sections that are registered now, while no game runs. Nothing leads to the code of an earlier source afterwards.
void use_code_source(std::unique_ptr<CodeSource> source);

// At each start of a game: nothing is loaded but what the port adds.
void init_overlays();

// Every section that lies wholly in a range of the cartridge, or of the memory.
void load_overlays(u32 rom, u32 address, u32 size);
void unload_overlays(u32 address, u32 size);

// Code that exists only while the program runs: a mod's, or the cartridge's own. It can be called at once.
const RoutineBase& add_loaded_function(u32 address, HostFunction* function);

// What stands at an address now, if anything.
const RoutineBase* find_loaded_function(u32 address);

// The same, or else the code that the cartridge has there, which stands there from now on.
const RoutineBase* find_routine(u32 address);

// For callers that keep host functions, like mods: what runs when a routine, or an address, is called now.
HostFunction* function_of(const RoutineBase& routine);
HostFunction* get_function(u32 address);

// For translated code.
void call_function(u8* memory, zarn_context* cpu, u32 address);

// By its section's place on the cartridge, whether loaded or not. If the cartridge's code is to run there, it is
// brought now, so that a mod can put itself in front of it. Null where there is nothing to run.
const RoutineBase* get_function_by_section_rom(u32 rom, u32 address);

// Where each section stands now, or would stand, in their order. The table keeps its place for the program's life.
std::span<const s32> section_addresses();

}

namespace guest {

// The ends of translated code that can't go on.
[[noreturn]] void switch_error(const char* function, u32 address, u32 table);
[[noreturn]] void do_break(u32 address);

}
