#include "renderer/spirv/optimizer.h"
#include "tests/renderer/spirv/tools.h"

#include <gmock/gmock.h>

#include <optional>

using namespace Vantor;
using testing::HasSubstr;
using testing::Not;
using Words = std::vector<uint32_t>;

// A pixel shader with the constants %a and %b, and an input %varying. What it stores tells which of its parts are left.
static Words shader(const std::string& body, const std::string& declarations = "", const std::string& functions = "")
{
    return assemble(R"(
        OpCapability Shader
        OpMemoryModel Logical GLSL450
        OpEntryPoint Fragment %main "main" %input %90
        OpExecutionMode %main OriginUpperLeft
        OpName %main "main"
        OpDecorate %a SpecId 0
        OpDecorate %b SpecId 2
        OpDecorate %input Flat
        OpDecorate %input Location 0
        OpDecorate %90 Location 0
        %void = OpTypeVoid
        %bool = OpTypeBool
        %uint = OpTypeInt 32 0
        %procedure = OpTypeFunction %void
        %inputPointer = OpTypePointer Input %uint
        %outputPointer = OpTypePointer Output %uint
        %input = OpVariable %inputPointer Input
        %90 = OpVariable %outputPointer Output
        %a = OpSpecConstant %uint 0
        %b = OpSpecConstant %uint 0
        %100 = OpConstant %uint 0
        %101 = OpConstant %uint 1
        %102 = OpConstant %uint 2
        %103 = OpConstant %uint 3
        )" + declarations +
                    R"(
        %main = OpFunction %void None %procedure
        %entry = OpLabel
        %varying = OpLoad %uint %input
        )" + body + "\nOpReturn OpFunctionEnd " +
                    functions);
}

static std::string when(const std::string& condition, const std::string& then, const std::string& otherwise)
{
    return " %condition = " + condition + " OpSelectionMerge %merge None OpBranchConditional %condition %then %else" +
           " %then = OpLabel " + then + " OpBranch %merge %else = OpLabel " + otherwise + " OpBranch %merge %merge = OpLabel ";
}

static std::string store(int number) { return " OpStore %90 %10" + std::to_string(number) + " "; }

static std::string specialize(const Words& module, uint32_t a, uint32_t b, bool optimize = true)
{
    SpirvOptimizer optimizer;
    Words out;
    const SpecConstant constants[] = {{0, {a}}, {1, {9}}, {2, {b}}, {7, {9}}};  // two of them aren't there
    EXPECT_TRUE(isValid(module));
    EXPECT_TRUE(optimizer.parse(module) && optimizer.specialize(constants, out, optimize));
    EXPECT_TRUE(isValid(out)) << disassemble(out);
    return disassemble(out);
}

static std::string storesOf(const std::string& text)
{
    const std::string start = "OpStore %90 %10";
    std::string numbers;
    for (std::size_t place = 0; (place = text.find(start, place)) != text.npos;) numbers += text[place += start.size()];
    return numbers;
}

