// What is known of code that is to be translated: a mod's, or the cartridge's.
#pragma once

#include "guest/memory.h"

#include <algorithm>
#include <string>
#include <unordered_map>
#include <vector>

namespace N64Zarn {

// Sections that stand for something else than code of the same image.
constexpr u16 event_section = 0xFFFC, import_section = 0xFFFD;
constexpr u16 first_special_section = 0xFFDC;

enum class RelocationType : u8 { None = 0, Word = 2, Jump = 4, High = 5, Low = 6 };

// The address in an instruction that depends on where a section lies.
struct RelocationInfo {
    u32 address;
    u32 target_section_offset;
    u32 symbol_index;
    u16 target_section;
    RelocationType type;
    bool is_reference_symbol;  // outside the image: in the game, in another mod, or an event
};

struct SectionInfo {
    u32 rom_address;
    u32 ram_address;
    u32 size;
    std::vector<RelocationInfo> relocations;  // in the order of their addresses
    bool relocatable = false;                 // its place is only known when it is loaded
};

struct FunctionInfo {
    u32 address;
    u32 rom_address;
    std::vector<u32> words;  // as they lie in the image, big-endian
    std::string name;
    u16 section_index;
    bool stubbed = false;  // returns at once, whatever its words are

    u32 end() const { return address + u32(4 * words.size()); }
};

// The words of a function that lies wholly in the image.
inline std::vector<u32> copy_words(const std::vector<u8>& rom, u32 offset, u32 size)
{
    std::vector<u32> words(size / 4);
    const auto bytes = rom.begin() + offset;
    std::copy(bytes, bytes + 4 * std::ptrdiff_t(words.size()), reinterpret_cast<u8*>(words.data()));
    return words;
}

// A mod is refused for what can't be translated. The cartridge's code comes without symbols: any address of it can be called,
// what leaves a function is looked up when it runs, and only who comes to what can't be translated ends.
enum class CodeOrigin : u8 { Mod, Cartridge };

struct TranslationContext {
    std::vector<SectionInfo> sections;
    std::vector<FunctionInfo> functions;
    std::unordered_map<u32, std::vector<std::size_t>> functions_by_address;
    std::unordered_map<u16, u16> bss_to_data_section;  // which section the addresses of another one are counted from
    std::vector<u8> rom;
    bool trace_mode = false;  // logs each function's name when it is called
    CodeOrigin origin = CodeOrigin::Mod;
};

}
