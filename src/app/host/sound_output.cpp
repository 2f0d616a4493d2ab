#include "app/host/sound_output.h"

#include "base/errors.h"
#include "base/log.h"
#include "settings/settings.h"

#include <SDL.h>

#include <cstdlib>

namespace dravik {

// What the device itself holds is only delay, since the queue before it bridges the game's pauses. But sound servers need so
// much to play without gaps while the PC is busy. It is asked of them by name: larger buffers of SDL's would also empty the
// queue in larger steps.
constexpr char server_latency[] = "20";  // milliseconds
constexpr u16 device_frames = 256;

bool SoundOutput::open_device()
{
    SDL_AudioSpec wanted{};
    wanted.freq = OutputPath::output_rate;
    wanted.format = AUDIO_F32SYS;
    wanted.channels = 2;
    wanted.samples = device_frames;
    const u32 opened = SDL_OpenAudioDevice(nullptr, false, &wanted, nullptr, 0);
    if (opened == 0) return false;
    SDL_PauseAudioDevice(opened, false);
    const std::lock_guard lock(device_mutex);
    device = opened;
    return true;
}

bool SoundOutput::open()
{
    setenv("PULSE_LATENCY_MSEC", server_latency, false);
    if (SDL_InitSubSystem(SDL_INIT_AUDIO) == 0 && open_device()) return was_opened = true;
    base::report_error("No audio device could be found. Please make sure an audio device is available.\n"
                       "Error opening audio device: " +
                       std::string(SDL_GetError()));
    return false;
}

// It is gone when it was unplugged, or when the sound server has ended.
void SoundOutput::reopen_lost_device()
{
    if (!was_opened || SDL_GetAudioDeviceStatus(device) != SDL_AUDIO_STOPPED) return;
    const auto now = std::chrono::steady_clock::now();
    if (now < next_attempt) return;
    next_attempt = now + std::chrono::seconds(1);
    {
        const std::lock_guard lock(device_mutex);
        SDL_CloseAudioDevice(std::exchange(device, 0));
    }
    if (open_device()) base::log("[audio] the device was lost, and opened again");
}

u32 SoundOutput::queued_frames() const { return SDL_GetQueuedAudioSize(device) / u32(2 * sizeof(f32)); }

void SoundOutput::mix(const miravon::OSTask& task)
{
    mixer.run({task.data.as<orvane::SoundFrame>(), task.data_size, task.microcode_data.address}, orvane_mix_high_quality);
}

void SoundOutput::queue(std::span<const u32> frames)
{
    const std::lock_guard lock(device_mutex);
    const bool high_quality = mixer.orvane_hires_mix_active(orvane_mix_high_quality);
    const std::span<const f32> samples = path.process(frames, {game_rate, high_quality, main_volume, queued_frames()});
    SDL_QueueAudio(device, samples.data(), u32(samples.size_bytes()));
}

u32 SoundOutput::get_frames_remaining() const
{
    const std::lock_guard lock(device_mutex);
    const u64 queued = u64(queued_frames()) * game_rate / OutputPath::output_rate;
    const u64 one_retrace = game_rate / 60;
    return queued > one_retrace ? u32(queued - one_retrace) : 0;
}

}
