#include "translator/live_generator.h"

#include "tests/console.h"

#include <gmock/gmock.h>

#include <optional>
#include <random>

namespace {

using namespace N64Zarn;
using testing::ExitedWithCode;

constexpr u32 jal = 0x0C000000, jr_ra = 0x03E00008, nop = 0, add_one = 0x24420001 /* addiu v0, v0, 1 */;
constexpr u32 code_address = 0x80100000;

constexpr u32 jal_to(u32 address) { return jal | (address >> 2 & 0x3FFFFFF); }

// A mod with one section. Its functions lie one behind the other.
class TranslatedMod : public Console {
protected:
    TranslationContext mod;
    LiveGeneratorInputs inputs;

    void SetUp() override
    {
        Console::SetUp();
        mod.sections.push_back({0, code_address, 0x1000, {}, true});
        mod.rom.resize(0x1000);
    }

    void add_function(const std::vector<u32>& words)
    {
        const u32 address = mod.functions.empty() ? code_address : mod.functions.back().end();
        mod.functions_by_address[address].push_back(mod.functions.size());
        FunctionInfo function{address, address - code_address, {}, "func_" + std::to_string(mod.functions.size()), 0};
        for (const u32 word : words) function.words.push_back(__builtin_bswap32(word));
        mod.functions.push_back(function);
    }

    void relocate(u32 instruction, RelocationType type, u16 section, u32 offset, u32 symbol, bool is_reference)
    {
        mod.sections[0].relocations.push_back({code_address + 4 * instruction, offset, symbol, section, type, is_reference});
    }

    LiveGeneratorOutput translate()
    {
        LiveGenerator generator(mod.functions.size(), inputs);
        for (std::size_t i = 0; i < mod.functions.size(); ++i)
            if (!translate_function_live(generator, mod, i)) return {};
        return generator.finish();
    }

    s32 run(HostFunction* function)
    {
        cpu->r[reg::v0] = 0;
        function(memory, cpu);
        return s32(cpu->r[reg::v0]);
    }
};

template <int value> void append(u8*, zarn_context* cpu) { cpu->r[reg::v0] = cpu->r[reg::v0] * 10 + value; }

}

TEST_F(TranslatedMod, CallsWhatIsBound)
{
    inputs.base_event_index = 40;
    inputs.trigger_event = [](u8*, zarn_context* cpu, u32 event) { cpu->r[reg::v0] = cpu->r[reg::v0] * 100 + event; };
    add_function({jal, nop, jal, nop, jal, nop, jal_to(code_address + 40), nop, jr_ra, nop});
    add_function({jr_ra, add_one});
    relocate(0, RelocationType::Jump, 2, 0x40, 0, true);
    relocate(2, RelocationType::Jump, import_section, 0, 5, true);
    relocate(4, RelocationType::Jump, event_section, 0, 3, true);
    auto output = translate();
    ASSERT_TRUE(output.good);

    ASSERT_EQ(output.reference_call_count(), 1);
    EXPECT_EQ(output.reference_call_details(0).section, 2);
    EXPECT_EQ(output.reference_call_details(0).section_offset, 0x40);
    EXPECT_EXIT(run(output.functions[0]), ExitedWithCode(1), "func_0 called section 2, offset 0x40, which is not bound");
    output.bind_reference_call(0, append<7>);
    EXPECT_EXIT(run(output.functions[0]), ExitedWithCode(1), "func_0 called import 5, which is not bound");
    output.bind_import_calls(5, append<8>);
    output.bind_import_calls(6, append<9>);
    EXPECT_EQ(run(output.functions[0]), 7843 + 1);

    const BoundCallStub stub([](u8*, zarn_context* cpu, u64 value) { cpu->r[reg::v0] = value; }, 123);
    EXPECT_EQ(run(stub.entry()), 123);
}

// Whether a function is called from outside or by another one, and whichever way it is left.
TEST_F(TranslatedMod, RunsItsHooks)
{
    inputs.run_hook = [](u8*, zarn_context* cpu, u64 slot) { cpu->r[reg::v0] = cpu->r[reg::v0] * 10 + slot; };
    inputs.entry_hooks = {{1, 7}, {2, 5}};
    inputs.return_hooks = {{1, 8}};
    add_function({jal_to(code_address + 16), nop, jr_ra, nop});
    add_function({0x08040008 /* j func_2 */, add_one, nop, nop});
    add_function({jr_ra, add_one});
    const auto output = translate();
    EXPECT_EQ(run(output.functions[0]), 868);
    EXPECT_EQ(run(output.functions[1]), 868);
    EXPECT_EQ(run(output.functions[2]), 6);
}

