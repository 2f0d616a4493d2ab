// Makes functions of code that comes without symbols.
#pragma once

#include "translator/symbols.h"

#include <optional>
#include <set>

namespace N64Zarn {

// For one section, which lies wholly in the image. A function starts at each address that is declared or called directly.
class FunctionFinder {
    const TranslationContext& context;
    const u16 section_index;
    const std::set<u32> declared;
    std::set<u32> starts;

    const SectionInfo& section() const { return context.sections[section_index]; }
    u32 rom_of(u32 address) const { return address - section().ram_address + section().rom_address; }
    u32 next_of(const std::set<u32>& addresses, u32 address) const;
    bool is_code(u32 address) const;

public:
    FunctionFinder(const TranslationContext& context, u16 section_index, std::set<u32> declared);

    // Any address can be entered. The words go on to the next start; which of them can be reached is left to the translation.
    std::optional<FunctionInfo> function_at(u32 address) const;
};

}
