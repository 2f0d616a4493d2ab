// The whole game on the demonstration cartridge, with all its threads.
#pragma once

#include "cartridge/image.h"
#include "game/hooks.h"
#include "game/loop/start.h"
#include "game/sections.h"
#include "os/cartridge.h"
#include "tests/host.h"

// A player holds the first controller, and its Start button.
class Boot : public Machine {
protected:
    void SetUp() override
    {
        miravon::game_is_running = true;
        Machine::SetUp();
        static const std::vector<u8> image = cartridge::build_image();
        miravon::cartridge = image;
        game::register_sections();
        host.connected[0].connected_device = miravon::ConnectedDevice::Controller;
        host.inputs[0] = miravon::HostInput{.buttons = 0x1000};
    }

    void TearDown() override
    {
        EXPECT_TRUE(miravon::stop_threads(std::chrono::seconds(2)));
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
