/*
 * Turns addresses into names and source lines for reports. Both public functions go through each
 * frame of a stack, step back into the calling instruction and ask find_symbol. That tries the
 * translated code first, then the module, then libbacktrace's symbols, each later answer replacing
 * the coarser one.
 */
#include "diagnostics/symbols.h"

#include "base/log.h"
#include "translator/code_names.h"

#include <cstdlib>
#include <cstring>
#include <vector>

#include <backtrace.h>
#include <cxxabi.h>
#include <dlfcn.h>

namespace dravik {

namespace {

struct SourceLine {
    std::string function, file;
    int line;
};

}

// A failed lookup just calls nothing else, so the result keeps what it had before.
static void ignore_error(void*, const char*, int) {}

static backtrace_state* debug_information()
{
    // One state serves all lookups, since libbacktrace has no way to free one. The true lets
    // several threads use it.
    static backtrace_state* const state = backtrace_create_state(nullptr, true, ignore_error, nullptr);
    return state;
}

// As its source has it, without parameters. The body of a routine goes by the routine's name.
static std::string readable(const char* symbol)
{
    // Names without the prefix, and those that can't be demangled, stay as they are.
    char* const demangled = std::strncmp(symbol, "_Z", 2) ? nullptr : abi::__cxa_demangle(symbol, nullptr, nullptr, nullptr);
    std::string name = demangled ? demangled : symbol;
    std::free(demangled);

    constexpr std::string_view body = "_body";
    // This has to come before the search for parentheses, which would take those of the anonymous
    // namespace for parameters.
    for (const std::string_view noise : {"(anonymous namespace)::", "[abi:cxx11]"})
        for (std::size_t at; (at = name.find(noise)) != name.npos;) name.erase(at, noise.size());
    int open = 0;
    // Goes back from the last closing parenthesis to its partner and cuts there: "a::f(int
    // (*)(char)) const" becomes "a::f". Without any, rfind gives npos, the sum wraps to 0 and the
    // loop doesn't run.
    for (std::size_t at = name.rfind(')') + 1; at-- > 0;) {
        open += (name[at] == ')') - (name[at] == '(');
        if (open > 0) continue;
        name.resize(at);
        break;
    }
    if (name.ends_with(body) && !name.ends_with("::run_body")) name.resize(name.size() - body.size());
    return name;
}

Symbol find_symbol(std::uintptr_t address)
{
    if (const auto code = N64Zarn::find_named_code(address)) return {code->name, {}, address - code->start};

    Symbol symbol{{}, {}, address};
    if (Dl_info module; dladdr(reinterpret_cast<void*>(address), &module) && module.dli_fname) {
        const std::string_view path = module.dli_fname;
        symbol.module = path.substr(path.rfind('/') + 1);
        symbol.offset = address - reinterpret_cast<std::uintptr_t>(module.dli_fbase);
    }
    const auto note = [](void* data, std::uintptr_t address, const char* name, std::uintptr_t start, std::uintptr_t) {
        // Without a name, the offset from the module's start stays in force.
        if (!name) return;
        static_cast<Symbol*>(data)->name = readable(name);
        static_cast<Symbol*>(data)->offset = address - start;
    };
    backtrace_syminfo(debug_information(), address, note, ignore_error, &symbol);
    return symbol;
}

// Functions that were inlined at the address come first, the innermost before all.
static std::vector<SourceLine> find_lines(std::uintptr_t address)
{
    std::vector<SourceLine> lines;
    const auto note = [](void* data, std::uintptr_t, const char* file, int line, const char* function) {
        if (file) static_cast<std::vector<SourceLine>*>(data)->push_back({function ? readable(function) : "?", file, line});
        // Zero lets libbacktrace go on from an inlined function to those around it.
        return 0;
    };
    backtrace_pcinfo(debug_information(), address, note, ignore_error, &lines);
    return lines;
}

void print_stack_trace(const Stack& stack)
{
    int number = 0;
    for (std::size_t frame = 0; frame < stack.depth; ++frame) {
        const std::uintptr_t address = stack.addresses[frame], instruction = instruction_of(stack, frame);
        const Symbol symbol = find_symbol(instruction);
        const std::string name = !symbol.name.empty() ? symbol.name : !symbol.module.empty() ? symbol.module : "?";
        // Gives back the byte that instruction_of took: a return to 0x1010 is looked up as 0x100F,
        // 0xF into a function at 0x1000, and printed as +0x10.
        const std::uintptr_t offset = symbol.offset + address - instruction;

        const std::vector<SourceLine> lines = find_lines(instruction);
        if (lines.empty()) base::log("  #%02d %016lX %s+0x%lX", number++, address, name.c_str(), offset);
        for (const SourceLine& line : lines) {
            // Only the last line belongs to the function that has the frame, so only that one gets
            // the symbol's name and offset.
            const bool is_inlined = &line != &lines.back();
            base::log("  #%02d %016lX %s+0x%lX (%s:%d)", number++, address, (is_inlined ? line.function : name).c_str(),
                      is_inlined ? 0 : offset, line.file.c_str(), line.line);
        }
    }
}

// What is in no module was translated.
static bool is_game_code(const Symbol& symbol)
{
    const std::string& name = symbol.name;
    return name.starts_with("game::") || name.starts_with("miravon::os") || (!name.empty() && symbol.module.empty());
}

std::string game_functions_of(const Stack& stack)
{
    std::string names;
    for (std::size_t frame = 0; frame < stack.depth; ++frame)
        if (const Symbol symbol = find_symbol(instruction_of(stack, frame)); is_game_code(symbol)) names += " " + symbol.name;
    return names;
}

}
