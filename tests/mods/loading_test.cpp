// Mods in the game: their code, their patches and their textures.
#include "game/core/data/files.h"
#include "game/loop/start.h"
#include "game/race/car_look/paint.h"
#include "game/scene/nodes.h"
#include "game/sound/library/voices/voices.h"
#include "game/sound/sequences.h"
#include "game/vehicle/car.h"
#include "guest/exports.h"
#include "mods/code/events.h"
#include "mods/code/hooks.h"
#include "mods/files/mod_files.h"
#include "mods/files/rom_patch.h"
#include "mods/files/symbol_file.h"
#include "os/paks.h"
#include "runtime/cartridge_code.h"
#include "runtime/games.h"
#include "runtime/mod_heap.h"
#include "runtime/saves.h"
#include "runtime/start.h"
#include "tests/game/game.h"
#include "tests/game/played.h"
#include "tests/mods/mod_folder.h"
#include "tests/shown_errors.h"
#include "tests/system.h"

#include <thread>

using namespace zarn::mods;
using namespace std::string_literals;
using game::blend_rgba5551;
using testing::ElementsAre, testing::HasSubstr;
using Words = std::vector<u32>;

constexpr u32 mods_start = 0x81000000, main_rom = 0x1000000, main_start = 0x80086A50;
constexpr u32 blend_address = 0x800B0EA0, stand_in_address = 0x80092B80, cartridge_address = 0x80092B90;
constexpr u32 unused_routines[] = {0x800C2418, 0x800C2420, 0x800C2428, 0x800FD00C, 0x800FD014};
constexpr u32 jr_ra = 0x03E00008, nop = 0, load_v0 = 0x24020000, jal = 0x0C000000;

static base::Path built(const std::string& name) { return base::Path(std::getenv("DRAVIK_BUILD")) / name; }

static Files code_of(const std::string& name)
{
    const ModFiles package(built(name + ".vxk"));
    return {{symbol_file, package.read_file(symbol_file).value()}, {binary_file, package.read_file(binary_file).value()}};
}

static std::string bytes_of(const Words& words) { return std::string(base::text_of(std::as_bytes(std::span(words)))); }

static std::string instructions(Words words)
{
    for (u32& word : words) word = __builtin_bswap32(word);
    return bytes_of(words);
}

namespace {

// A mod written by hand: one section with one function. Its names are pieces of one text.
struct Handmade {
    Words section{0, 0, 0x80400000, 16, 0}, function{0, 16}, relocations;
    Words dependencies, imports, dependency_events, replacements, exports, callbacks, events, hooks;
    Words code{jr_ra, nop, nop, nop};
    static constexpr std::string_view names = "*.first|triple|x";
    static constexpr u32 program = 0, itself = 1, first = 2, triple = 8, x = 15;

    Files files() const
    {
        const auto count = [](const Words& table, u32 words_each) { return u32(table.size()) / words_each; };
        std::string file = "N64ZSYMS" + bytes_of({1, 1, count(dependencies, 3), count(imports, 3), count(dependency_events, 3),
                                                  count(replacements, 4), count(exports, 3), count(callbacks, 2),
                                                  count(events, 2), count(hooks, 4), u32(names.size())});
        file += names;
        for (const Words& table : {section, Words{1, count(relocations, 4)}, function, relocations, dependencies, imports,
                                   dependency_events, replacements, exports, callbacks, events, hooks})
            file += bytes_of(table);
        return {{symbol_file, file}, {binary_file, instructions(code)}};
    }
};

Files handmade(void (*change)(Handmade& mod))
{
    Handmade mod;
    change(mod);
    return mod.files();
}

class Loading : public System, public ModFolder {
protected:
    const ShownErrors errors;
    std::unique_ptr<ModContext> context;

    // The cartridge has two functions, which give 7 and 9.
    void SetUp() override
    {
        System::SetUp();
        game::register_sections();
        std::vector<u8> code(0x10E0000);
        std::ranges::copy(instructions({jr_ra, load_v0 + 7, nop, nop, jr_ra, load_v0 + 9}),
                          &code[stand_in_address - main_start + main_rom]);
        zarn::use_cartridge_code(std::move(code));
        zarn::set_rom_image("cartridge");
    }
    void TearDown() override
    {
        EXPECT_TRUE(miravon::stop_threads(std::chrono::minutes(1)));  // they may be in a mod's code
        context.reset();
        zarn::overlays::use_code_source(nullptr);
        System::TearDown();
    }

