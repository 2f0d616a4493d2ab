// What a call with a fixed address leads to.
#pragma once

#include "translator/faults.h"

namespace N64Zarn {

class Callees {
    Assembly& assembly;
    const TranslationContext& context;
    const FunctionInfo& caller;
    RegisterCode& code;
    Faults& faults;

    asmjit::Operand find_outside(const RelocationInfo& relocation);
    asmjit::Operand bind_later(HostFunction**& target, const std::string& name);

public:
    Callees(Assembly& assembly, const TranslationContext& context, const FunctionInfo& caller, RegisterCode& code,
            Faults& faults)
        : assembly(assembly), context(context), caller(caller), code(code), faults(faults)
    {}

    // The functions of the same image that start at an address. One in the caller's section counts alone.
    std::vector<std::size_t> find_functions(u32 target, const RelocationInfo* relocation) const;

    // What is to be called, or jumped to, once memory and registers are passed. It may have a third argument already.
    asmjit::Operand find(u32 target, const RelocationInfo* relocation);
};

}
