// The PC, as the console needs it.
#pragma once

#include "app/host/sound_output.h"
#include "app/run_settings.h"
#include "app/texture_packs.h"
#include "base/folders.h"
#include "enhancements/hires/packs.h"
#include "input/input.h"
#include "os/host.h"

namespace Vantor {
class Overlay;
}

namespace dravik {

class PcHost : public miravon::Host {
    const RunSettings& settings;
    u16 told_buttons[4] = {};
    bool told_rumble[4] = {};

    bool is_scripted(s32 port) const { return port == 0 || port < settings.player_limit; }

public:
    zarninput::Input input;
    SoundOutput sound{settings.sound};
    ScriptClock clock;
    TexturePacks texture_packs;
    HiresPacks hires_packs{std::bind_front(&TexturePacks::trigger_texture_pack_update, &texture_packs),
                           base::program_folder() / demonstration_pictures};
    Vantor::Overlay* overlay = nullptr;     // set before the renderer starts
    std::atomic<u64> controller_reads = 0;  // of the first port

    explicit PcHost(const RunSettings& settings) : settings(settings) {}

    std::unique_ptr<miravon::renderer::RendererContext> create_render_context() override;
    bool run_task(const miravon::OSTask& task) override;

    void queue_samples(std::span<const u32> frames) override { sound.queue(frames); }
    u32 get_frames_remaining() override { return sound.get_frames_remaining(); }
    void set_frequency(u32 frequency) override { sound.set_frequency(frequency); }

    void poll_input() override { input.poll_input(); }
    std::optional<miravon::HostInput> get_input(s32 port) override;
    miravon::ConnectedDeviceInfo get_connected_device_info(s32 port) override;
    void set_rumble(s32 port, bool on) override;

    void vi_callback() override { input.update_rumble(); }

    bool is_rewind_held() const;  // by player 1, or by the script
};

}
