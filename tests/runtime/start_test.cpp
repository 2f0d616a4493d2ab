/*
 * Starts a tiny game whose code is two host routines and checks that the settings of its
 * registration take effect. Selecting the image and choosing the game come before run_chosen_game,
 * which calls the init hook and then the entry routine. The routines leave their marks in a shared
 * trace and in found_paks, which the test reads once the threads are done. The save is written in
 * the background and is checked last.
 */
#include "runtime/start.h"

#include "base/folders.h"
#include "base/save_writer.h"
#include "os/cartridge.h"
#include "os/paks.h"
#include "os/threads.h"
#include "os/video.h"
#include "runtime/games.h"
#include "tests/folder.h"
#include "tests/system.h"

#include <fstream>
#include <thread>

namespace test_port {

using namespace miravon;
constexpr Section section = Section::Added;

static std::string trace;  // only one of them runs at a time
static s32 found_paks[2];

extern Routine<void(u32)> thread;
GAME_ROUTINE(0x80900040, void, thread)(u32 argument)
{
    trace += "thread " + std::to_string(argument);
    finish();
}

extern Routine<void()> entry;
GAME_ROUTINE(0x80900050, void, entry)()
{
    trace += "entry, ";
    const Ptr<OSPfs> pak{0x80910000};
    // Both results are kept, because the game is registered with a pak in port 1 alone (0b10).
    for (s32 port = 0; port < 2; ++port) found_paks[port] = osPfsInitPak(nullptr, *pak, port);

    const Ptr<MessageQueue> queue{0x80911000};
    const Ptr<u8> saved{0x80912000};
    create_queue(*queue, Ptr<Message>(0x80911100), 1);
    *saved = 'S';
    // Sends the single byte to cartridge address 0x08000000, where save memory of the Sram kind is
    // found.
    do_dma(queue, saved, 0x08000000, 1, 1);
}

}

using GameStart = System;

// What the port of some other game can say of it.
TEST_F(GameStart, GoesAsThePortOfTheGameSays)
{
    using namespace test_port;
    const TestFolder folder;
    base::data_folder = folder.path / "data";
    // The image check accepts anything and the code is one dummy byte, since the entry address
    // leads to the routine above. The init hook gives the stack pointer as a sign-extended 64-bit
    // address, and the thread hook adds 1 to the first argument.
    zarn::register_game({
        .game_id = "small",
        .display_name = "A small game",
        .entrypoint_address = entry.address,
        .is_right_image = [](auto) { return true; },
        .decompress_code = [](auto) { return std::vector<u8>{0}; },
        .save_type = zarn::SaveType::Sram,
        .pak_ports = 0b10,
        .on_init = [](u8*, zarn_context* cpu) { trace += "init, ", cpu->r[sp] = 0xFFFFFFFF80920000; },
        .on_thread_start = [](u8*, zarn_context* cpu) { ++cpu->r[reg::a0]; },
    });
    // The four bytes are the usual start of a big-endian cartridge image, followed by filler.
    std::ofstream(folder.path / "image") << "\x80\x37\x12\x40" << std::string(8192, 'x');
    ASSERT_EQ(zarn::select_rom(folder.path / "image", "small").error, zarn::RomValidationError::Valid);

    zarn::start_game("small");
    std::thread([] { zarn::run_chosen_game({}); }).join();
    // The thread is created with argument 1 and the hook raises it, so the trace ends in \"thread
    // 2\".
    run(create_thread(thread, 5, 1));
    game_is_running = false;
    EXPECT_EQ(trace, "init, entry, thread 2");
    EXPECT_TRUE(found_paks[0] != PakOk && found_paks[1] == PakOk);
    // Waiting for the writer must come before reading the file. The length 2 in the expected
    // string keeps its zero byte, at which a plain literal would end.
    EXPECT_TRUE(base::finish_saving(std::chrono::seconds(10)));
    EXPECT_EQ(base::read_file(base::data_folder / "saves/small.bin").value_or("").substr(0, 2), std::string("S\0", 2));
    // These globals outlast the test, so all four ports get their paks back and the thread hook is
    // cleared.
    ports_with_paks = 0b1111;
    call_on_thread_start(nullptr);
}
