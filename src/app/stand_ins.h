// In the places of what the program doesn't have yet. Each does nothing and says so once.
#pragma once

#include "os/host.h"

namespace dravik {

class EmptyPicture : public miravon::renderer::RendererContext {
public:
    EmptyPicture();
    miravon::renderer::SetupResult get_setup_result() const override { return miravon::renderer::SetupResult::Success; }
    u32 get_chosen_api() const override { return 0; }
    void update_config(const miravon::renderer::GraphicsConfig&) override {}
    void send_dl(const miravon::OSTask&) override {}
    void send_dummy_workload(guest::Ptr<void>) override {}
    void update_screen(const miravon::VideoRegisters&) override {}
    u32 get_display_framerate() const override { return 60; }
};

// Runs a sound task.
s32 leave_silent(u8* signal_memory, u32 microcode);

void have_no_launcher();

}
