#include "runtime/cartridge_code.h"

#include "guest/table.h"
#include "os/messages.h"
#include "translator/function_finder.h"
#include "translator/live_generator.h"

#include <algorithm>
#include <map>

namespace zarn {

using namespace N64Zarn;

namespace {

struct CartridgeCode {
    TranslationContext context;
    std::map<u32, u32> ends;  // of the functions, by their starts on the cartridge
    std::map<u32, LiveGeneratorOutput> translated;
};

}

// Never destroyed: game threads may run until the process is gone.
static CartridgeCode& cartridge_code = *new CartridgeCode;

static void find_functions_of(const overlays::CodeSection& section)
{
    const std::vector<u8>& image = cartridge_code.context.rom;
    if (u64(section.rom) + section.size > image.size()) return;
    std::set<u32> written;
    for (const RoutineBase* routine = RoutineBase::first; routine; routine = routine->next)
        if (routine->section == section.section) written.insert(routine->address);
    for (const auto& [address, size] : find_functions(image, section.rom, section.address, section.size, std::move(written))) {
        const u32 rom = section.rom + address - section.address;
        cartridge_code.ends[rom] = rom + size;
    }
}

static LiveGeneratorOutput translate(u32 rom, u32 end)
{
    TranslationContext& context = cartridge_code.context;
    const auto section = std::ranges::find_if(
        context.sections, [rom](const SectionInfo& section) { return rom - section.rom_address < section.size; });
    const u32 address = rom - section->rom_address + section->ram_address;
    char name[] = "func_80000000";
    std::snprintf(name, sizeof name, "func_%08X", address);
    const u16 section_index = u16(section - context.sections.begin());
    context.functions = {{address, rom, copy_words(context.rom, rom, end - rom), name, section_index}};

    LiveGeneratorInputs inputs;
    inputs.pause_thread = [](u8*, zarn_context*) { miravon::idle_loop(); };
    inputs.yield = [](u8*, zarn_context*) { miravon::yield_hook(); };
    inputs.instruction_hooks = instruction_hooks;
    LiveGenerator generator(1, std::move(inputs));
    translate_function_live(generator, context, 0);
    return generator.finish();
}

// Any address can be called: what is no start leads to the rest of its function.
static HostFunction* bring_function(u32 rom)
{
    if (const auto known = cartridge_code.translated.find(rom); known != cartridge_code.translated.end())
        return known->second.functions[0];
    const auto after = cartridge_code.ends.upper_bound(rom);
    if (after == cartridge_code.ends.begin() || std::prev(after)->second <= rom) return nullptr;
    LiveGeneratorOutput output = translate(rom, std::prev(after)->second);
    if (!output.good) return nullptr;
    return cartridge_code.translated.emplace(rom, std::move(output)).first->second.functions[0];
}

void use_cartridge_code(std::vector<u8> image)
{
    if (image == cartridge_code.context.rom) return;  // routines may still lead to what was translated
    cartridge_code = {};
    cartridge_code.context.use_lookup_for_all_calls = true;
    cartridge_code.context.rom = std::move(image);
    for (const overlays::CodeSection& section : overlays::code_sections()) {
        cartridge_code.context.sections.push_back({section.rom, section.address, section.size, {}});
        find_functions_of(section);
    }
    overlays::find_cartridge_code = bring_function;
}

}
