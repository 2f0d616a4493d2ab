// A PC that keeps what the console sends it and answers as the test wishes, and a console whose devices run on it.
#pragma once

#include "base/mailbox.h"
#include "os/host.h"
#include "tests/system.h"

#include <vector>

struct FakeHost : miravon::Host {
    // What has arrived.
    base::Mailbox<miravon::OSTask> display_lists;
    base::Mailbox<miravon::VideoRegisters> screens;
    base::Mailbox<Ptr<void>> blank_pictures;
    base::Mailbox<std::vector<u32>> sounds;
    base::Mailbox<std::pair<s32, bool>> rumbles;

    // What it answers.
    miravon::renderer::SetupResult setup_result = miravon::renderer::SetupResult::Success;
    std::function<void(const miravon::OSTask& task)> draw = [](const miravon::OSTask&) {};  // takes as long as drawing does
    std::function<bool(const miravon::OSTask& task)> mix = [](const miravon::OSTask&) { return true; };
    std::atomic<void (*)()> after_retrace = +[] {};  // the next one waits for it
    std::atomic<u32> frames_remaining = 0;
    std::atomic<bool> can_draw = false;
    std::optional<miravon::HostInput> inputs[4];
    miravon::ConnectedDeviceInfo connected[4];

    struct Renderer : miravon::renderer::RendererContext {
        FakeHost& host;

        explicit Renderer(FakeHost& host) : host(host) {}
        miravon::renderer::SetupResult get_setup_result() const override { return host.setup_result; }
        u32 get_chosen_api() const override { return 2; }
        void send_dl(const miravon::OSTask& task) override { host.draw(task), host.display_lists.push(task); }
        void send_dummy_workload(Ptr<void> framebuffer) override { host.blank_pictures.push(framebuffer); }
        void update_screen(const miravon::VideoRegisters& registers) override { host.screens.push(registers); }
        u32 get_display_framerate() const override { return 144; }
    };
    std::unique_ptr<miravon::renderer::RendererContext> create_render_context() override
    {
        return std::make_unique<Renderer>(*this);
    }
    bool run_task(const miravon::OSTask& task) override { return mix(task); }
    void queue_samples(std::span<const u32> frames) override { sounds.push({frames.begin(), frames.end()}); }
    u32 get_frames_remaining() override { return frames_remaining; }
    void set_frequency(u32) override {}
    void poll_input() override {}
    std::optional<miravon::HostInput> get_input(s32 port) override { return inputs[port]; }
    miravon::ConnectedDeviceInfo get_connected_device_info(s32 port) override { return connected[port]; }
    void set_rumble(s32 port, bool on) override { rumbles.push({port, on}); }
    void gfx_init_callback() override { can_draw = true; }
    void vi_callback() override { after_retrace.load()(); }
};

class Machine : public System {
protected:
    FakeHost host;

    void SetUp() override
    {
        System::SetUp();
        ASSERT_TRUE(miravon::start_devices(host));
    }
    void TearDown() override
    {
        miravon::stop_devices();
        miravon::game_is_running = false;
        System::TearDown();
    }

    // For the test's own calls, which can't wait in a queue. Null when nothing comes within five seconds.
    static miravon::Message wait_for_message(miravon::MessageQueue& queue)
    {
        for (int tries = 0; tries < 60000; ++tries) {
            if (const auto message = miravon::try_receive(queue)) return *message;
            miravon::yield_self();
        }
        return nullptr;
    }
};
