// How long the player waits for a picture after the game has submitted its display list, beside the time from one retrace to the
// next. It needs a display.

#include "app/game_renderer.h"
#include "cartridge/image.h"
#include "game/boot/screen.h"
#include "game/boot/start.h"
#include "game/hooks.h"
#include "game/sections.h"
#include "os/cartridge.h"
#include "os/host.h"
#include "os/timers.h"

#include <algorithm>
#include <thread>

using namespace miravon;
using namespace std::chrono_literals;

static SDL_Window* window = nullptr;
static std::atomic<dravik::GameRenderer*> game_renderer = nullptr;

namespace {

struct Pc : Host {
    std::unique_ptr<renderer::RendererContext> create_render_context() override
    {
        auto context = std::make_unique<dravik::GameRenderer>(window);
        game_renderer = context.get();
        return context;
    }
    Microcode* get_rsp_microcode(const OSTask&) override
    {
        return [](u8*, u32) { return task_done; };
    }
    void queue_samples(std::span<const u32>) override {}
    u32 get_frames_remaining() override { return 0; }
    void set_frequency(u32) override {}
    void poll_input() override {}
    std::optional<HostInput> get_input(s32) override { return HostInput(); }
    ConnectedDeviceInfo get_connected_device_info(s32) override { return {ConnectedDevice::Controller, {}}; }
    void set_rumble(s32, bool) override {}
    void vi_callback() override {}
};

}

static void boot()
{
    copy_from_cartridge(0x1000, Ptr<void>(0x80000400), 1 << 20);
    zarn::overlays::load_overlays(0x1000, 0x80000400, 1 << 20);
    game::tv_type = game::Television::Ntsc;
    *Ptr<u32>(0x80000318) = 8 << 20;
    game::boot_entry();
}

static Vantor::PresentStatistics wait_for(u64 pictures)
{
    for (;; std::this_thread::sleep_for(1ms))
        if (auto statistics = game_renderer.load()->get_statistics(); statistics.shown >= pictures) return statistics;
}

int main()
{
    start_memory();
    const auto image = cartridge::build_image();
    start_memory();
    miravon::cartridge = image;
    game::register_sections();
    zarn::overlays::init_overlays();
    dravik::frame_rate_hook = [] { return 60u; };
    renderer::set_graphics_config({.res_option = 2, .ar_option = 1});

    SDL_Init(SDL_INIT_VIDEO);
    window = SDL_CreateWindow("", 0, 0, 640, 480, SDL_WINDOW_VULKAN);
    zarn_context registers{};
    cpu = &registers;
    mark_init_thread();
    start_timers();
    Pc pc;
    game_is_running = true;
    if (!start_devices(pc)) return 1;
    boot();

    constexpr u64 first_pictures = 60, measured = 600;
    const auto before = wait_for(first_pictures);
    const auto start = std::chrono::steady_clock::now();
    auto after = wait_for(before.shown + measured);
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;

    std::vector<double>& latencies = after.latencies.samples;
    std::ranges::sort(latencies);
    const double median = latencies[measured / 2], retrace = 1000 / 60.0;
    std::printf(
        "picture: %.1f ms after its list, %.1f ms for 95 %% of them, ratio %.2f to a retrace; 600 in %.1f s (10 at best), "
        "%d left out\n",
        median, latencies[measured * 95 / 100], median / retrace, time.count(), int(after.leftOut - before.leftOut));
    std::fflush(stdout);
    std::_Exit(0);
}
