// The game on the demonstration cartridge, and a PC that is deaf and dumb.
#pragma once

#include "bench/report.h"
#include "cartridge/image.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/hooks.h"
#include "game/loop/start.h"
#include "game/menus/bindings.h"
#include "game/sections.h"
#include "os/cartridge.h"
#include "os/host.h"
#include "os/timers.h"

#include <thread>

struct QuietHost : miravon::Host {
    bool run_task(const miravon::OSTask&) override { return true; }
    void queue_samples(std::span<const u32>) override {}
    u32 get_frames_remaining() override { return 0; }
    void set_frequency(u32) override {}
    void poll_input() override {}
    std::optional<miravon::HostInput> get_input(s32) override { return miravon::HostInput(); }
    miravon::ConnectedDeviceInfo get_connected_device_info(s32) override
    {
        return {miravon::ConnectedDevice::Controller, miravon::ConnectedPak::Other};
    }
    void set_rumble(s32, bool) override {}
    void vi_callback() override {}
};

// Its pictures take a millisecond each, but no work.
struct BlindHost : QuietHost {
    inline static std::atomic<int> pictures = 0;

    struct Renderer : miravon::renderer::RendererContext {
        miravon::renderer::SetupResult get_setup_result() const override { return miravon::renderer::SetupResult::Success; }
        u32 get_chosen_api() const override { return 2; }
        void send_dl(const miravon::OSTask&) override { ++pictures, std::this_thread::sleep_for(std::chrono::milliseconds(1)); }
        void send_dummy_workload(guest::Ptr<void>) override {}
        void update_screen(const miravon::VideoRegisters&) override {}
        u32 get_display_framerate() const override { return 60; }
    };
    std::unique_ptr<miravon::renderer::RendererContext> create_render_context() override
    {
        return std::make_unique<Renderer>();
    }
};

// All players drive.
struct DrivingHost : BlindHost {
    std::optional<miravon::HostInput> get_input(s32) override { return miravon::HostInput{.buttons = 0x8000}; }
};

// From the start screen, past all menus.
inline void ask_for_race(s32 players)
{
    game::player_count = players;
    for (s32 player = 0; player < players; ++player) game::player_inputs[player].port = player;
    game::save_race_profile(true);
    game::request_game_state(game::state_race_load);
}

// Sixty pictures a second. The calling thread becomes the game's first one.
inline void start_game(miravon::Host& host)
{
    guest::start_memory();
    static const auto image = cartridge::build_image();  // which needs memory of its own
    guest::start_memory();
    miravon::cartridge = image;
    game::register_sections();
    dravik::frame_rate_hook = [] { return 60u; };

    static zarn_context registers{};
    guest::cpu = &registers;
    miravon::mark_init_thread();
    miravon::start_timers();
    miravon::game_is_running = true;
    if (!miravon::start_devices(host)) std::_Exit(1);

    miravon::switch_on(game::boot_entry.address);
    game::boot_entry();
}

// For a benchmark that ends the program itself when it has measured enough.
[[noreturn]] inline void run_game(miravon::Host& host)
{
    start_game(host);
    std::this_thread::sleep_for(std::chrono::minutes(2));
    give_up("The game took too long");
}