TEST_F(TranslatedMod, LeavesOutStubsAndTellsWhatIsCalled)
{
    add_function({jal_to(code_address + 16), nop, jr_ra, nop});
    add_function({0x0000000C /* syscall */});
    mod.functions[1].stubbed = mod.trace_mode = true;
    const auto output = translate();
    ASSERT_TRUE(output.good);
    testing::internal::CaptureStderr();
    EXPECT_EQ(run(output.functions[0]), 0);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "func_0\nfunc_1\n");
}

// A mod only learns where its sections lie when it is loaded.
TEST_F(TranslatedMod, FollowsItsSections)
{
    s32 places[] = {s32(code_address), 0};
    inputs.local_section_addresses = places;
    mod.sections.push_back({0, 0x80200000, 0x100, {}, true});
    add_function({0x3C088020 /* lui t0, 0x8020 */, 0x8D02FFFC /* lw v0, -4(t0) */, 0x34090005 /* li t1, 5 */, jr_ra,
                  0x2508FFFC /* addiu t0, t0, -4 */});
    relocate(0, RelocationType::High, 1, 0x8004, 0, false);
    relocate(1, RelocationType::Low, 1, 0x8004, 0, false);
    relocate(2, RelocationType::None, 1, 0x8004, 0, false);
    relocate(4, RelocationType::Low, 1, 0x8004, 0, false);
    const auto output = translate();
    for (const u32 address : {free_memory, free_memory + 0xFFF0}) {
        places[1] = s32(address);
        *Ptr<u32>(address + 0x8004) = address;
        EXPECT_EQ(u32(run(output.functions[0])), address);
        EXPECT_EQ(u32(cpu->r[reg::t0]), address + 0x8004);
        EXPECT_EQ(cpu->r[reg::t1], 5);
    }
    places[0] = s32(free_memory), places[1] = 0;
    mod.bss_to_data_section[1] = 0;
    EXPECT_EQ(u32(run(translate().functions[0])), free_memory) << "counted from the other section";
}

TEST_F(TranslatedMod, JumpsThroughItsTables)
{
    const s32 places[] = {s32(free_memory)};
    inputs.local_section_addresses = places;
    add_function({0x00044080 /* sll t0, a0, 2 */, 0x3C098010 /* lui t1, 0x8010 */, 0x01094821 /* addu t1, t0, t1 */,
                  0x8D290100 /* lw t1, 0x100(t1) */, 0x01200008 /* jr t1 */, nop, add_one,
                  0x04800003 /* bltz a0, to the end, which never happens */, nop, jr_ra, add_one});
    relocate(1, RelocationType::High, 0, 0x100, 0, false);
    relocate(3, RelocationType::Low, 0, 0x100, 0, false);
    for (u32 offset = 0x100; const u32 entry : {24, 44 /* an impossible case */, 36, 36}) {
        const u32 address = code_address + entry;
        for (u32 i = 0; i < 4; ++i) mod.rom[offset + i] = u8(address >> (24 - 8 * i));
        *Ptr<u32>(free_memory + offset) = free_memory + entry;
        offset += 4;
    }
    const auto output = translate();
    const auto run_case = [&](u32 number) {
        cpu->r[reg::a0] = number;
        return run(output.functions[0]);
    };
    EXPECT_EQ(run_case(0), 2);
    EXPECT_EQ(run_case(2), 1);
    EXPECT_EQ(run_case(3), 1);
    EXPECT_EXIT((join_outputs(), run_case(4)), ExitedWithCode(1),
                "Switch-case out of bounds in func_0 at 0x80100010 for jump table at 0x80100100");
}

TEST_F(TranslatedMod, TellsWhereItLeavesAFunction)
{
    constexpr u32 elsewhere = 0x80200000;
    add_function({0x14400005 /* bnez v0, func_1 */, nop, 0x10000003 /* b func_1 */, nop, nop, nop});
    add_function({jal_to(elsewhere), nop, 0x03200008 /* jr t9 */, nop});
    for (u16 section = 1; section < 3; ++section) {
        mod.sections.push_back({0, elsewhere, 8, {}});
        mod.functions_by_address[elsewhere].push_back(mod.functions.size());
        mod.functions.push_back({elsewhere, 0, {__builtin_bswap32(jr_ra), nop}, "twin", section});
    }
    testing::internal::CaptureStderr();
    EXPECT_TRUE(translate().good);
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "Tail call in func_0 to 0x80100018\n"
              "[Info] Tail call in func_0 to 0x80100018\n"
              "[Info] Ambiguous jal target 0x80200000 in function func_1, falling back to function lookup\n"
              "[Info] Indirect tail call in func_1\n");
}