    // As a game's start does it, which loads the game's main code only after the mods.
    std::optional<u32> load(const std::string& game_mode = "")
    {
        errors.text.clear();
        context.reset();
        context = start();
        zarn::overlays::init_overlays();
        const std::optional<u32> end = context->load_mods("dravik", game_mode, mods_start);
        if (end) zarn::init_heap(*end);
        zarn::overlays::load_overlays(main_rom, main_start, 0x90000);
        return end;
    }

    void add_pair(const std::string& members = "")
    {
        add_mod("first", "", code_of("first"));
        add_mod("second", R"("dependencies": ["first"], "optional_dependencies": ["absent", "old:2.0.0"])" + members,
                code_of("second"));
    }

    void add_library(const std::string& name, int api_version = 1) const
    {
        copy_file(built("libnative_" + std::to_string(api_version) + ".so"), mods / name);
    }

    static u32 run(u32 address, u32 first = 0, u32 second = 0)
    {
        return call<u32, u32, u32>(routine_at(address), first, second);
    }

    static std::string printed_by(const std::function<void()>& work)
    {
        testing::internal::CaptureStdout();
        work();
        return testing::internal::GetCapturedStdout();
    }
};

}

TEST_F(Loading, HooksSurroundARoutineWhoeverWroteIt)
{
    add_mod("first", "", code_of("first"));
    ASSERT_TRUE(load());
    EXPECT_EQ(printed_by([] { EXPECT_EQ(blend_rgba5551(255, 1, 0xFFFE), 0xFFFE); }), "first(255 1 65534) first:256 first=-2 ");
    EXPECT_EQ(printed_by([] { EXPECT_EQ(run(stand_in_address), 7); }), "stand-in ");
    EXPECT_EQ(printed_by([] { EXPECT_EQ(run(cartridge_address), 9); }), "cartridge=9 ");
    const auto pulse = [] { return call<f32>(routine_at(0x800BEA30)); };
    *Ptr<f32>(0x8017A630) = 0.25f;
    EXPECT_EQ(printed_by([&] { EXPECT_EQ(pulse(), 0.25f); }), "pulse=0.25 ");
}

