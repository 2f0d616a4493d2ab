/*
 * Writes the places where translated code ends the program with a message, or marks the whole
 * assembly as failed. Messages and remote endings are only collected under labels while the
 * function is written; write_rest must come afterwards to bind them.
 */
#include "translator/faults.h"

#include "base/errors.h"
#include "base/log.h"

#include <cstdarg>

namespace N64Zarn {

using namespace asmjit;

[[noreturn]] static void end_with_text(const char* text) { base::fail("%s", text); }

std::string print(const char* format, ...)
{
    char text[300];
    va_list values;
    va_start(values, format);
    // Longer texts are cut to 299 characters and the closing zero.
    std::vsnprintf(text, sizeof text, format, values);
    va_end(values);
    return text;
}

void Faults::refuse(const std::string& reason)
{
    if (origin == CodeOrigin::Cartridge) return end(function + ": " + reason);
    base::log("%s", reason.c_str());
    assembly.failed = true;
}

void Faults::refuse_instruction(const Instruction& in) { refuse("Unhandled instruction: " + in.mnemonic()); }

void Faults::refuse_relocation(const Instruction& in)
{
    refuse(print("Unsupported reloc type %d on %s instruction in %s", int(in.relocation->type), in.mnemonic().c_str(),
                 function.c_str()));
}

void Faults::end(const std::string& text)
{
    code.lea(x86::rdi, x86::ptr(this->text(text)));
    code.call(imm(end_with_text));
}

Label Faults::end_elsewhere(const std::string& text)
{
    ends.emplace_back(code.newLabel(), text);
    return ends.back().first;
}

Label Faults::text(const std::string& text)
{
    texts.emplace_back(code.newLabel(), text);
    return texts.back().first;
}

void Faults::write_rest()
{
    // The endings come first because end() adds their messages to texts, which the second loop
    // then writes.
    for (const auto& [label, text] : ends) {
        code.bind(label);
        code.push(rax);  // called, not jumped to: the stack has to be aligned
        end(text);
    }
    for (const auto& [label, text] : texts) {
        code.bind(label);
        // The closing zero is embedded too, since end_with_text reads a C string.
        code.embed(text.c_str(), text.size() + 1);
    }
}

}
