#include "app/sound_output.h"

#include "base/errors.h"
#include "settings/settings.h"

namespace dravik {

constexpr u32 output_rate = 48000;
constexpr u32 latency = output_rate * 40 / 1000;  // what waits at the device, so that it never runs dry

constexpr u32 frame_size = 2 * sizeof(f32);

bool SoundOutput::open()
{
    SDL_AudioSpec wanted{};
    wanted.freq = output_rate;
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
    set_frequency(game_rate);
    return true;
}

void SoundOutput::set_frequency(u32 rate)
{
    if (stream && rate == game_rate) return;
    game_rate = rate;
    stream.reset(SDL_NewAudioStream(AUDIO_F32SYS, 2, int(rate), AUDIO_F32SYS, 2, output_rate));
    if (!stream) std::fprintf(stderr, "Sound at %u Hz can't be played: %s\n", rate, SDL_GetError());
}

void SoundOutput::queue(std::span<const u32> frames)
{
    if (!stream) return;
    const f32 gain = f32(main_volume / 100 * 0.5) / 32768;
    samples.clear();
    for (const u32 frame : frames) {
        samples.push_back(f32(s16(frame >> 16)) * gain);
        samples.push_back(f32(s16(frame)) * gain);
    }
    SDL_AudioStreamPut(stream.get(), samples.data(), int(samples.size() * sizeof(f32)));
    samples.resize(std::size_t(SDL_AudioStreamAvailable(stream.get())) / sizeof(f32));
    SDL_AudioStreamGet(stream.get(), samples.data(), int(samples.size() * sizeof(f32)));

    const std::size_t count = samples.size() / 2;
    if (SDL_GetQueuedAudioSize(device) == 0 && count < latency) samples.insert(samples.begin(), 2 * (latency - count), 0);
    SDL_QueueAudio(device, samples.data(), u32(samples.size() * sizeof(f32)));
}

u32 SoundOutput::get_frames_remaining() const
{
    const u64 queued = u64(SDL_GetQueuedAudioSize(device)) / frame_size * game_rate / output_rate;
    const u64 one_retrace = game_rate / 60;
    return queued > one_retrace ? u32(queued - one_retrace) : 0;
}

}