// Four lie in registers, the others on the stack.
TEST_F(Loading, HooksSeeTheArgumentsButCantChangeThem)
{
    static constexpr Places places = standard_places<u32, u32, u32, u32, u32, u32>;
    static u64 seen;
    seen = 0;
    HostFunction* const look = [](u8*, zarn_context* registers) {
        for (u8 i = 0; i < 6; ++i) seen = 10 * seen + std::exchange(word_at<u32>(*registers, places[i], 0), 0);
    };
    const std::vector hooks{look, look};
    for (u8 i = 0; i < 6; ++i) guest::write(*cpu, places[i], u32(i + 1));
    zarn_context* const registers = cpu;
    run_hook(memory, registers, std::bit_cast<u64>(&hooks));
    cpu = registers;
    EXPECT_EQ(seen, 123456'123456);
}

TEST_F(Loading, HooksAndCallbacksRunInThePlayersOrder)
{
    add_pair();
    const auto blend = [] { EXPECT_EQ(blend_rgba5551(4, 1, 10), 0xFFFF); };
    ASSERT_TRUE(load());
    EXPECT_EQ(printed_by(blend), "first(4 1 10) first:5 second:5 second(4) cartridge=9 second=65535 first=-1 ");
    context->set_mod_index("dravik", "second", 0);
    ASSERT_TRUE(load());
    EXPECT_EQ(printed_by(blend), "second(4) first(4 1 10) second:5 first:5 first=-1 cartridge=9 second=65535 ");
}

// The replacing mod itself, another that imports its function, or the game.
TEST_F(Loading, HooksSurroundAReplacementWhoeverCallsIt)
{
    add_pair();
    ASSERT_TRUE(load());
    EXPECT_EQ(printed_by([] { run(unused_routines[4]); }),
              "first(4 1 10) first:5 second:5 second(4) cartridge=9 second=65535 first=-1 65535");

    remove_all(mods / "second");
    add_mod("x", "", handmade([](Handmade& mod) {
                mod.code = {jr_ra, load_v0 + 5, nop, nop};
                mod.exports = {0, mod.x, 1};
                mod.replacements = {0, main_rom, blend_address, 0};
            }));
    add_mod("y", R"("dependencies": ["x"])", handmade([](Handmade& mod) {
                mod.code = {0x08000000 /* j */, nop, nop, nop};
                mod.dependencies = {0, mod.x, 1};
                mod.imports = {mod.x, 1, 0};
                mod.relocations = {0, 4, 0, 0xFFFFFFFE};
                mod.replacements = {0, main_rom, unused_routines[0], 0};
            }));
    ASSERT_TRUE(load());
    for (const u32 address : {unused_routines[0], blend_address})
        EXPECT_EQ(printed_by([&] { EXPECT_EQ(run(address, 4), 5); }), "first(4 0 0) first:5 first=5 ");
}

TEST_F(Loading, EveryCallbackGetsAllThatAnEventPasses)
{
    add_pair();
    ASSERT_TRUE(load());
    EXPECT_EQ(printed_by([] { run(unused_routines[3]); }), "first=435 second=435 ");
}

TEST_F(Loading, ModsListenToTheProgram)
{
    zarn::overlays::register_base_events({"x"});
    const auto trigger = [](u32 value) {
        Frame call(1);
        guest::write(call, reg::a0, value);
        zarn_trigger_event(memory, &call, u32(*zarn::overlays::get_base_event_index("x")));
        return *Ptr<u32>(free_memory);
    };
    EXPECT_EQ(trigger(1), 0) << "without mods nobody listens";
    add_mod("listener", "", handmade([](Handmade& mod) {
                mod.code = {0x3C088090 /* lui t0, 0x8090 */, jr_ra, 0xAD040000 /* sw a0, 0(t0) */, nop};
                mod.dependencies = {0, mod.program, 1};
                mod.dependency_events = {mod.x, 1, 0};
                mod.callbacks = {0, 0};
            }));
    add_mod("first", "", code_of("first"));
    ASSERT_TRUE(load());
    EXPECT_EQ(trigger(2), 2);
    EXPECT_EQ(printed_by([] { blend_rgba5551(4, 1, 10); }), "first(4 1 10) first:5 first=1 ")
        << "its events have other numbers";
}

namespace test_loading {

constexpr Section section = Section::Added;
constexpr Ptr<u32> flag{free_memory};

extern Routine<void(u32)> raise_flag, wait_in_a_mod;
GAME_ROUTINE(0x80900010, void, raise_flag)(u32) { *flag = 1; }
GAME_ROUTINE(0x80900020, void, wait_in_a_mod)(u32)
{
    const auto wait = [] { call<u32, Ptr<u32>>(routine_at(unused_routines[0]), flag); };
    wait();
    finish();
    *flag = 0;
    wait();
}

}

// No other thread meets a mod's work half done, but one that hangs lets them run, and the program end.
TEST_F(Loading, AModThatHangsStopsNoOtherThreadForGood)
{
    add_mod("a", "", handmade([](Handmade& mod) {
                mod.section[3] = mod.function[1] = 24;
                mod.code = {0x8C820000 /* lw v0, 0(a0) */,
                            0x25080001 /* addiu t0, t0, 1 */,
                            0x1040FFFD /* beqz v0 */,
                            0xAC880004 /* sw t0, 4(a0) */,
                            jr_ra,
                            nop};
                mod.replacements = {0, main_rom, unused_routines[0], 0};
            }));
    ASSERT_TRUE(load());
    schedule_thread(create_thread(test_loading::raise_flag, 5));
    System::run(create_thread(test_loading::wait_in_a_mod, 10));
}

TEST_F(Loading, AModAsksTheProgramAboutItself)
{
    add_mod("old");
    add_pair(R"(, "version": "4.5.6-beta", "config_schema": {"options": [
        {"id": "choice", "name": "", "type": "Enum", "options": ["a", "b", "c"], "default": "b"},
        {"id": "number", "name": "", "type": "Number", "min": -5, "precision": 1, "default": -2.9},
        {"id": "switch", "name": "", "type": "Bool", "default": true},
        {"id": "text", "name": "", "type": "String", "default": "sixteen letters."}]})");
    ASSERT_TRUE(load());
    zarn::start_saves(data / "saves", "game");
    context->get_mod_config("second")->set_option_value("choice", 2u);
    EXPECT_EQ(printed_by([] { run(unused_routines[0]); }),
              "2 2.0 (null)\n-2 -2.9 (null)\n1 1.0 (null)\n0 0.0 sixteen letters.\n0 0.0 (null)\n0 1 2 3 4.5.6\n" +
                  (data / "saves/second/extra.bin\n").string() + mods.string() + "\n" + (mods / "second\n").string());

    EXPECT_EXIT(run(unused_routines[1]), testing::ExitedWithCode(1),
                R"(Fatal error in mod "Mod second": Called function "wave" in unmet optional dependency "absent".)");
}

