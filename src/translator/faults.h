// Where translated code can't go on.
#pragma once

#include "translator/assembly.h"
#include "translator/register_code.h"

namespace N64Zarn {

[[gnu::format(printf, 1, 2)]] std::string print(const char* format, ...);

class Faults {
    Assembly& assembly;
    RegisterCode& code;
    const std::string& function;
    const CodeOrigin origin;
    std::vector<std::pair<asmjit::Label, std::string>> texts, ends;

public:
    Faults(Assembly& assembly, RegisterCode& code, const std::string& function, CodeOrigin origin)
        : assembly(assembly), code(code), function(function), origin(origin)
    {}

    // What can't be translated fails a mod. The game's own code may have such places: only who comes there ends.
    void refuse(const std::string& reason);
    void refuse_instruction(const Instruction& in);
    void refuse_relocation(const Instruction& in);

    // Ends the program with a message, here or where a label leads.
    void end(const std::string& text);
    asmjit::Label end_elsewhere(const std::string& text);

    asmjit::Label text(const std::string& text);  // where it stands in the code
    void write_rest();                            // behind the function
};

}
