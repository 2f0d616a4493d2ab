// An instruction of the console's processor, taken apart.
#pragma once

#include "guest/memory.h"

#include <string>

namespace N64Zarn {

// All that instructions read and write: the 32 general registers, the 32 cells of the floating-point ones, and these.
enum Register : u8 {
    stack_pointer = 29,
    return_address = 31,
    float_cell = 32,
    high_product = 64,
    low_product,
    float_condition,
    odd_float,  // a word in register 1, 3, ... lies where the console's floating-point mode says
    register_count = odd_float + 16,
};

enum class Operation : u8 {
    Unknown,
    Nothing,
    Add,
    Subtract,
    And,
    Or,
    Xor,
    Nor,
    Less,
    LessUnsigned,
    ShiftLeft,
    ShiftRight,
    ShiftRightSigned,
    LoadUpper,
    Multiply,
    MultiplyUnsigned,
    Divide,
    DivideUnsigned,
    Load,
    LoadLeft,
    LoadRight,
    Store,
    StoreLeft,
    StoreRight,
    MoveToFloat,
    MoveFromFloat,
    AddFloat,
    SubtractFloat,
    MultiplyFloat,
    DivideFloat,
    SquareRoot,
    Absolute,
    Negate,
    MoveFloat,
    Convert,
    Truncate,
    Round,
    Ceiling,
    Floor,
    EqualFloat,
    LessFloat,
    LessEqualFloat,
    NeverFloat,
    ReadStatus,
    WriteStatus,
    ReadFloatControl,
    WriteFloatControl,
    BranchEqual,  // from here on control may go elsewhere
    BranchNotEqual,
    BranchLess,
    BranchLessEqual,
    BranchGreater,
    BranchGreaterEqual,
    Jump,
    JumpRegister,
    Call,
    CallRegister,
    SystemCall,
    Break,
};

enum class Type : u8 {
    Register,  // as wide as the registers are
    Byte,
    UnsignedByte,
    Half,
    UnsignedHalf,
    Word,
    UnsignedWord,
    Long,
    Single,
    Double,
};

constexpr bool is_whole(Type type) { return type == Type::Long || type == Type::Double; }

struct Instruction {
    const char* name;
    u32 word;
    Operation operation;
    Type type;                                          // of the result, or of what is moved
    Type source;                                        // of what is converted
    u8 output = 0;                                      // 0 when there is none
    u8 first = 0, second = 0;                           // registers that are read; 0 reads as zero
    bool has_immediate = false;                         // stands for the second register
    s32 immediate = 0;                                  // of a branch the distance in bytes
    bool likely = false;                                // the delay slot only runs when the branch is taken
    bool links = false;                                 // a branch that calls
    const struct RelocationInfo* relocation = nullptr;  // forms the immediate when the code runs
    bool is_hooked = false;                             // the port wants to be called before it

    bool has_delay_slot() const { return operation >= Operation::BranchEqual && operation < Operation::SystemCall; }
    bool is_branch() const { return operation >= Operation::BranchEqual && operation < Operation::Jump && !links; }
    bool is_call() const { return links || operation == Operation::Call || operation == Operation::CallRegister; }
    bool is_always() const  // what assemblers call "b"
    {
        return operation == Operation::Jump || (operation == Operation::BranchEqual && first == 0 && second == 0);
    }
    u32 target(u32 address) const;  // of a branch, jump or call that stands at the address
};

Instruction decode(u32 word);

}