// Behind another mod, so that it lies elsewhere than it was linked for.
TEST_F(Loading, ProgramsGiveWhatTheyGiveUnderQemu)
{
    add_mod("first", "", code_of("first"));
    add_mod("programs", "", code_of("programs"));
    ASSERT_TRUE(load());
    for (u32 program = 0; program < 4; ++program) {
        u32 expected;
        output_of("qemu-mips \"$DRAVIK_BUILD/programs.mips\" " + std::to_string(program) + " 1") >> expected;
        EXPECT_EQ(run(unused_routines[2], program, 1), expected) << program;
    }
}

TEST_F(Loading, SectionsLieApartUnlessTheyAreFixed)
{
    add_mod("a", "", handmade([](Handmade& mod) { mod.section.back() = 0x21; }));
    add_mod("b", "", handmade([](Handmade& mod) { mod.section[0] = 3; }));
    add_mod("c", "", handmade([](Handmade& mod) {
                mod.section[3] = 24;
                mod.function = {0, 8};
                mod.code = {jr_ra, load_v0 + 5, 0x80400004, 0x80400004, 0x1180FFFF, 0xF0220000};
                mod.relocations = {12, 2, 4, 0x80000000, 8, 2, 0, main_rom, 17, 2, 4, 0x80000000};
            }));
    *Ptr<u32>(mods_start + 0x2C) = 1;
    constexpr u32 third = mods_start + 0x440;
    EXPECT_EQ(load(), third + 0x420);
    EXPECT_EQ(*Ptr<u32>(mods_start + 0x2C), 0);
    EXPECT_EQ(*Ptr<u32>(0x80400000), 0);
    EXPECT_EQ(*Ptr<u32>(third + 8), 0x80400004);
    EXPECT_EQ(*Ptr<u32>(third + 12), third + 4);
    const u32 moved = 0x80FFFFF0 - 0x80400000 + third;  // in a packed structure
    EXPECT_EQ(*Ptr<u32>(third + 16), 0x11000000 | moved >> 8);
    EXPECT_EQ(*Ptr<u32>(third + 20), moved << 24 | 0x220000);
    EXPECT_EQ(run(third), 5);
}

TEST_F(Loading, NativeCodeIsLinkedLikeAnyOther)
{
    Files files = handmade([](Handmade& mod) {
        mod.dependencies = {0, mod.itself, 1};
        mod.imports = {mod.triple, 6, 0};
        mod.events = {mod.x, 1};
        mod.relocations = {0, 4, 0, 0xFFFFFFFE, 4, 4, cartridge_address - main_start, main_rom};
        mod.replacements = {0, main_rom, blend_address, 0};
    });
    files["mod.json"] = manifest_of("a", R"("native_libraries": {"helper": ["triple"]})");
    write(mods, {{"a.offline.vxk", zipped(files)}});
    add_library("a.offline.so");
    add_library("helper.so");
    add_mod("first", "", code_of("first"));
    ASSERT_TRUE(load()) << errors.text;
    EXPECT_EQ(printed_by([] { EXPECT_EQ(run(blend_address, 10), mods_start + 30 + 9); }),
              "first(10 0 0) first:11 cartridge=9 first=39 ");

    remove(mods / "a.offline.so");
    add_library("a.offline.so", 2);
    EXPECT_FALSE(load());
    EXPECT_THAT(errors.text, HasSubstr("Mod DLL has an unsupported API version"));
}

