#include "translator/assembly.h"

#include <asmjit/core/jitruntime.h>
#include <unwind.h>

// Of the compiler's own library.
extern "C" void __register_frame(void*);
extern "C" void __deregister_frame(void*);

namespace N64Zarn {

using namespace asmjit;

constexpr x86::Gp kept_registers[] = {x86::rbp, x86::rbx, x86::r12, x86::r13, x86::r14, x86::r15};
constexpr u8 distance_to_caller = frame_size + 8 * (std::size(kept_registers) + 1);
static_assert(distance_to_caller % 16 == 0 && distance_to_caller < 128, "calls need an aligned stack, the rules one byte");

namespace {

// Tells the PC how to leave the frames of a piece of code: game threads end by an exception.
struct [[gnu::packed]] UnwindTable {
    u32 common_size = 28;
    u32 common_id = 0;
    u8 version = 1, no_augmentation = 0;
    u8 code_unit = 1, data_unit = 0x78;  // -8
    u8 return_column = 16;
    // The caller's frame lies so far above rsp. Below it lie the return address, rbp, rbx, r12, r13, r14 and r15.
    u8 caller_frame[3] = {0x0C, 7, distance_to_caller};
    u8 saved_registers[16] = {0x90, 1, 0x86, 2, 0x83, 3, 0x8C, 4, 0x8D, 5, 0x8E, 6, 0x8F, 7};
    u32 size = 20;
    u32 distance_to_common = 36;
    const u8* code;
    u64 code_size;
    u32 end = 0;
};

}

void enter_frame(x86::Assembler& code)
{
    for (const x86::Gp& reg : kept_registers) code.push(reg);
    code.sub(x86::rsp, frame_size);
}

void leave_frame(x86::Assembler& code)
{
    code.add(x86::rsp, frame_size);
    for (std::size_t i = std::size(kept_registers); i-- > 0;) code.pop(kept_registers[i]);
}

// Never destroyed: game threads may run until the process is gone. No page is writable where it is executed.
static JitRuntime& runtime()
{
    static JitRuntime& only = *[] {
        JitAllocator::CreateParams parameters;
        parameters.options = JitAllocatorOptions::kUseDualMapping;
        return new JitRuntime(&parameters);
    }();
    return only;
}

std::shared_ptr<const u8> place_code(CodeHolder& holder)
{
    u8* start = nullptr;
    if (runtime().add(&start, &holder) != kErrorOk) return nullptr;
    auto* const table = new UnwindTable{.code = start, .code_size = holder.codeSize()};
    __register_frame(table);
    _Unwind_FindEnclosingFunction(start + 1);  // the first search allocates, which that of a signal's handler must not
    return {start, [table](const u8* code) {
                __deregister_frame(table);
                delete table;
                runtime().release(code);
            }};
}

Assembly::Assembly(std::size_t function_count, LiveGeneratorInputs inputs) : inputs(std::move(inputs))
{
    holder.init(runtime().environment());
    holder.setErrorHandler(this);
    functions.resize(function_count);
}

// It is valid from the first call on, also when the function follows later.
Label Assembly::label_of(std::size_t function)
{
    if (LabelEntry * entry; !functions[function].isValid() && holder.newLabelEntry(&entry) == kErrorOk)
        functions[function] = Label(entry->id());
    return functions[function];
}

}
