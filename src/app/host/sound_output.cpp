#include "app/host/sound_output.h"

#include "base/errors.h"
#include "settings/settings.h"

#include <SDL.h>

namespace dravik {

bool SoundOutput::open()
{
    SDL_AudioSpec wanted{};
    wanted.freq = OutputPath::output_rate;
    wanted.format = AUDIO_F32SYS;
    wanted.channels = 2;
    wanted.samples = 256;
    device = SDL_InitSubSystem(SDL_INIT_AUDIO) == 0 ? SDL_OpenAudioDevice(nullptr, false, &wanted, nullptr, 0) : 0;
    if (device == 0) {
        base::report_error("No audio device could be found. Please make sure an audio device is available.\n"
                           "Error opening audio device: " +
                           std::string(SDL_GetError()));
        return false;
    }
    SDL_PauseAudioDevice(device, false);
    return true;
}

u32 SoundOutput::queued_frames() const { return SDL_GetQueuedAudioSize(device) / u32(2 * sizeof(f32)); }

void SoundOutput::mix(const miravon::OSTask& task)
{
    mixer.run({task.data.as<orvane::SoundFrame>(), task.data_size, task.microcode_data.address}, orvane_mix_high_quality);
}

void SoundOutput::queue(std::span<const u32> frames)
{
    const bool high_quality = mixer.orvane_hires_mix_active(orvane_mix_high_quality);
    const std::span<const f32> samples = path.process(frames, {game_rate, high_quality, main_volume, queued_frames()});
    SDL_QueueAudio(device, samples.data(), u32(samples.size_bytes()));
}

u32 SoundOutput::get_frames_remaining() const
{
    const u64 queued = u64(queued_frames()) * game_rate / OutputPath::output_rate;
    const u64 one_retrace = game_rate / 60;
    return queued > one_retrace ? u32(queued - one_retrace) : 0;
}

}
