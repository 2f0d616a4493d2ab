// The renderer, as the console's operating system drives it.
#pragma once

#include "app/texture_packs.h"
#include "os/renderer_context.h"
#include "renderer/present/application.h"
#include "renderer/tools/dumps/frame_dumper.h"
#include "renderer/tools/inspector/inspector.h"

namespace dravik {

class GameRenderer final : public miravon::renderer::RendererContext {
    TexturePacks& texture_packs;
    Vantor::UserConfiguration choice;  // the player's, as far as it is in force
    const std::unique_ptr<Vantor::FrameDumper> frame_dumper = Vantor::FrameDumper::createFromEnvironment();
    const std::unique_ptr<Vantor::DeveloperTools> inspector;  // null without developers
    Vantor::Application application;
    miravon::renderer::SetupResult setup_result;
    u32 told_refresh_rate = 0;

public:
    GameRenderer(SDL_Window* window, TexturePacks& texture_packs, Vantor::Overlay* overlay = nullptr);

    miravon::renderer::SetupResult get_setup_result() const override { return setup_result; }
    u32 get_chosen_api() const override;
    void send_dl(const miravon::OSTask& task) override;
    void send_dummy_workload(guest::Ptr<void> framebuffer) override;
    void update_screen(const miravon::VideoRegisters& registers) override;
    u32 get_display_framerate() const override { return application.refreshRate(); }
    void enable_instant_present() override { application.setPresentationMode(Vantor::PresentationMode::PresentEarly); }
    f32 get_resolution_scale() const override { return application.resolutionScale(); }

    Vantor::Application& get_application() { return application; }
};

}
