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
    BranchEqual,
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

enum class Kind : u8 {
    Unknown,
    Nothing,
    Integer,
    Product,  // has two results, the high and the low one
    Load,
    Store,
    Transfer,  // between a general register and a floating-point one
    Float,
    FloatCompare,
    Control,  // reads or writes a control register
    Branch,
    Jump,
    Call,
    Trap,
};

constexpr Kind kind_of(Operation operation)
{
    using enum Operation;
    switch (operation) {
    case Nothing: return Kind::Nothing;
    case Add:
    case Subtract:
    case And:
    case Or:
    case Xor:
    case Nor:
    case Less:
    case LessUnsigned:
    case ShiftLeft:
    case ShiftRight:
    case ShiftRightSigned:
    case LoadUpper: return Kind::Integer;
    case Multiply:
    case MultiplyUnsigned:
    case Divide:
    case DivideUnsigned: return Kind::Product;
    case Load:
    case LoadLeft:
    case LoadRight: return Kind::Load;
    case Store:
    case StoreLeft:
    case StoreRight: return Kind::Store;
    case MoveToFloat:
    case MoveFromFloat: return Kind::Transfer;
    case AddFloat:
    case SubtractFloat:
    case MultiplyFloat:
    case DivideFloat:
    case SquareRoot:
    case Absolute:
    case Negate:
    case MoveFloat:
    case Convert:
    case Truncate:
    case Round:
    case Ceiling:
    case Floor: return Kind::Float;
    case EqualFloat:
    case LessFloat:
    case LessEqualFloat:
    case NeverFloat: return Kind::FloatCompare;
    case ReadStatus:
    case WriteStatus:
    case ReadFloatControl:
    case WriteFloatControl: return Kind::Control;
    case BranchEqual:
    case BranchNotEqual:
    case BranchLess:
    case BranchLessEqual:
    case BranchGreater:
    case BranchGreaterEqual: return Kind::Branch;
    case Jump:
    case JumpRegister: return Kind::Jump;
    case Call:
    case CallRegister: return Kind::Call;
    case SystemCall:
    case Break: return Kind::Trap;
    case Unknown: break;
    }
    return Kind::Unknown;
}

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

    Kind kind() const { return links ? Kind::Call : kind_of(operation); }
    bool is_load() const { return kind() == Kind::Load; }
    bool is_store() const { return kind() == Kind::Store; }
    bool is_branch() const { return kind() == Kind::Branch; }
    bool is_call() const { return kind() == Kind::Call; }
    bool is_return() const { return operation == Operation::JumpRegister && first == return_address; }
    bool has_delay_slot() const { return is_branch() || is_call() || kind() == Kind::Jump; }
    bool calls_out() const { return is_call() || kind() == Kind::Control; }  // other code runs and sees all registers
    bool is_always() const                                                   // what assemblers call "b"
    {
        return operation == Operation::Jump || (operation == Operation::BranchEqual && first == 0 && second == 0);
    }
    u32 target(u32 address) const;  // of a branch, jump or call that stands at the address
    std::string mnemonic() const;   // the name, with the format of a floating-point operation
};

Instruction decode(u32 word);

}