TEST(Optimizer, ComputesWithIntegersAndTruthValues)
{
    constexpr uint32_t minus7 = uint32_t(-7), lowest = 0x80000000;
    const struct {
        const char* operation;
        uint32_t a, b;
        std::optional<uint32_t> result;
    } cases[] = {
        {"OpIAdd %uint %a %b", minus7, 9, 2},
        {"OpISub %uint %a %b", 2, 9, minus7},
        {"OpIMul %uint %a %b", 0x10001, 0x10003, 0x40003},
        {"OpUDiv %uint %a %b", minus7, 2, 0x7FFFFFFC},
        {"OpSDiv %uint %a %b", minus7, 2, uint32_t(-3)},
        {"OpUDiv %uint %a %b", 1, 0, {}},
        {"OpSDiv %uint %a %b", 1, 0, {}},
        {"OpSDiv %uint %a %b", lowest, uint32_t(-1), {}},
        {"OpShiftRightLogical %uint %a %b", lowest, 36, 0x08000000},
        {"OpShiftRightArithmetic %uint %a %b", lowest, 4, 0xF8000000},
        {"OpShiftLeftLogical %uint %a %b", 3, 31, lowest},
        {"OpBitwiseOr %uint %a %b", 6, 3, 7},
        {"OpBitwiseXor %uint %a %b", 6, 3, 5},
        {"OpBitwiseAnd %uint %a %b", 6, 3, 2},
        {"OpNot %uint %a", 6, 0, minus7},
        {"OpBitcast %uint %a", 6, 0, 6},
        {"OpIAdd %uint %a %varying", 6, 0, {}},
    };
    for (const auto& [operation, a, b, result] : cases) {
        const std::string body = "%result = " + (operation + when("OpIEqual %bool %result %expected", store(1), store(2)));
        const Words module = shader(body, "%expected = OpConstant %uint " + std::to_string(result.value_or(0)));
        EXPECT_EQ(storesOf(specialize(module, a, b)), result ? "1" : "12") << operation;
    }

    // For each pair of operands, 1 stands for true and 2 for false.
    constexpr uint32_t pairs[][2] = {{0, 0}, {0, 1}, {1, 0}, {1, 1}, {minus7, 1}};
    const std::pair<const char*, const char*> conditions[] = {
        {"OpINotEqual %bool %a %b", "21121"},         {"OpUGreaterThan %bool %a %b", "22121"},
        {"OpUGreaterThanEqual %bool %a %b", "12111"}, {"OpULessThan %bool %a %b", "21222"},
        {"OpULessThanEqual %bool %a %b", "11212"},    {"OpSGreaterThan %bool %a %b", "22122"},
        {"OpSGreaterThanEqual %bool %a %b", "12112"}, {"OpSLessThan %bool %a %b", "21221"},
        {"OpSLessThanEqual %bool %a %b", "11211"},    {"OpLogicalEqual %bool %p %q", "12211"},
        {"OpLogicalNotEqual %bool %p %q", "21122"},   {"OpLogicalOr %bool %p %q", "21111"},
        {"OpLogicalAnd %bool %p %q", "22211"},        {"OpLogicalNot %bool %p", "11222"},
        {"OpSelect %bool %p %q %true", "11211"},      {"OpSelect %bool %p %false %q", "21222"},
    };
    for (const auto& [condition, expected] : conditions) {
        const Words module =
            shader("%p = OpINotEqual %bool %a %100 %q = OpINotEqual %bool %b %100" + when(condition, store(1), store(2)),
                   "%true = OpConstantTrue %bool %false = OpConstantFalse %bool");
        std::string found;
        for (const auto& [a, b] : pairs) found += storesOf(specialize(module, a, b));
        EXPECT_EQ(found, expected) << condition;
    }
}

TEST(Optimizer, KeepsOnlyWhatCanRun)
{
    const std::string isOne = "OpIEqual %bool %a %101";
    const auto choice = [](const std::string& selector) {
        return "OpSelectionMerge %end None OpSwitch " + selector + " %default 1 %first 2 %second 5 %second 6 %end " +
               "%first = OpLabel" + store(1) + "OpBranch %second %second = OpLabel" + store(2) + "OpBranch %end " +
               "%default = OpLabel" + store(3) + "OpBranch %end %end = OpLabel";
    };
    const std::string loop =
        "OpBranch %header %header = OpLabel OpLoopMerge %end %continue None OpBranch %body %body = OpLabel" + store(1) +
        "%again = OpIEqual %bool %b %101 OpBranch %continue " +
        "%continue = OpLabel OpBranchConditional %again %header %end %end = OpLabel";
    const struct {
        const char* name;
        std::string body;
        std::vector<const char*> stores;  // for %a from 0 on
    } cases[] = {
        {"a switch that falls through", choice("%a"), {"3", "12", "2", "3", "3", "2", ""}},
        {"a switch on what isn't known", choice("%varying"), {"123"}},
        {"a switch after the last user of the first constant",
         when("OpIEqual %bool %a %100", "", "") + "%number = OpPhi %uint %101 %then %102 %else " + choice("%number"),
         {"12", "2"}},
        {"a phi that keeps both parents",
         when("OpIEqual %bool %varying %101", "", "") + "%number = OpPhi %uint %101 %then %102 %else " + choice("%number"),
         {"123"}},
        {"a loop", when(isOne, loop, store(2)), {"2", "1"}},
        {"a merge block that nothing reaches any more",
         "OpSelectionMerge %end None OpSwitch %varying %inside %inside = OpLabel %isOne = " + isOne +
             " OpSelectionMerge %on None OpBranchConditional %isOne %discard %on %discard = OpLabel OpKill " +
             "%on = OpLabel %sum = OpIAdd %uint %varying %a OpBranch %end %end = OpLabel OpStore %90 %sum" + store(1),
         {"1", ""}},
    };
    for (const auto& [name, body, stores] : cases)
        for (uint32_t a = 0; a < stores.size(); ++a)
            EXPECT_EQ(storesOf(specialize(shader(body), a, 0)), stores[a]) << name << ' ' << a;
}