TEST_F(Loading, ABrokenModIsNamedAndLeavesNothingHooked)
{
    const std::string code = "Failed to load mod code (";
    const auto library = [](const std::string& entry) { return R"("native_libraries": {)" + entry + "}"; };
    const Files sound = Handmade().files();
    const std::tuple<std::string, Files, std::string> cases[] = {
        {R"("minimum_zarn_version": "0.2.0")", {}, "Mod requires a newer version of this project (0.2.0)"},
        {R"("dependencies": ["nobody"])", {}, "Missing dependency (nobody)"},
        {R"("dependencies": ["first:1.10.0-x"])", {}, R"(Wrong dependency version (requires mod "first" 1.10.0, got 1.2.3))"},
        {"", {{rom_patch_file, "BPS1"}}, "Invalid ROM patch"},
        {"", {{symbol_file, ""}}, code + "Mod has a symbol file but no binary file)"},
        {"", {{binary_file, ""}}, code + "Mod has a binary file but no symbol file)"},
        {"", handmade([](Handmade& mod) { mod.section.back() = 0x1F000000; }), code + "Failed to parse mod symbol file)"},
        {"", handmade([](Handmade& mod) { mod.dependencies = {0, mod.first, 5}; }),
         code + "Dependency is present in mod symbols but not in the manifest:first)"},
        {"", handmade([](Handmade& mod) { mod.code[0] = jal; }), code + "Failed to translate mod)"},
        {"", handmade([](Handmade& mod) { mod.code = {jal, nop, jr_ra, nop}, mod.relocations = {0, 4, 0x1A0, 0x10D0000}; }),
         code + "Reference symbol does not exist:section: 4 func offset: 0x1a0)"},
        {"", handmade([](Handmade& mod) { mod.dependencies = {0, mod.program, 1}, mod.imports = {mod.x, 1, 0}; }),
         code + "Imported function not found:*:x)"},
        {"", handmade([](Handmade& mod) {
             mod.dependencies = {0, mod.itself, 1}, mod.dependency_events = {mod.x, 1, 0}, mod.callbacks = {0, 0};
         }),
         code + "Event for callback not found:.:x)"},
        {"", handmade([](Handmade& mod) { mod.replacements = {0, main_rom, blend_address + 4, 0}; }),
         code + "Function to be replaced does not exist:section: 0x1000000 func: 0x800b0ea4)"},
        {"", handmade([](Handmade& mod) { mod.hooks = {0, 0x1000, blend_address, 0}; }),
         code + "Function to be hooked does not exist:section: 0x1000 func: 0x800b0ea0)"},
        {"", handmade([](Handmade& mod) { mod.replacements = {0, main_rom, blend_address, 0}; }),
         code + "Conflicts with other mod:second)"},
        {library(R"("missing": [])"), sound, code + "Failed to load mod library:missing.so)"},
        {library(R"("../mods/1": [])"), sound, code + "Failed to load mod library:../mods/1.so)"},
        {library(R"("0": [])"), sound, code + "Mod DLL does not specify an API version:0.so)"},
        {library(R"("2": [])"), sound, code + "Mod DLL has an unsupported API version:2.so:2)"},
        {library(R"("1": ["abort"])"), sound, code + "Failed to find native export:1:abort)"},
        {library(R"("1": ["triple", "triple"])"), sound, code + "Duplicate exports in mod:triple)"},
    };
    add_pair();
    for (const int version : {0, 1, 2}) add_library(std::to_string(version) + ".so", version);
    for (const auto& [members, files, message] : cases) {
        remove_all(mods / "x");
        add_mod("x", members, files);
        EXPECT_FALSE(load());
        EXPECT_EQ(errors.text, "Error loading mods:\n\nMod x: " + message + "\n");
        EXPECT_EQ(printed_by([] { EXPECT_EQ(blend_rgba5551(0, 3, 0) + run(stand_in_address), 3 + 7); }), "") << message;
    }
}

