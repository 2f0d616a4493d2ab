/*
 * Turns a 32-bit MIPS instruction word into an Instruction with its operation, types, operands and
 * immediate. decode picks a table by the top six bits; the row found there gives the name and
 * operation, and its form tells set_operands which fields of the word to read. Words for the
 * control and floating-point coprocessors go through functions of their own, because their
 * operands follow other rules. What is not handled still yields an Instruction, with the operation
 * Unknown and a name where one is known. The tables are constant and nothing is kept between
 * calls; mnemonic and target work later from the fields that were filled in here.
 */
#include "translator/instruction.h"

#include <algorithm>

namespace N64Zarn {

namespace {

using enum Operation;

// Which fields of the word name the operands.
enum class Form : u8 {
    None,
    ThreeRegisters,
    Signed,
    Unsigned,
    Shift,
    ShiftBy32More,
    ShiftByRegister,
    TwoSources,
    FromHigh,
    FromLow,
    ToHigh,
    ToLow,
    Load,
    Merge,  // a load that keeps a part of the register
    Store,
    LoadFloat,
    StoreFloat,
    Compare,
    CompareLikely,
    CompareZero,
    CompareZeroLikely,
    CallIf,
    CallIfLikely,
    Jump,
    Register,
};

// The defaults make an empty row an unknown instruction. A row with only a name, such as "cache",
// also stays Unknown but can still be shown by name.
struct Row {
    const char* name = "unknown";
    Operation operation = Unknown;
    Form form = Form::None;
    Type type = Type::Register;
};

}

// The position is the value of the top six bits, so gaps must keep their empty rows: lw is 35 and
// stands in row 35. Rows 0, 1, 16, 17 and 18 are empty because decode sends these values
// elsewhere. Instructions that differ only in trapping on overflow, such as addi and addiu, share
// an operation. The immediate of lui is stored unshifted.
constexpr Row primary[64] = {
    {},
    {},
    {"j", Jump, Form::Jump},
    {"jal", Call, Form::Jump},
    {"beq", BranchEqual, Form::Compare},
    {"bne", BranchNotEqual, Form::Compare},
    {"blez", BranchLessEqual, Form::CompareZero},
    {"bgtz", BranchGreater, Form::CompareZero},
    {"addi", Add, Form::Signed, Type::Word},
    {"addiu", Add, Form::Signed, Type::Word},
    {"slti", Less, Form::Signed},
    {"sltiu", LessUnsigned, Form::Signed},
    {"andi", And, Form::Unsigned},
    {"ori", Or, Form::Unsigned},
    {"xori", Xor, Form::Unsigned},
    {"lui", LoadUpper, Form::Signed, Type::Word},
    {},
    {},
    {},
    {},
    {"beql", BranchEqual, Form::CompareLikely},
    {"bnel", BranchNotEqual, Form::CompareLikely},
    {"blezl", BranchLessEqual, Form::CompareZeroLikely},
    {"bgtzl", BranchGreater, Form::CompareZeroLikely},
    {"daddi", Add, Form::Signed, Type::Long},
    {"daddiu", Add, Form::Signed, Type::Long},
    {"ldl", LoadLeft, Form::Merge, Type::Long},
    {"ldr", LoadRight, Form::Merge, Type::Long},
    {},
    {},
    {},
    {},
    {"lb", Load, Form::Load, Type::Byte},
    {"lh", Load, Form::Load, Type::Half},
    {"lwl", LoadLeft, Form::Merge, Type::Word},
    {"lw", Load, Form::Load, Type::Word},
    {"lbu", Load, Form::Load, Type::UnsignedByte},
    {"lhu", Load, Form::Load, Type::UnsignedHalf},
    {"lwr", LoadRight, Form::Merge, Type::Word},
    {"lwu", Load, Form::Load, Type::UnsignedWord},
    {"sb", Store, Form::Store, Type::Byte},
    {"sh", Store, Form::Store, Type::Half},
    {"swl", StoreLeft, Form::Store, Type::Word},
    {"sw", Store, Form::Store, Type::Word},
    {"sdl", StoreLeft, Form::Store, Type::Long},
    {"sdr", StoreRight, Form::Store, Type::Long},
    {"swr", StoreRight, Form::Store, Type::Word},
    {"cache"},
    {"ll"},
    {"lwc1", Load, Form::LoadFloat, Type::Single},
    {"lwc2"},
    {"pref"},
    {"lld"},
    {"ldc1", Load, Form::LoadFloat, Type::Double},
    {"ldc2"},
    {"ld", Load, Form::Load, Type::Long},
    {"sc"},
    {"swc1", Store, Form::StoreFloat, Type::Single},
    {"swc2"},
    {},
    {"scd"},
    {"sdc1", Store, Form::StoreFloat, Type::Double},
    {"sdc2"},
    {"sd", Store, Form::Store, Type::Long},
};

// Indexed by the low six bits when the top six are zero. Moves to and from the high and low
// product are written as Or, since their second operand is register 0 and x | 0 is a copy.
constexpr Row special[64] = {
    {"sll", ShiftLeft, Form::Shift, Type::Word},
    {},
    {"srl", ShiftRight, Form::Shift, Type::Word},
    {"sra", ShiftRightSigned, Form::Shift, Type::Word},
    {"sllv", ShiftLeft, Form::ShiftByRegister, Type::Word},
    {},
    {"srlv", ShiftRight, Form::ShiftByRegister, Type::Word},
    {"srav", ShiftRightSigned, Form::ShiftByRegister, Type::Word},
    {"jr", JumpRegister, Form::Register},
    {"jalr", CallRegister, Form::Register},
    {"movz"},
    {"movn"},
    {"syscall", SystemCall},
    {"break", Break},
    {},
    {"sync"},
    {"mfhi", Or, Form::FromHigh},
    {"mthi", Or, Form::ToHigh},
    {"mflo", Or, Form::FromLow},
    {"mtlo", Or, Form::ToLow},
    {"dsllv", ShiftLeft, Form::ShiftByRegister, Type::Long},
    {},
    {"dsrlv", ShiftRight, Form::ShiftByRegister, Type::Long},
    {"dsrav", ShiftRightSigned, Form::ShiftByRegister, Type::Long},
    {"mult", Multiply, Form::TwoSources, Type::Word},
    {"multu", MultiplyUnsigned, Form::TwoSources, Type::Word},
    {"div", Divide, Form::TwoSources, Type::Word},
    {"divu", DivideUnsigned, Form::TwoSources, Type::Word},
    {"dmult", Multiply, Form::TwoSources, Type::Long},
    {"dmultu", MultiplyUnsigned, Form::TwoSources, Type::Long},
    {"ddiv", Divide, Form::TwoSources, Type::Long},
    {"ddivu", DivideUnsigned, Form::TwoSources, Type::Long},
    {"add", Add, Form::ThreeRegisters, Type::Word},
    {"addu", Add, Form::ThreeRegisters, Type::Word},
    {"sub", Subtract, Form::ThreeRegisters, Type::Word},
    {"subu", Subtract, Form::ThreeRegisters, Type::Word},
    {"and", And, Form::ThreeRegisters},
    {"or", Or, Form::ThreeRegisters},
    {"xor", Xor, Form::ThreeRegisters},
    {"nor", Nor, Form::ThreeRegisters},
    {},
    {},
    {"slt", Less, Form::ThreeRegisters},
    {"sltu", LessUnsigned, Form::ThreeRegisters},
    {"dadd", Add, Form::ThreeRegisters, Type::Long},
    {"daddu", Add, Form::ThreeRegisters, Type::Long},
    {"dsub", Subtract, Form::ThreeRegisters, Type::Long},
    {"dsubu", Subtract, Form::ThreeRegisters, Type::Long},
    {"tge"},
    {"tgeu"},
    {"tlt"},
    {"tltu"},
    {"teq"},
    {},
    {"tne"},
    {},
    {"dsll", ShiftLeft, Form::Shift, Type::Long},
    {},
    {"dsrl", ShiftRight, Form::Shift, Type::Long},
    {"dsra", ShiftRightSigned, Form::Shift, Type::Long},
    {"dsll32", ShiftLeft, Form::ShiftBy32More, Type::Long},
    {},
    {"dsrl32", ShiftRight, Form::ShiftBy32More, Type::Long},
    {"dsra32", ShiftRightSigned, Form::ShiftBy32More, Type::Long},
};

// Indexed by bits 16 to 20, which name a register in other instructions. Only the first 20 rows
// are written out; the remaining 12 take the defaults of Row and so are unknown.
constexpr Row compare_zero[32] = {
    {"bltz", BranchLess, Form::CompareZero},
    {"bgez", BranchGreaterEqual, Form::CompareZero},
    {"bltzl", BranchLess, Form::CompareZeroLikely},
    {"bgezl", BranchGreaterEqual, Form::CompareZeroLikely},
    {},
    {},
    {},
    {},
    {"tgei"},
    {"tgeiu"},
    {"tlti"},
    {"tltiu"},
    {"teqi"},
    {},
    {"tnei"},
    {},
    {"bltzal", BranchLess, Form::CallIf},
    {"bgezal", BranchGreaterEqual, Form::CallIf},
    {"bltzall", BranchLess, Form::CallIfLikely},
    {"bgezall", BranchGreaterEqual, Form::CallIfLikely},
};

// The signalling and unordered compares act as the plain ones.
constexpr Row float_operations[64] = {
    {"add", AddFloat},
    {"sub", SubtractFloat},
    {"mul", MultiplyFloat},
    {"div", DivideFloat},
    {"sqrt", SquareRoot},
    {"abs", Absolute},
    {"mov", MoveFloat},
    {"neg", Negate},
    {"round.l"},
    {"trunc.l"},
    {"ceil.l"},
    {"floor.l"},
    {"round.w", Round},
    {"trunc.w", Truncate},
    {"ceil.w", Ceiling},
    {"floor.w", Floor},
    {},
    {},
    {},
    {},
    {},
    {},
    {},
    {},
    {},
    {},
    {},
    {},
    {},
    {},
    {},
    {},
    {"cvt.s", Convert},
    {"cvt.d", Convert},
    {},
    {},
    {"cvt.w", Convert},
    {"cvt.l", Convert},
    {},
    {},
    {},
    {},
    {},
    {},
    {},
    {},
    {},
    {},
    {"c.f", NeverFloat},
    {"c.un", NeverFloat},
    {"c.eq", EqualFloat},
    {"c.ueq", EqualFloat},
    {"c.olt", LessFloat},
    {"c.ult", LessFloat},
    {"c.ole", LessEqualFloat},
    {"c.ule", LessEqualFloat},
    {"c.sf", NeverFloat},
    {"c.ngle", NeverFloat},
    {"c.seq", EqualFloat},
    {"c.ngl", EqualFloat},
    {"c.lt", LessFloat},
    {"c.nge", LessFloat},
    {"c.le", LessEqualFloat},
    {"c.ngt", LessEqualFloat},
};

// A word in an odd register has a place of its own; everything else lies in the register's cell.
static u8 float_register(u32 number, Type type)
{
    const bool is_word = type == Type::Word || type == Type::Single;
    // Register 5 gives 67 + 2 = 69 as a Word or Single, but 32 + 5 = 37 as a Long or Double.
    // Register 31 as a word gives 82, the last number below register_count.
    return u8(is_word && number % 2 ? odd_float + number / 2 : float_cell + number);
}

// The word, the operation and the type must be set before this is called: is_always reads the
// operation, and float_register needs the type. Fields that the form does not mention keep their
// defaults.
static void set_operands(Instruction& in, Form form)
{
    const u8 rs = in.word >> 21 & 31, rt = in.word >> 16 & 31, rd = in.word >> 11 & 31;
    const s32 shift = in.word >> 6 & 31;
    // The low half with its sign, so 0xFFFC becomes -4.
    const s32 value = s16(in.word);
    const auto set = [&](u8 output, u8 first, u8 second) { in.output = output, in.first = first, in.second = second; };
    const auto set_immediate = [&](s32 immediate) { in.has_immediate = true, in.immediate = immediate; };
    const auto branch = [&](u8 second, bool likely, bool links = false) {
        set(0, rs, second);
        // The offset counts instructions from the delay slot, hence the extra 4: 3 gives 16 bytes,
        // and -1 gives 0, a branch to itself. has_immediate stays false, because the second
        // register is still what is compared.
        in.immediate = 4 + 4 * value;
        // A likely branch that is always taken always runs its slot, so it is treated as a plain
        // one. is_always looks at both registers, which is why they are set first.
        in.likely = likely && !in.is_always();
        // This changes the kind from Branch to Call, while the operation still tells the
        // condition.
        in.links = links;
    };
    switch (form) {
    case Form::None: break;
    case Form::ThreeRegisters: set(rd, rs, rt); break;
    case Form::Signed: set(rt, rs, 0), set_immediate(value); break;
    // The cast takes the sign away again, as the logical operations extend with zeros: 0xFFFF
    // becomes 65535 here and -1 in the signed form.
    case Form::Unsigned: set(rt, rs, 0), set_immediate(u16(value)); break;
    case Form::Shift: set(rd, rt, 0), set_immediate(shift); break;
    // The field has only five bits, so these instructions reach the distances 32 to 63: a field of
    // 4 shifts by 36.
    case Form::ShiftBy32More: set(rd, rt, 0), set_immediate(shift + 32); break;
    // The value comes from rt and the distance from rs, so the order is the reverse of the other
    // three-register forms.
    case Form::ShiftByRegister: set(rd, rt, rs); break;
    // Only the low result is named as output. That the high one is written as well follows from
    // Kind::Product.
    case Form::TwoSources: set(low_product, rs, rt); break;
    case Form::FromHigh: set(rd, high_product, 0); break;
    case Form::FromLow: set(rd, low_product, 0); break;
    case Form::ToHigh: set(high_product, rs, 0); break;
    case Form::ToLow: set(low_product, rs, 0); break;
    case Form::Load: set(rt, rs, 0), set_immediate(value); break;
    // The old value of rt is read too, since a part of it survives. The second register is
    // therefore taken, and the offset is stored without has_immediate.
    case Form::Merge: set(rt, rs, rt), in.immediate = value; break;
    // Nothing is written to a register: first is the base address and second the value to be
    // stored.
    case Form::Store: set(0, rs, rt), in.immediate = value; break;
    case Form::LoadFloat: set(float_register(rt, in.type), rs, 0), set_immediate(value); break;
    case Form::StoreFloat: set(0, rs, float_register(rt, in.type)), in.immediate = value; break;
    case Form::Compare: branch(rt, false); break;
    case Form::CompareLikely: branch(rt, true); break;
    case Form::CompareZero: branch(0, false); break;
    case Form::CompareZeroLikely: branch(0, true); break;
    case Form::CallIf: branch(0, false, true); break;
    case Form::CallIfLikely: branch(0, true, true); break;
    // The left shift drops the opcode and the right shift leaves the 26-bit field times four.
    // 0x0C000400 gives 0x1000. target adds the upper four bits.
    case Form::Jump: in.immediate = s32(in.word << 6 >> 4); break;
    // Just the register that holds the target is recorded. For jalr, the register that receives
    // the return address can only be found in the word.
    case Form::Register: set(0, rs, 0); break;
    }
}

static Instruction decode_row(u32 word, const Row& row)
{
    // Type and source are the same here, as no row of these tables converts. Both are in place
    // before the operands are set.
    Instruction in{row.name, word, row.operation, row.type, row.type};
    set_operands(in, row.form);
    return in;
}

// What moves a value to or from a coprocessor, or branches on it. Null for its other instructions.
static const char* coprocessor_name(u32 word)
{
    constexpr const char* moves[3][8] = {{"mfc0", "dmfc0", "cfc0", nullptr, "mtc0", "dmtc0", "ctc0"},
                                         {"mfc1", "dmfc1", "cfc1", nullptr, "mtc1", "dmtc1", "ctc1"},
                                         {"mfc2", "dmfc2", "cfc2", nullptr, "mtc2", "dmtc2", "ctc2"}};
    constexpr const char* branches[3][4] = {
        {"bc0f", "bc0t", "bc0fl", "bc0tl"}, {"bc1f", "bc1t", "bc1fl", "bc1tl"}, {"bc2f", "bc2t", "bc2fl", "bc2tl"}};
    // The unit is the low two bits of the opcode, so 16, 17 and 18 give 0, 1 and 2. Opcode 19
    // would index past the three rows and must not get here. Moves without a name, including the
    // eighth one that is not written out, are null.
    const u32 unit = word >> 26 & 3, field = word >> 21 & 31;
    return field < 8 ? moves[unit][field] : field == 8 ? branches[unit][word >> 16 & 3] : nullptr;
}

static Instruction decode_unhandled(u32 word, const char* otherwise)
{
    const char* const name = coprocessor_name(word);
    return {name ? name : otherwise, word, Unknown, {}, {}};
}

// rt is the output of mfc0 but the input of mtc0. The number of the control register is not
// examined; it remains in the word. From field 16 on, the low six bits select the instruction
// instead.
static Instruction decode_control(u32 word)
{
    const u8 rt = word >> 16 & 31;
    const u32 field = word >> 21 & 31;
    if (field == 0) return {"mfc0", word, ReadStatus, Type::Word, Type::Word, rt};
    if (field == 4) return {"mtc0", word, WriteStatus, Type::Word, Type::Word, 0, rt};
    if (field < 16) return decode_unhandled(word, "unknown");
    switch (word & 63) {
    case 1: return {"tlbr", word, Unknown, {}, {}};
    case 2: return {"tlbwi", word, Unknown, {}, {}};
    case 6: return {"tlbwr", word, Unknown, {}, {}};
    case 8: return {"tlbp", word, Unknown, {}, {}};
    case 24: return {"eret", word, Unknown, {}, {}};
    }
    return {"unknown", word, Unknown, {}, {}};
}

static bool is_among(Operation operation, std::initializer_list<Operation> operations)
{
    return std::ranges::count(operations, operation) > 0;
}

static Instruction decode_arithmetic(u32 word, Type source)
{
    const Row& row = float_operations[word & 63];
    const bool from_integer = source == Type::Word || source == Type::Long;
    Instruction in{row.name, word, row.operation, source, source};
    if (row.operation == Convert) {
        constexpr Type results[] = {Type::Single, Type::Double, {}, {}, Type::Word, Type::Long};
        // The low three bits of the four conversions are 0, 1, 4 and 5, so the two empty places
        // are not reached. cvt.d on a single has the source Single and the type Double.
        in.type = results[word & 7];
        const bool to_integer = in.type == Type::Word || in.type == Type::Long;
        // A conversion to the same type, or between the two integer types, does not exist. Other
        // operations on integer formats are refused just below.
        if (in.type == source || (from_integer && to_integer)) in.operation = Unknown;
    } else if (from_integer) in.operation = Unknown;
    // Has to come before the output is placed, because a Word in an odd register lies elsewhere
    // than a Single.
    if (is_among(row.operation, {Truncate, Round, Ceiling, Floor})) in.type = Type::Word;

    const u32 fd = word >> 6 & 31, fs = word >> 11 & 31, ft = word >> 16 & 31;
    const bool compares = kind_of(row.operation) == Kind::FloatCompare;
    const bool combines = is_among(row.operation, {AddFloat, SubtractFloat, MultiplyFloat, DivideFloat});
    // Arithmetic on a single register always uses the register's own cell.
    const auto place = [](u32 number, Type type) {
        // Unlike in loads and moves, a Single is not sent to the separate places for odd
        // registers: add.s to register 5 writes 37, while cvt.w to it writes 69.
        return type == Type::Word ? float_register(number, type) : u8(float_cell + number);
    };
    in.output = compares ? u8(float_condition) : place(fd, in.type);
    in.first = place(fs, source);
    // Operations with one operand leave this at 0. For square roots and the like, the field says
    // nothing about a register.
    in.second = combines || compares ? place(ft, source) : 0;
    return in;
}

static Instruction decode_float(u32 word)
{
    const u8 rt = word >> 16 & 31;
    const u32 fs = word >> 11 & 31;
    switch (word >> 21 & 31) {
    // Moving a word from an odd register reads its separate place, while the 64-bit move below
    // reads the whole cell.
    case 0: return {"mfc1", word, MoveFromFloat, Type::Word, Type::Word, rt, float_register(fs, Type::Word)};
    case 1: return {"dmfc1", word, MoveFromFloat, Type::Long, Type::Long, rt, float_register(fs, Type::Long)};
    case 2: return {"cfc1", word, ReadFloatControl, Type::Word, Type::Word, rt};
    case 4: return {"mtc1", word, MoveToFloat, Type::Word, Type::Word, float_register(fs, Type::Word), rt};
    case 5: return {"dmtc1", word, MoveToFloat, Type::Long, Type::Long, float_register(fs, Type::Long), rt};
    case 6: return {"ctc1", word, WriteFloatControl, Type::Word, Type::Word, 0, rt};
    case 8: {
        // The condition is compared with register 0, which reads as zero. Bit 0 of the field set
        // means a branch when the condition holds, thus BranchNotEqual.
        Instruction in{coprocessor_name(word), word, rt & 1 ? BranchNotEqual : BranchEqual, Type::Word, Type::Word, 0,
                       float_condition};
        in.immediate = 4 + 4 * s16(word);
        // Bit 1 marks the likely variants. No test for is_always is needed, since the first
        // register is the condition and never 0.
        in.likely = rt & 2;
        return in;
    }
    case 16: return decode_arithmetic(word, Type::Single);
    case 17: return decode_arithmetic(word, Type::Double);
    case 20: return decode_arithmetic(word, Type::Word);
    case 21: return decode_arithmetic(word, Type::Long);
    }
    return {"unknown", word, Unknown, {}, {}};
}

Instruction decode(u32 word)
{
    // By the table, this word would be a shift of register 0 into itself. Other shifts into
    // register 0 are not caught and stay ShiftLeft with the output 0.
    if (word == 0) return {"nop", word, Nothing, {}, {}};
    switch (word >> 26) {
    case 0: return decode_row(word, special[word & 63]);
    case 1: return decode_row(word, compare_zero[word >> 16 & 31]);
    case 16: return decode_control(word);
    case 17: return decode_float(word);
    case 18: return decode_unhandled(word, "c2");
    default: return decode_row(word, primary[word >> 26]);
    }
}

std::string Instruction::mnemonic() const
{
    constexpr const char* formats[] = {".s", ".d", "", "", ".w", ".l"};
    // For moves and branches the field is below 16 and the unsigned subtraction wraps to a huge
    // number, which fails the size test on the next line. Field 20 gives 4, so a cvt.s from a word
    // is shown as "cvt.s.w".
    const u32 format = (word >> 21 & 31) - 16;
    const bool has_format = word >> 26 == 17 && format < std::size(formats) && std::string_view(name) != Row().name;
    return std::string(name) + (has_format ? formats[format] : "");
}

u32 Instruction::target(u32 address) const
{
    const bool is_absolute = operation == Jump || operation == Call;
    // An absolute jump keeps the upper four bits of its delay slot's address, not of its own: at
    // 0x8FFFFFFC they come from 0x90000000. For a branch, a negative distance works through
    // unsigned wraparound. Jumps and calls through a register have the immediate 0, so the result
    // would only be the address itself.
    return is_absolute ? ((address + 4) & 0xF0000000) | u32(immediate) : address + u32(immediate);
}

}