// The console's processor would stop there, and ours does what C++ of the game does.
TEST_F(TranslatedMod, GivesTheLowestWordForFloatsThatAreTooLarge)
{
    constexpr u32 from_single = 0x46001000, from_double = 0x46201000, move_to_v0 = 0x44020000;
    for (const u32 operation : {12 /* round.w */, 13 /* trunc.w */, 14 /* ceil.w */, 15 /* floor.w */, 36 /* cvt.w */})
        for (const u32 type : {from_single, from_double}) add_function({type | operation, move_to_v0, jr_ra, nop});
    const auto output = translate();
    for (const f64 value : {3e9, -3e9, 1e10, -1e30, 1e30, std::numeric_limits<f64>::quiet_NaN()})
        for (std::size_t i = 0; i < output.functions.size(); ++i) {
            cpu->f[2] = i % 2 ? std::bit_cast<u64>(value) : std::bit_cast<u32>(f32(value));
            EXPECT_EQ(run(output.functions[i]), std::numeric_limits<s32>::min()) << value << ' ' << i;
        }
}

TEST_F(TranslatedMod, FindsWhatIsNoNumberNeitherEqualNorLess)
{
    constexpr u32 compare_f2_with_f4 = 0x46041000, set_v0 = 0x24020000;
    for (const u32 condition : {0x32 /* c.eq.s */, 0x3C /* c.lt.s */, 0x3E /* c.le.s */})
        add_function({compare_f2_with_f4 | condition, set_v0 | 1, 0x45010002 /* bc1t */, nop, set_v0, jr_ra, nop});
    const auto output = translate();
    constexpr f32 no_number = std::numeric_limits<f32>::quiet_NaN();
    const struct {
        f32 first, second;
        s32 equal, less, less_or_equal;
    } cases[] = {
        {1, 1, 1, 0, 1}, {1, 2, 0, 1, 1}, {no_number, 1, 0, 0, 0}, {1, no_number, 0, 0, 0}, {no_number, no_number, 0, 0, 0}};
    for (const auto& [first, second, equal, less, less_or_equal] : cases) {
        cpu->f[2] = std::bit_cast<u32>(first);
        cpu->f[4] = std::bit_cast<u32>(second);
        EXPECT_EQ(run(output.functions[0]), equal) << first << ' ' << second;
        EXPECT_EQ(run(output.functions[1]), less) << first << ' ' << second;
        EXPECT_EQ(run(output.functions[2]), less_or_equal) << first << ' ' << second;
    }
}

// Game threads end by an exception, which passes through translated code.
TEST_F(TranslatedMod, LetsExceptionsPass)
{
    add_function({jal, nop, jr_ra, nop});
    relocate(0, RelocationType::Jump, import_section, 0, 0, true);
    auto output = translate();
    output.bind_import_calls(0, [](u8*, zarn_context*) { throw 5; });
    EXPECT_THROW(run(output.functions[0]), int);
}

TEST_F(TranslatedMod, EndsTheProgramForWhatCantGoOn)
{
    const struct {
        std::vector<u32> words;
        const char* message;
        std::optional<RelocationInfo> relocation{};
    } faults[] = {
        {{add_one}, "func_0 ran past its end"},
        {{}, "func_0 ran past its end"},
        {{0x0000000C /* syscall */}, "func_0 made a system call at 0x80100000"},
        {{0x0000000D /* break */}, "Encountered break at original vram 0x80100000"},
        {{0x1040FFF0 /* beqz v0 */, nop, jr_ra, nop}, "Unhandled branch in func_0 at 0x80100000 to 0x800FFFC4"},
        {{0x3C020000 /* lui v0 */, jr_ra, nop},
         "func_0 took the address of an imported function or event, which has none",
         RelocationInfo{code_address, 0, 0, import_section, RelocationType::High, true}},
        {{add_one, jr_ra, nop},
         "func_0 took the address of an imported function or event, which has none",
         RelocationInfo{code_address, 0, 0, event_section, RelocationType::Low, true}},
    };
    for (const auto& [words, message, relocation] : faults) {
        mod.functions.clear();
        mod.functions_by_address.clear();
        mod.sections[0].relocations.clear();
        if (relocation) mod.sections[0].relocations.push_back(*relocation);
        add_function(words);
        add_function({jr_ra, nop});
        const auto output = translate();
        ASSERT_TRUE(output.good) << message;
        EXPECT_EXIT((join_outputs(), run(output.functions[0])), ExitedWithCode(1), message);
    }
}

