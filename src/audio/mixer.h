// The course of an audio task: for each sound frame the voices, then their echoes, then the output.
#pragma once

#include "audio/delay_line.h"
#include "audio/mixer_log.h"

namespace dravik {

class HiresMix;

struct AudioTask {
    guest::Ptr<orvane::SoundFrame> frames;
    u32 frame_count;
    u32 microcode_data;  // an address
};

// The echoes of a sound frame, behind the last of the one before.
using Echoes = std::array<s16, std::tuple_size_v<FilterHistory> + frame_samples>;

// The steps in which the two mixers round differently.
class Arithmetic {
public:
    virtual ~Arithmetic() = default;

    // Adds the voice to the channels. Gives the last sample that each of them got.
    virtual Levels mix_voice(const VoiceBlock& voice, Channels& channels) const = 0;
    virtual void feed_back(const DelayLine& line, const Echoes& echoes, Samples& effects) const = 0;
};

// A voice that is cut off would click. So its last sample goes into a level that stays in the mix, and dies away.
s32 next_base_volume(s32 volume, u32 stopped_voices, const orvane::MixState& state, std::size_t channel);

// The mix in high quality, if there is one, follows each step.
void mix_task(const TaskMemory& memory, const AudioTask& task, const Arithmetic& arithmetic, HiresMix* hires = nullptr,
              MixerLog log = {});

}
