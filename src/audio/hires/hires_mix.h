// The mix in high quality: the same task once more, in floats and at twice the game's rate. The game never sees it.
#pragma once

#include "audio/hires/hires_echoes.h"
#include "audio/hires/hires_output.h"

namespace dravik {

class HiresMix {
    static constexpr std::size_t filter_size = 96;

    struct Bus {
        std::array<HiresSamples, 3> channels{};                   // left, right and rear
        std::array<std::array<f32, filter_size>, 2> histories{};  // of left and right

        void start_frame(f32 rear_base);
        std::array<f32, filter_size + hires_samples> behind_history(std::size_t side, f32 base);
    };

    HiresOutput& output;

    // Up to its own pitch a voice has nothing above half the game's rate, so whatever is there is filtered out.
    // A voice that is played higher keeps it.
    Bus filtered, bright;
    Bus& bus_of(bool is_high) { return is_high ? bright : filtered; }
    std::array<s32, 3> bright_base{};  // what stopped voices left there
    HiresSamples effects{};
    Samples stored_rear{};
    HiresVoices voices;
    HiresEchoes echoes;

    void send(const HiresSamples& samples, const VoiceBlock& voice, Bus& bus);

public:
    explicit HiresMix(HiresOutput& output) : output(output) {}

    // In this order, each beside the same step of the 16-bit mix.
    void start_task(const Samples& rear);
    void start_frame(const Levels& base, u32 stopped_voices, const orvane::MixState& state);
    void add_voice(const VoiceBlock& voice);
    void add_echoes(const TaskMemory& memory, const DelayLine& line, const FilterHistory& history);
    void note_written(const DelayLine& line, const Samples& samples) { echoes.note_written(line, samples); }
    void finish_frame(const Levels& base, guest::Ptr<u32> buffer, const HiresOutput::Words& words);
    void finish_task(const Samples& rear) { stored_rear = rear; }
};

}
