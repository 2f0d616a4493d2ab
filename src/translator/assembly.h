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

// Registers of the console that only translated code has. They stand where the context has room.
constexpr s32 context_high = offsetof(zarn_context, reserved), context_low = context_high + 8;
constexpr s32 context_condition = offsetof(zarn_context, mips3_float_mode) + 1;
static_assert(context_condition < s32(sizeof(zarn_context)));

// Places in the frame.
constexpr s32 frame_saved = 0, frame_address = 4;  // for one instruction
constexpr s32 frame_rounds = 8;                    // left until a loop that waits lets others run
constexpr s32 frame_size = 24;

// Null when the PC has no memory for it.
std::shared_ptr<const u8> place_code(asmjit::CodeHolder& holder);

}
