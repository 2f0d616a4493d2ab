// The whole game on the demonstration cartridge, with all its threads.
#pragma once

#include "base/save_writer.h"
#include "cartridge/image.h"
#include "game/hooks.h"
#include "game/loop/start.h"
#include "game/sections.h"
#include "os/cartridge.h"
#include "os/paks.h"
#include "tests/folder.h"
#include "tests/host.h"

// A player holds the first controller, and its Start button. There is an empty pak in it.
class Boot : public Machine {
    const TestFolder paks;

protected:
    void SetUp() override
    {
        miravon::game_is_running = true;
        Machine::SetUp();
        static const std::vector<u8> image = cartridge::build_image();
        miravon::cartridge = image;
        game::register_sections();
        miravon::pak_folder = paks.path;
        host.connected[0] = {miravon::ConnectedDevice::Controller, miravon::ConnectedPak::Other};
        host.inputs[0] = miravon::HostInput{.buttons = 0x1000};
    }

    void TearDown() override
    {
        EXPECT_TRUE(miravon::stop_threads(std::chrono::minutes(1)));
        EXPECT_TRUE(base::finish_saving(std::chrono::seconds(10)));
        miravon::cartridge = {};
        dravik::frame_rate_hook = [] { return 30u; };
        dravik::reset_rewind_hook = [] {};
        Machine::TearDown();
    }
};

inline void boot(u32 memory = 8 << 20)
{
    start_memory();
    miravon::switch_on(game::boot_entry.address, memory);
    game::boot_entry();
}