TEST_F(Loading, ASymbolFileIsNotBelieved)
{
    const std::pair<void (*)(Handmade&), std::string> cases[] = {
        {[](Handmade& mod) { mod.section[0] = 1; }, "Fixed address sections that aren't globally loaded"},
        {[](Handmade& mod) { mod.section[1] = 4; }, "Section 0 lies outside the binary"},
        {[](Handmade& mod) { mod.function = {4, 16}; }, "Function 0 in section 0 lies outside"},
        {[](Handmade& mod) { mod.relocations = {16, 2, 0, 0x80000000}; }, "Reloc 0 in section 0 lies outside"},
        {[](Handmade& mod) { mod.relocations = {0, 2, 0, 0x80000001}; }, "local section 1, but only 1 exist"},
        {[](Handmade& mod) { mod.relocations = {0, 4, 0, 0xFFFFFFFD}; }, "import or event that doesn't exist"},
        {[](Handmade& mod) { mod.relocations = {0, 4, 0, 0x2000}; }, "target section vrom (00002000)"},
        {[](Handmade& mod) { mod.events = {0xFFFFFFFF, 2}; }, "Event 0 has a name start of 4294967295"},
        {[](Handmade& mod) { mod.imports = {0, 1, 0}; }, "Import 0 belongs to dependency 0, but only 0"},
        {[](Handmade& mod) { mod.exports = {0, mod.x, 1, 0, mod.first, 5}; }, "Function 0 is exported twice (x and first)"},
        {[](Handmade& mod) { mod.callbacks = {0, 0}; }, "Callback 0 is connected to dependency event 0"},
        {[](Handmade& mod) { mod.hooks = {1, main_rom, blend_address, 0}; }, "Hook 0 has a function index of 1"},
        {[](Handmade& mod) { mod.hooks = {0}; }, ""},
    };
    for (const auto& [change, message] : cases) {
        Files files = handmade(change);
        bool is_accepted = false;
        testing::internal::CaptureStderr();
        is_accepted = read_mod_symbols(files[symbol_file], files[binary_file]).has_value();
        EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr(message));
        EXPECT_FALSE(is_accepted) << message;
    }

    // Whatever one word of a real one says, the program goes on.
    Files files = code_of("first");
    const std::string sound = files[symbol_file];
    int refused = 0;
    testing::internal::CaptureStderr();
    for (std::size_t place = 0; place < sound.size(); place += 4) {
        files[symbol_file] = std::string(sound).replace(place, 4, bytes_of({0xFFFFFFFC}));
        remove_all(mods);
        add_mod("first", "", files);
        refused += !load();
    }
    testing::internal::GetCapturedStderr();
    EXPECT_GT(refused, sound.size() / 8);
}

// Numbers below 128 take one byte. An action is its kind, and four times its length less one.
TEST(RomPatch, BuildsTheImageOrNothing)
{
    const std::string header = "BPS1\x86\x80\x82me", checksums(12, 'c');
    const std::pair<std::string, std::optional<std::string>> cases[] = {
        {header + checksums, ""},
        {header + "\x84\x85XY\x84" + checksums, "abXYef"},
        {header + "\x86\x88\x82\x8B" + checksums, "efb"},
        {header + "\x84\x8F\x82\x83\x8B" + checksums, "abbbbba"},
        {header + "\x80\x7F\x82\x80" + checksums, std::string(129, 'a')},
        {header + "\x98" + checksums, {}},
        {header + "\x86\x83" + checksums, {}},
        {header + "\x80\x83\x82" + checksums, {}},
        {header + "\x85X" + checksums, {}},
        {header + "\x80\x7F\x7F\x7F\x7F\x7F\xFF\x80" + checksums, {}},
        {"BPS1\x87\x80\x80" + checksums, {}},
        {"BPS1\x86\x80\x7F", {}},
    };
    for (const auto& [patch, image] : cases)
        EXPECT_EQ(apply_bps_patch("abcdef", patch), image) << testing::PrintToString(patch);
}

TEST_F(Loading, OneModMayPatchTheImageAndAGameModeOnlyWhenChosen)
{
    const Files patch{{rom_patch_file, "BPS1\x89\x84\x80\x8C"s + std::string(12, 0)}};
    add_mod("a", "", patch);
    add_mod("mode", R"("custom_gamemode": true)", patch);
    add_mod("made_for_it", R"("dependencies": ["mode"])");
    add_mod("other", R"("game_id": "other")", patch);
    EXPECT_FALSE(load("mode"));
    EXPECT_THAT(errors.text, HasSubstr("Mod mode: ROM patch mod conflict (conflicts with Mod a)"));
    EXPECT_EQ(start()->get_latest_game_mode(), "mode");
    EXPECT_EQ(load(), mods_start);
    EXPECT_THAT(miravon::cartridge, ElementsAre('c', 'a', 'r', 't'));
}

