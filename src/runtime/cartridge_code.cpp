/*
 * Supplies host functions for the code in a cartridge image, translating each one when it is first
 * asked for. Once use_cartridge_code() has installed the source, code_at() looks in its cache,
 * then has the section's finder locate the function and translates it alone. Sections go by their
 * position in overlays::code_sections() throughout.
 */
#include "runtime/cartridge_code.h"

#include "guest/table.h"
#include "os/interruption.h"
#include "os/messages.h"
#include "translator/function_finder.h"
#include "translator/live_generator.h"

#include <map>

namespace zarn {

using namespace N64Zarn;

namespace {

class TranslatedCode final : public overlays::CodeSource {
    TranslationContext context;
    std::map<std::size_t, FunctionFinder> finders;  // of the sections that the image holds
    // Owns the output behind the pointers that code_at() gave out. A map doesn't move its entries
    // when others are added.
    std::map<std::pair<std::size_t, u32>, LiveGeneratorOutput> translated;

    LiveGeneratorOutput translate(FunctionInfo function);

public:
    explicit TranslatedCode(std::vector<u8> image);
    HostFunction* code_at(std::size_t section, u32 offset) override;
};

}

// Gathers the addresses of the routines declared for one section, as a start for its finder.
static std::set<u32> declared_in(Section section)
{
    std::set<u32> addresses;
    for (const RoutineBase* routine = RoutineBase::first; routine; routine = routine->next)
        if (routine->section == section) addresses.insert(routine->address);
    return addresses;
}

TranslatedCode::TranslatedCode(std::vector<u8> image)
{
    context.origin = CodeOrigin::Cartridge;
    context.rom = std::move(image);
    for (const overlays::CodeSection& section : overlays::code_sections()) {
        const u16 index = u16(context.sections.size());
        // Added even if the image doesn't hold the section, or the later indices would no longer
        // match the list.
        context.sections.push_back({section.rom, section.address, section.size, {}});
        // Widened so that the sum can't wrap round. A section that reaches past the image gets no
        // finder, and code_at() gives null for it.
        if (u64(section.rom) + section.size <= context.rom.size())
            finders.try_emplace(index, context, index, declared_in(section.section));
    }
}

LiveGeneratorOutput TranslatedCode::translate(FunctionInfo function)
{
    // Replaces the function of the call before, so the one to translate is always at index 0.
    // Calls must not overlap, as they share this context.
    context.functions = {std::move(function)};
    LiveGeneratorInputs inputs;
    inputs.pause_thread = [](u8*, zarn_context*) { miravon::idle_loop(); };
    inputs.yield = [](u8*, zarn_context*) { miravon::yield_hook(); };
    inputs.let_others_run = [](u8*, zarn_context*) { miravon::interrupt_thread(); };
    LiveGenerator generator(1, std::move(inputs));
    translate_function_live(generator, context, 0);
    return generator.finish();
}

HostFunction* TranslatedCode::code_at(std::size_t section, u32 offset)
{
    if (const auto known = translated.find({section, offset}); known != translated.end()) return known->second.functions[0];
    if (!finders.contains(section)) return nullptr;
    auto function = finders.at(section).function_at(context.sections[section].ram_address + offset);
    if (!function) return nullptr;
    LiveGeneratorOutput output = translate(std::move(*function));
    // Failures aren't remembered: asking again searches and translates again.
    if (!output.good) return nullptr;
    return translated.try_emplace({section, offset}, std::move(output)).first->second.functions[0];
}

void use_cartridge_code(std::vector<u8> image)
{
    overlays::use_code_source(std::make_unique<TranslatedCode>(std::move(image)));
}

}