TEST(Optimizer, RemovesValuesWithTheirLastUser)
{
    const Words module = shader("%70 = OpIMul %uint %varying %varying %71 = OpIAdd %uint %70 %b" +
                                when("OpIEqual %bool %a %101", "OpStore %90 %71", store(2)));
    EXPECT_THAT(specialize(module, 1, 77), AllOf(HasSubstr("%70 ="), HasSubstr(" 77\n"), Not(HasSubstr("OpSelectionMerge"))));
    for (const char* gone : {"%70", "%71", "OpLoad", "OpIEqual", "OpName", "Spec"})
        EXPECT_THAT(specialize(module, 0, 77), Not(HasSubstr(gone)));
    EXPECT_THAT(specialize(module, 0, 77, false), AllOf(HasSubstr("%70 ="), HasSubstr("OpName"), Not(HasSubstr("Spec"))));
}

TEST(Optimizer, KeepsFunctionsWholeAndCallsForWhatTheyDo)
{
    const std::string type = "%function = OpTypeFunction %uint %uint", call = "%result = OpFunctionCall %uint %helper %b";
    const std::string helper =
        "%helper = OpFunction %uint None %function %parameter = OpFunctionParameter %uint %start = OpLabel" + store(3) +
        "OpReturnValue %parameter OpFunctionEnd";
    const std::string isOne = "OpIEqual %bool %a %101";
    EXPECT_THAT(specialize(shader(when(isOne, call, ""), type, helper), 0, 0), Not(HasSubstr("OpFunctionCall")));
    EXPECT_THAT(specialize(shader(call + when(isOne, "OpStore %90 %result", ""), type, helper), 0, 0),
                HasSubstr("OpFunctionCall"));
}

TEST(Optimizer, SaysWhatItRefuses)
{
    const auto header = [](uint32_t version, Words rest = {}) {
        rest.insert(rest.begin(), {0x07230203, version, 0, 4, 0});
        return rest;
    };
    const std::string integer = "%1 = OpTypeInt 32 0 ", start = integer + "%2 = OpSpecConstant %1 0 %3 = OpLabel ";
    const std::string counting =
        "OpBranch %header %header = OpLabel %i = OpPhi %uint %100 %entry %next %header "
        "%next = OpIAdd %uint %i %101 %again = OpULessThan %bool %next %a OpLoopMerge %end %header None "
        "OpBranchConditional %again %header %end %end = OpLabel";
    const std::pair<Words, const char*> cases[] = {
        {header(0x10600), ""},
        {{0x07230203, 0x10000, 0, 4}, "Not enough words in SPIR-V."},
        {Words(5), "Invalid SPIR-V Magic Number on header."},
        {header(0x10601), "Max version for the library is 0x10600."},
        {header(0x10000, {0x00000011}), "Invalid Word Count: 0."},
        {header(0x10000, {0x00030011, 1}), "Invalid Word Count: 3."},
        {header(0x10000, {0x00020013, 4}), "Invalid Result ID: 4."},
        {header(0x10000, {0x00030001, 9, 1}), "Invalid Type ID: 9."},
        {header(0x10000, {0x0003003E, 9, 9}), "Invalid Operand ID: 9."},
        {assemble(start + "%4 = OpNot %1 %9"), "Result 9 is not valid."},
        {assemble(start + "%4 = OpPhi %1 %2 %9"), "Invalid Parent ID: 9."},
        {assemble(start + "OpBranch %2"), "Invalid Operand ID: 2."},
        {assemble(start + "OpSwitch %2 %4 %4 = OpLabel OpReturn"), "Unable to find an OpConstantInt"},
        {shader("", "%flag = OpSpecConstantTrue %bool"), "OpSpecConstantTrue is not supported yet."},
        {shader(counting), "cyclic dependency"},
        {assemble("OpDecorate %1 SpecId 3 " + integer), "Can't patch opCode 21."},
        {assemble("OpDecorate %2 SpecId 3 %1 = OpTypeInt 64 0 %2 = OpSpecConstant %1 0"), "constant 3 differs"},
        {assemble(start + "OpReturn %4 = OpPhi %1 %2 %3"), "Unable to find a label before OpPhi."},
    };
    for (const auto& [module, message] : cases) {
        SpirvOptimizer optimizer;
        Words out;
        const SpecConstant constants[] = {{3, {1}}};
        testing::internal::CaptureStderr();
        const bool works = optimizer.parse(module) && optimizer.specialize(constants, out);
        const std::string said = testing::internal::GetCapturedStderr();
        EXPECT_EQ(works, !*message) << message;
        EXPECT_THAT(said, HasSubstr(message));
        EXPECT_EQ(std::ranges::count(said, '\n'), !works) << said;
    }
}
