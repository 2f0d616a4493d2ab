/*
 * Runs the game's pak code against pak files in a test folder, and answers its messages through a
 * function that the test sets. Each start takes a copy of the last folder, boots the game on it,
 * reports a pak in each port and scans them for notes. Writing to disk goes on in the background,
 * so whoever looks at the files waits for it first.
 */
#include "tests/game/saves/with_paks.h"

#include "game/core/upwards.h"
#include "game/saves/paks/note_names.h"
#include "game/saves/records.h"
#include "os/devices.h"
#include "tests/output_of.h"

using namespace game;
using namespace std::chrono_literals;

namespace with_paks {

constexpr Section section = Section::Added;

extern Routine<ShowPakMessage> show_message;
GAME_ROUTINE(0x80902800, void, show_message)(s32, PakReport kind, s32, u32, Ptr<u8> first, Ptr<u8> second, Ptr<MessageCheck>)
{
    WithPaks::messages.push_back(kind);
    const PakAnswer answer = WithPaks::answer(kind);
    *first = answer.first;
    *second = answer.second;
}

}

const Global<OSContStatus[port_count]> port_status{0x80149440};

static void report(s32 port, bool is_in)
{
    controllers[port].connected = 1;
    port_status[port].status = is_in;
}

void WithPaks::read_or_write(u8*, zarn_context* cpu)
{
    // The first argument arrives in a0 and the result goes back in v0, so a missing pak is
    // reported without running the routine.
    const s32 port = Ptr<OSPfs>(u32(cpu->r[reg::a0]))->channel;
    if (port_status[port].status) osPfsReadWriteFile.run_body(*cpu);
    else cpu->r[reg::v0] = PakMissing;
}

void WithPaks::SetUp()
{
    pak_folder = folder.path;
    messages.clear();
    answer = [](PakReport) { return PakAnswer{}; };
    restart();
}

void WithPaks::TearDown()
{
    EXPECT_TRUE(base::finish_saving(10s));
    // A test may have set another number of banks, which the next test must not inherit.
    pak_banks = [](s32) { return 1; };
    LoadedGame::TearDown();
}

// The console keeps the paks of a folder in memory, so each start has a folder of its own.
void WithPaks::restart(const std::function<void()>& meanwhile)
{
    if (starts > 0) LoadedGame::TearDown();
    // The copy below would miss whatever is still waiting to be written.
    EXPECT_TRUE(base::finish_saving(10s));
    const base::Path next = folder.path / std::to_string(++starts);
    std::filesystem::create_directory(next);
    // At the first start pak_folder is still the parent of the new folder, and there is nothing to
    // copy.
    if (starts > 1) std::filesystem::copy(pak_folder, next);
    pak_folder = next;
    // The game is off and pak_folder already names the new copy, so changes made here are what the
    // game finds when it starts.
    meanwhile();

    LoadedGame::SetUp();
    init_race_globals();
    clear_best_times();
    for (s32 port = 0; port < port_count; ++port) report(port, true);
    // Holds while the pak thread is set up, so no thread is started.
    const Instead no_motors(osStartThread, [](u8*, zarn_context*) {});
    start_pak_thread(with_paks::show_message);
    service_controller_paks(1, 0);
    pak_scan_game_notes(0, 0);
}

void WithPaks::plug(s32 port, bool is_in, bool at_once)
{
    report(port, is_in);
    detect_pak_changes();
    if (at_once) pak_scan_game_notes(0, 0);
}

void WithPaks::put_note(s32 port, const std::string& name, const std::string& extension, std::string content)
{
    // Rounds up to whole blocks of 32 bytes, filled with zeros: 33 bytes become 64, and 32 stay
    // 32.
    content.resize((content.size() + 31) / 32 * 32);
    // Holds 16 characters of name followed by 4 of extension.
    const Local<u8> spelled(20);
    text_to_pak_chars(spelled, put(first_text, name), 16);
    text_to_pak_chars(spelled + 16, put(first_text, extension), 4);
    OSPfs& pak = pak_ports[port].pak;
    s32 slot = 0;
    ASSERT_EQ(osPfsAllocateFile(pak, company_code, code_of_game(), spelled, spelled + 16, s32(content.size()), slot), PakOk);
    ASSERT_EQ(osPfsReadWriteFile(pak, slot, pak_write, 0, s32(content.size()), put(second_text, content)), PakOk);
}

base::Path pak_file(s32 port) { return pak_folder / ("controllerpak_" + std::to_string(port + 1) + ".mpk"); }

std::string notes_on_disk(s32 port)
{
    EXPECT_TRUE(base::finish_saving(10s));
    return output_of("/usr/bin/python3 tests/game/saves/notes.py \"" + pak_file(port).string() + '"').str();
}