// Whatever the words and relocations are, the game's code becomes some code, and a mod's is refused or translated.
TEST_F(TranslatedMod, SurvivesAnyCode)
{
    inputs.yield = append<1>;
    std::minstd_rand random(1);
    const auto any = [&](u32 count) { return u32(random() >> 8) % count; };
    testing::internal::CaptureStderr();
    for (int i = 0; i < 3000; ++i) {
        mod.functions.clear();
        mod.functions_by_address.clear();
        mod.sections[0].relocations.clear();
        std::vector<u32> words;
        for (u32 length = any(40); length > 0; --length) {
            const u32 branch = 0x10000000 + (any(4) << 26 | any(1 << 10) << 16 | (any(40) - 20) % 0x10000);
            const u32 word = u32(random()) * 2 ^ u32(random()) >> 8;
            words.push_back(any(4) == 0 ? branch : any(3) == 0 ? word & 0x03FFFFFF : word);
            if (any(10) == 0) relocate(u32(words.size()), RelocationType(4 + any(3)), u16(random()), word, word, any(2));
        }
        add_function(words);
        mod.origin = i % 2 ? CodeOrigin::Cartridge : CodeOrigin::Mod;
        EXPECT_TRUE(translate().good || mod.origin == CodeOrigin::Mod) << i;
    }
    testing::internal::GetCapturedStderr();
}

TEST_F(TranslatedMod, RefusesWhatItCantTranslate)
{
    const struct {
        std::vector<u32> words;
        const char* message;
        std::optional<RelocationInfo> relocation{};
    } faults[] = {
        {{0xBC000000, jr_ra, nop}, "Unhandled instruction: cache\n"},
        {{jr_ra, 0x00000034}, "Unhandled instruction: teq\n"},
        {{0x46001009, jr_ra, nop}, "Unhandled instruction: trunc.l.s\n"},
        {{0x41000001, nop, jr_ra, nop}, "Unhandled instruction: bc0f\n"},
        {{0x48020000, jr_ra, nop}, "Unhandled instruction: mfc2\n"},
        {{0x40024800, jr_ra, nop}, "Unhandled cop0 register in mfc0: 9\n"},
        {{0x40824800, jr_ra, nop}, "Unhandled cop0 register in mtc0: 9\n"},
        {{0x44420000, jr_ra, nop}, "Invalid FP control register for cfc1: 0\n"},
        {{0x44C20000, jr_ra, nop}, "Invalid FP control register for ctc1: 0\n"},
        {{0x01004009, nop, jr_ra, nop}, "Invalid return address reg for jalr: f8\n"},
        {{jal_to(0x80300000), nop, jr_ra, nop}, "No function found for jal target: 0x80300000\n"},
        {{0x080C0000 /* j 0x80300000 */, nop}, "Unhandled branch in func_0 at 0x80100000 to 0x80300000\n"},
        {{0x10400100, nop}, "Unhandled branch in func_0 at 0x80100000 to 0x80100404\n"},
        {{0x1000FFF0, nop}, "Unhandled branch in func_0 at 0x80100000 to 0x800FFFC4\n"},
        {{0xAFA80012, jr_ra, nop}, "Invalid alignment on offset for sw to stack: 18\nFailed to analyze func_0\n"},
        {{0x8FA8FFF8, jr_ra, nop}, "Negative offset for lw from stack: -8\nFailed to analyze func_0\n"},
        {{jal, nop, jr_ra, nop},
         "Unsupported reloc type 6 on jal instruction in func_0\n",
         RelocationInfo{code_address, 0, 0, import_section, RelocationType::Low, true}},
        {{add_one, jr_ra, nop},
         "Unsupported reloc type 5 on addiu instruction in func_0\n",
         RelocationInfo{code_address, 0, 0, import_section, RelocationType::High, true}},
    };
    for (const auto& [words, message, relocation] : faults) {
        mod.functions.clear();
        mod.functions_by_address.clear();
        mod.sections[0].relocations.clear();
        if (relocation) mod.sections[0].relocations.push_back(*relocation);
        add_function(words);
        testing::internal::CaptureStderr();
        EXPECT_FALSE(translate().good) << message;
        EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::StartsWith(message));
    }
}
