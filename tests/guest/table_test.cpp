#include "tests/cartridge_routine.h"
#include "tests/console.h"

// Two overlays that share their addresses, as the game has them.
namespace front_end {
using namespace guest;
constexpr Section section = Section::FrontEnd;
extern Routine<s32()> draw, unwritten;
CARTRIDGE_ROUTINE(0x80380030, unwritten);
GAME_ROUTINE(0x80380010, s32, draw)() { return 1; }
}

namespace battle {
using namespace guest;
constexpr Section section = Section::Battle;
extern Routine<s32()> draw, aim;
GAME_ROUTINE(0x80380010, s32, draw)() { return 2; }
GAME_ROUTINE(0x80380020, s32, aim)() { return 3; }
}

namespace resident {
using namespace guest;
constexpr Section section = Section::Resident;
extern Routine<s32()> boot, stand_in, unwritten;
GAME_ROUTINE(0x80001000, s32, boot)() { return 4; }
GAME_STAND_IN(0x80001010, s32, stand_in)() { return 5; }
CARTRIDGE_ROUTINE(0x80001020, unwritten);
}

namespace {

using namespace zarn::overlays;

constexpr CodeSection sections[] = {
    {0x20000, 0x80380000, 0x100, Section::FrontEnd},
    {0x1000, 0x80001000, 0x100, Section::Resident},
    {0x30000, 0x80380000, 0x100, Section::Battle},
};

template <u64 value> void give(u8*, zarn_context* cpu) { cpu->r[reg::v0] = value; }

// Has the same function everywhere, but for two places.
class Everywhere final : public CodeSource {
    HostFunction* const function;

public:
    explicit Everywhere(HostFunction* function) : function(function) {}
    HostFunction* code_at(std::size_t, u32 offset) override { return offset == 0 || offset == 0x50 ? nullptr : function; }
};

class Table : public Console {
protected:
    void SetUp() override
    {
        Console::SetUp();
        register_sections(sections);
        init_overlays();
    }
};

}

static std::string loaded()
{
    std::string names;
    for (const u32 address : {0x80001000u, 0x80380010u, 0x80380020u})
        names += find_loaded_function(address) ? find_loaded_function(address)->name : "-", names += ' ';
    return names;
}

TEST_F(Table, FollowsTheGamesSections)
{
    EXPECT_EQ(loaded(), "- - - ");
    load_overlays(0x1000, 0x80001000, 0x10000);
    EXPECT_EQ(loaded(), "boot - - ");
    load_overlays(0x20000, 0x80380000, 0x100);
    EXPECT_EQ(loaded(), "boot draw - ");
    EXPECT_EQ(Ptr<s32()>(front_end::draw)(), 1);

    unload_overlays(0x80380000, 0x200);
    load_overlays(0x30000, 0x80380000, 0x100);
    EXPECT_EQ(loaded(), "boot draw aim ");
    EXPECT_EQ(Ptr<s32()>(front_end::draw)(), 2);  // the address now leads to the other overlay

    unload_overlays(0x80001100, 0x100);  // ends where a section would begin
    EXPECT_EQ(loaded(), "boot draw aim ");
    EXPECT_EQ(get_function_by_section_rom(0x20000, 0x80380010), &front_end::draw);
    EXPECT_EQ(get_function_by_section_rom(0x20000, 0x80380014), nullptr);
    EXPECT_EQ(get_function_by_section_rom(0x20004, 0x80380010), nullptr);
}

TEST_F(Table, TellsWhereSectionsStand)
{
    load_overlays(0x20000, 0x80381000, 0x100);
    EXPECT_EQ(u32(section_addresses()[1]), 0x80381000);
    EXPECT_EQ(Ptr<s32()>(front_end::draw).address, 0x80380010);
    EXPECT_NE(find_loaded_function(0x80381010), nullptr);
    unload_overlays(0x80381000, 0x100);
    EXPECT_EQ(u32(section_addresses()[1]), 0x80380000);
}

TEST_F(Table, CartridgeBringsWhatIsNotWritten)
{
    use_code_source(std::make_unique<Everywhere>(give<9>));
    load_overlays(0x1000, 0x80001000, 0x10000);
    EXPECT_EQ(resident::boot(), 4);
    EXPECT_EQ(resident::stand_in(), 9);
    EXPECT_EQ(resident::unwritten(), 9);
    EXPECT_EQ(Ptr<s32()>(resident::unwritten)(), 9);
    const HostFunction* const undeclared = get_function(0x80001040);
    EXPECT_EQ(get_function(0x80001040), undeclared);
    EXPECT_EQ(get_function_by_section_rom(0x1000, 0x80001040), find_loaded_function(0x80001040));
    EXPECT_EXIT(get_function(0x80001050), testing::ExitedWithCode(1), "Failed to find function at 0x80001050");

    load_overlays(0x30000, 0x80380000, 0x100);
    EXPECT_EXIT(front_end::unwritten(), testing::ExitedWithCode(1), "Failed to find function at 0x80380030");

    use_code_source(std::make_unique<Everywhere>(give<8>));
    EXPECT_EQ(resident::unwritten(), 8);
    EXPECT_EQ(get_function(0x80001040), give<8>);
    use_code_source(nullptr);
    EXPECT_EQ(resident::stand_in(), 5);
}

TEST_F(Table, EndsTheProgramForWhatCantBe)
{
    load_overlays(0x20000, 0x80380000, 0x100);
    const struct {
        void (*fault)();
        const char* message;
    } faults[] = {
        {[] { routine_at(0x80380020); }, "Failed to find function at 0x80380020"},
        {[] { routine_at(0); }, "Failed to find function at 0x00000000"},
        {[] { routine_at(0x80380011); }, "Failed to find function at 0x80380011"},
        {[] { resident::unwritten(); }, "Failed to find function at 0x80001020"},
        {[] { unload_overlays(0x80380000, 0x80); }, "Cannot partially unload section\n  rom: 0x00020000 size: 0x00000100"},
        {[] { register_sections({}); }, "No section has the routine at"},
    };
    for (const auto& [fault, message] : faults) EXPECT_EXIT(fault(), testing::ExitedWithCode(1), message);
}