TEST_F(Loading, OnlyTexturePacksSwitchWhileTheGameRuns)
{
    const Files pack{{"vantor.json", "{}"}};
    add_mod("a", R"("config_schema": {"options": [{"id": "_zarn_texture_pack_enabled", "name": "", "type": "Bool"}]})", pack);
    add_mod("b", "", pack);
    add_mod("c", R"("dependencies": ["d"])", Handmade().files());
    add_mod("d", "", pack);
    Texts changes;
    context = std::make_unique<ModContext>(std::set{"dravik"s}, [&](const std::vector<base::Path>& packs) {
        changes.emplace_back();
        for (const base::Path& pack : packs) changes.back() += pack.filename();
    });
    context->scan_mods();
    ASSERT_TRUE(context->load_mods("dravik", "", mods_start));
    context->get_mod_config("a")->set_option_value(texture_pack_option, true);
    context->set_mod_index("dravik", "d", 0);
    for (const char* id : {"b", "c", "d"}) context->enable_mod(id, false);
    EXPECT_THAT(changes, ElementsAre("bd", "abd", "dab", "da"));
    EXPECT_TRUE(context->is_mod_enabled("c") && context->is_mod_enabled("d"));
}

TEST_F(Loading, AModOfTheProgramsOwnRunsFromMemory)
{
    Files files = code_of("first");
    files["mod.json"] = manifest_of("first");
    const std::string package = zipped(files);
    const base::Bytes bytes = base::bytes_of(package);
    context = std::make_unique<ModContext>(std::set{"dravik"s});
    context->open_mod_from_memory({bytes.begin(), bytes.end()});
    context->scan_mods();
    ASSERT_TRUE(context->load_mods("dravik", "", mods_start)) << errors.text;
    EXPECT_EQ(printed_by([] { blend_rgba5551(4, 1, 10); }), "first(4 1 10) first:5 first=1 ");
}

// As a port adds them that has more to offer to mods.
TEST_F(Loading, FurtherContentsHearWhatBecomesOfThem)
{
    std::string heard;
    const auto note = [&](char what) { return [&heard, what](const Mod& mod) { heard += what + mod.id() + ' '; }; };
    context = std::make_unique<ModContext>(std::set{"dravik"s});
    const ModContentTypeId music = context->types.register_content_type(
        {[](const ModFiles& files) { return files.file_exists("music.ogg"); }, true, note('+'), note('-'), note('~')});
    EXPECT_TRUE(context->types.register_container_type("vmusic", {{music}, false}));
    EXPECT_FALSE(context->types.register_container_type("vmusic", {}));
    EXPECT_FALSE(context->types.register_container_type("v.x", {}));
    EXPECT_FALSE(context->types.register_container_type("vx", {{music + 1}}));

    const Files tune{{"music.ogg", ""}};
    write(mods, {{"a.vmusic", zipped({{"music.ogg", ""}, {rom_patch_file, ""}})}, {"e.vmusic", zipped({{"other", ""}})}});
    add_mod("b", R"("dependencies": ["c"])", tune);
    add_mod("c", R"("enabled_by_default": false)", tune);
    add_mod("d", R"("enabled_by_default": false)", tune);
    context->scan_mods();
    EXPECT_EQ(context->get_problems(), "e.vmusic: Mod is missing a mod.json");
    context->enable_mod("a", false);
    EXPECT_EQ(heard, "");
    ASSERT_TRUE(context->load_mods("dravik", "", mods_start)) << errors.text;
    context->enable_mod("a", true);
    context->enable_mod("d", true);
    context->set_mod_index("dravik", "d", 0);
    context->enable_mod("a", false);
    EXPECT_EQ(heard, "+b +c +a +d ~d -a ");
}

TEST_F(Loading, AfterAFailureThePlayerCanStartAgain)
{
    zarn::register_game({.game_id = "game",
                         .display_name = "Game",
                         .mod_game_id = "dravik",
                         .entrypoint_address = game::boot_entry.address,
                         .decompress_code = game::decompress_game_code});
    add_mod("boot", R"("custom_gamemode": true)", handmade([](Handmade& mod) {
                mod.code = {0x3C088090 /* lui t0, 0x8090 */, jr_ra, 0xAD080000 /* sw t0, 0(t0) */, nop};
                mod.replacements = {0, 0x1000, game::boot_entry.address, 0};
            }));
    add_mod("broken", "", {{symbol_file, ""}});
    context = start();
    zarn::start_game("game");
    zarn::start_game("game", "boot");
    std::thread([&] {
        zarn::run_chosen_game([&](const std::string& game, const std::string& mode, u32 address) {
            const std::optional<u32> end = context->load_mods(game, mode, address);
            context->enable_mod("broken", false);
            return end;
        });
    }).join();
    miravon::game_is_running = false;
    EXPECT_THAT(errors.text, HasSubstr("Mod broken: "));
    EXPECT_EQ(*Ptr<u32>(free_memory), free_memory);
    EXPECT_GT(zarn::alloc(1).address, mods_start + 0x410);
}

