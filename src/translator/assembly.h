// The native code of a generator while it grows.
#pragma once

#include "translator/live_generator.h"

#include <asmjit/x86.h>

namespace N64Zarn {

struct Assembly : asmjit::ErrorHandler {
    LiveGeneratorInputs inputs;
    asmjit::CodeHolder holder;
    std::vector<asmjit::Label> functions;
    std::deque<HostFunction*> targets;
    std::vector<std::pair<ReferenceCallDetails, HostFunction**>> reference_calls;
    std::map<u32, HostFunction**> import_calls;
    std::vector<std::pair<HostFunction**, asmjit::Label>> unbound;  // where calls lead until they are bound
    std::vector<std::pair<std::size_t, std::string>> names;  // of the functions, behind their offsets, in the order of the code
    bool failed = false;

    Assembly(std::size_t function_count, LiveGeneratorInputs inputs);
    asmjit::Label label_of(std::size_t function);
    void handleError(asmjit::Error, const char*, asmjit::BaseEmitter*) override { failed = true; }
};

// Every function begins with this frame, so that one description serves exceptions that pass through any of them.
void enter_frame(asmjit::x86::Assembler& code);
void leave_frame(asmjit::x86::Assembler& code);

// Places in the frame.
constexpr s32 frame_high = 0, frame_low = 8, frame_condition = 16;  // the console's registers that the context lacks
constexpr s32 frame_saved = 24, frame_address = 28;                 // for one instruction
constexpr s32 frame_patience = 32, frame_plain_patience = 36;       // rounds left for loops with calls, and for those without
constexpr s32 frame_size = 40;

// Null when the PC has no memory for it.
std::shared_ptr<const u8> place_code(asmjit::CodeHolder& holder);

}
