// The game's memory once the demonstration cartridge is loaded. Its threads don't run: the test calls its routines.
#pragma once

#include "cartridge/image.h"
#include "game/core/data/heap.h"
#include "game/core/data/packed_data.h"
#include "game/core/data/resources.h"
#include "game/sections.h"
#include "game/sound/system.h"
#include "os/cartridge.h"
#include "tests/game/game.h"

class LoadedGame : public Game {
    std::vector<u8> image;

protected:
    void SetUp() override
    {
        Game::SetUp();
        game::register_sections();
        zarn::overlays::init_overlays();
        zarn::overlays::load_overlays(0x1000, 0x80000400, 1 << 20);
        game::load_code_block(0xB0CB10, Ptr<void>(0x80086A50));
        image = cartridge::build_image();
        miravon::cartridge = image;
        cartridge::write_to_memory();
        Global<u32>(0x80000318) = 8 << 20;
        game::init_heap_mutex(50, 10);
        create_queue(game::resource_reads, Ptr<miravon::Message>(0x8002F140), 8);
        create_queue(game::cartridge_reads, Ptr<miravon::Message>(0x8002F160), 8);
        create_lock(game::resource_loader_idle, Ptr<miravon::Message>(0x8002F180));
        create_lock(game::sound_command_lock, Ptr<miravon::Message>(0x80142768));
        create_queue(game::sound_thread_queue, Ptr<miravon::Message>(0x80142B70), 128);
    }

    void TearDown() override
    {
        miravon::cartridge = {};
        Game::TearDown();
    }
};
