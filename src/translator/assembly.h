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
    bool failed = false;

    Assembly(std::size_t function_count, LiveGeneratorInputs inputs);
    asmjit::Label label_of(std::size_t function);
    void handleError(asmjit::Error, const char*, asmjit::BaseEmitter*) override { failed = true; }
};

// Every function begins with this frame, so that one description serves exceptions that pass through any of them.
void enter_frame(asmjit::x86::Assembler& code);
void leave_frame(asmjit::x86::Assembler& code);

// Words in the frame.
constexpr s32 frame_high = 0, frame_low = 8, frame_condition = 16, frame_saved = 24, frame_address = 28, frame_patience = 32;

// Null when the PC has no memory for it.
std::shared_ptr<const u8> place_code(asmjit::CodeHolder& holder);

}
