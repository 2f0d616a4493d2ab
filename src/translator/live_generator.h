// Turns functions of the console's processor into native code, which is called like any routine.
#pragma once

#include "guest/routine.h"
#include "translator/symbols.h"

#include <deque>
#include <map>
#include <memory>
#include <span>

namespace N64Zarn {

using guest::HostFunction;

// What the code calls, besides the routines at game addresses.
struct LiveGeneratorInputs {
    HostFunction* pause_thread = nullptr;    // where a jump leads to itself; doesn't return
    HostFunction* yield = nullptr;           // in a loop that waits for another thread
    HostFunction* let_others_run = nullptr;  // in any other loop, when `guest::interruption` is set
    void (*trigger_event)(u8* memory, zarn_context* cpu, u32 event) = nullptr;
    u32 base_event_index = 0;

    // Functions that run hooks around themselves, whoever calls them: what is handed to `run_hook`, by their places in the context.
    void (*run_hook)(u8* memory, zarn_context* cpu, u64 slot) = nullptr;
    std::map<std::size_t, u64> entry_hooks = {}, return_hooks = {};

    // Where sections lie. Read when the code runs, so the tables keep their place.
    std::span<const s32> reference_section_addresses, local_section_addresses;
};

struct ReferenceCallDetails {
    u16 section;
    u32 section_offset;
};

class LiveGeneratorOutput {
    friend class LiveGenerator;
    std::shared_ptr<const u8> code;
    std::vector<std::shared_ptr<void>> names;
    std::deque<HostFunction*> targets;  // of the calls that are bound later; the code reads them here
    std::vector<std::pair<ReferenceCallDetails, HostFunction**>> reference_calls;
    std::map<u32, HostFunction**> import_calls;

public:
    bool good = false;
    std::size_t code_size = 0;
    std::vector<HostFunction*> functions;  // null for those that were never translated

    std::size_t reference_call_count() const { return reference_calls.size(); }
    const ReferenceCallDetails& reference_call_details(std::size_t i) const { return reference_calls[i].first; }
    void bind_reference_call(std::size_t i, HostFunction* function) { *reference_calls[i].second = function; }
    void bind_import_calls(u32 import, HostFunction* function)
    {
        if (const auto found = import_calls.find(import); found != import_calls.end()) *found->second = function;
    }
};

// Makes one piece of code of all functions that are translated with it.
class LiveGenerator {
    std::unique_ptr<struct Assembly> assembly;

public:
    LiveGenerator(std::size_t function_count, LiveGeneratorInputs inputs);
    ~LiveGenerator();

    // False after a message that says what can't be translated.
    friend bool translate_function_live(LiveGenerator& generator, const TranslationContext& context, std::size_t function);

    // Once, after the last function.
    LiveGeneratorOutput finish();
};

// A function that calls another one with a value besides the registers.
class BoundCallStub {
    std::shared_ptr<const u8> code;

public:
    BoundCallStub(void (*target)(u8* memory, zarn_context* cpu, u64 value), u64 value);
    HostFunction* entry() const;
};

}
