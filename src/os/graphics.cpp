#include "base/threads.h"
#include "os/device_threads.h"

#include <atomic>

namespace miravon {

static std::atomic<u32> display_refresh_rate = 60;

u32 get_display_refresh_rate() { return display_refresh_rate; }

namespace renderer {

std::string get_graphics_api_name(u32 api_option)
{
    constexpr const char* names[] = {"Auto", "D3D12", "Vulkan", "Metal"};
    return api_option < std::size(names) ? names[api_option] : "[Unknown graphics API]";
}

static std::string error_of(const RendererContext& context)
{
    const std::string api = get_graphics_api_name(context.get_chosen_api());
    const std::string advice = "\nPlease make sure your GPU drivers and your OS are up to date.";
    switch (context.get_setup_result()) {
    case SetupResult::Success: return "";
    case SetupResult::NoLibraries:
        return "Failed to load dynamic libraries. Make sure the DLLs are next to the zarn executable.";
    case SetupResult::ApiNotSupported:
        return api + " is not supported on this platform. Please select a different graphics API.";
    case SetupResult::ApiNotUsable: return "Unable to initialize " + api + "." + advice;
    case SetupResult::NoDevice: break;
    }
    return "Unable to find compatible graphics device." + advice;
}

}

namespace {

struct Perform {
    renderer::RendererContext& context;

    void operator()(const OSTask& task) const
    {
        context.send_dl(task);
        post_event(OSEvent::DisplayProcessor);
    }
    void operator()(const VideoRegisters& registers) const
    {
        context.update_screen(registers);
        display_refresh_rate = context.get_display_framerate();
    }
    void operator()(const GraphicsThread::BlankPicture& picture) const { context.send_dummy_workload(picture.framebuffer); }
};

}

GraphicsThread::GraphicsThread(Host& host) : host(host), thread([this] { run(); }) {}

void GraphicsThread::run()
{
    base::name_thread("Gfx Thread");
    const auto context = host.create_render_context();
    const std::string error = renderer::error_of(*context);
    if (error.empty()) host.gfx_init_callback();
    setup.set_value(error);
    if (!error.empty()) return;

    while (const auto action = actions.pop()) std::visit(Perform{*context}, *action);
}

std::string GraphicsThread::setup_error() { return setup.get_future().get(); }

void GraphicsThread::stop()
{
    actions.close_and_clear();
    if (thread.joinable()) thread.join();
}

}