TEST_F(Played, AModReachesEachStepOfTheGamesSounds)
{
    const ModFolder folder;
    folder.add_mod("sounds", "", code_of("sounds"));
    const auto context = folder.start();
    enum { CallsOf, PlayOwnSound, PlaySequence };
    const auto ask = [](u32 routine, u32 argument = 0) {
        return call<u32, u32>(routine_at(unused_routines[routine]), argument);
    };
    std::atomic<bool> echoes = false;
    host.mix = [&](const miravon::OSTask& task) {
        if (task.type == 2 && task.data_size) echoes = bool(task.data.as<orvane::SoundFrame>()->effects);
        return true;
    };
    play([&] {
        pass(3);
        EXPECT_FALSE(echoes);
        ASSERT_TRUE(context->load_mods("dravik", "", mods_start));
        const s32 sound = s32(ask(PlayOwnSound));
        pass(0.2f);
        EXPECT_TRUE(echoes);
        const auto voice = std::ranges::find(game::synth::voices(), sound, &game::synth::Voice::handle);
        ASSERT_NE(voice, game::synth::voices().end());
        EXPECT_TRUE(voice->hardware.is_active());
        EXPECT_EQ(voice->note.volume, 10);
        EXPECT_EQ(voice->hardware.gains, game::synth::Gains{}) << "the mod keeps it silent";

        const s32 sequence = s32(ask(PlaySequence));
        EXPECT_EQ(game::sound_sequences.active->count, 1u);
        pass(1);
        EXPECT_FALSE(game::flag_sound_record_by_handle(sequence)) << "it is over";
        for (u32 step = 0; step < 30; ++step) EXPECT_GT(ask(CallsOf, step), 0) << step;
    });
}

TEST_F(Played, AModReachesTheGamesSmallSteps)
{
    const ModFolder folder;
    folder.add_mod("steps", "", code_of("steps"));
    const auto context = folder.start();
    constexpr u32 calls_of = 0x800E5C94, is_used = 0x800E6274, take_steps = 0x800E6AF0;
    const auto ask = [](u32 routine, u32 argument = 0) { return call<u32, u32>(routine_at(routine), argument); };
    play([&] {
        ASSERT_TRUE(context->load_mods("dravik", "", mods_start));
        ASSERT_TRUE(begin_race(1));
        ASSERT_TRUE(pass_until([] { return game::cars[0].moves != 0; }, 10));
        EXPECT_EQ(get(Ptr<u8>(ask(take_steps))), "word 4 0 100.0 1.0^1");
        EXPECT_EQ(game::nodes[598].model_handle, 5);
        const f32 place = game::cars[0].world_position.z;
        pass(0.5f);
        EXPECT_EQ(game::cars[0].scripted_step, 0);
        EXPECT_EQ(game::cars[0].world_position.z, place);
        press(pad_start);  // a pause takes the listeners away
        pass(0.5f);
        for (u32 step = 0; step < 25; ++step) EXPECT_GT(ask(calls_of, step), 0) << step;
        EXPECT_TRUE(ask(is_used, game::file::track_models + game::selected_track));
        EXPECT_FALSE(ask(is_used, game::file::battles));
    });
}

TEST_F(Played, TheExampleRepaintsTheCarsOfARace)
{
    const ModFolder folder;
    copy_file(built("rainbow.vxk"), folder.mods / "rainbow.vxk");
    const auto context = folder.start();
    const auto repainted = [] {
        const auto paint_of = [](s32 car) { return u16(game::car_palettes[car].colours->paint[0][0]); };
        const u16 player = paint_of(0), computer = paint_of(1);
        pass(0.5f);
        return std::pair(paint_of(0) != player, paint_of(1) != computer);
    };
    play([&] {
        ASSERT_TRUE(begin_race(1));
        EXPECT_EQ(repainted(), std::pair(false, false));
        ASSERT_TRUE(context->load_mods("dravik", "", mods_start));
        pass(0.1f);
        EXPECT_EQ(repainted(), std::pair(true, true));
        context->get_mod_config("rainbow")->set_option_value("cars", 1u);
        EXPECT_EQ(repainted(), std::pair(true, false));
    });
}
