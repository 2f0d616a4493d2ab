// The game's sound on its way to the PC's speakers.
#pragma once

#include "guest/memory.h"

#include <atomic>
#include <memory>
#include <span>
#include <vector>

#include <SDL.h>

namespace dravik {

class SoundOutput {
    struct FreeStream {
        void operator()(SDL_AudioStream* stream) const { SDL_FreeAudioStream(stream); }
    };

    SDL_AudioDeviceID device = 0;
    std::atomic<u32> game_rate = 48000;

    // The game's thread that plays sound owns the rest.
    std::unique_ptr<SDL_AudioStream, FreeStream> stream;  // from the game's rate to the device's
    std::vector<f32> samples;

public:
    bool open();  // false, after a message to the player, without a device
    void set_frequency(u32 rate);
    void queue(std::span<const u32> frames);  // each a left and a right sample
    u32 get_frames_remaining() const;         // at the game's rate, beyond one retrace
};

}
