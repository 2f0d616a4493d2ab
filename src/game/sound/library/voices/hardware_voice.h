// The part of a voice that plays a sample: where it stands, how fast it goes, and its envelope.
#pragma once

#include "game/sound/library/data/formats.h"
#include "game/sound/library/data/tables.h"

namespace game::synth {

struct Sample {
    u32 address = 0;  // in the memory or on the cartridge
    bool is_compressed = false;
    u32 length = 0;
    u32 loop_start = 0, loop_length = 0;

    s64 loop_end() const { return s64(loop_start) + loop_length; }
};

constexpr s32 look_ahead = 6;  // samples behind each run that the mixer interpolates with
constexpr u16 quick_release_ms = 20;

// The samples that a voice needs for one sound frame. Places count from the start of the first run.
struct Window {
    struct Run {
        u32 first;
        s32 count;  // without the look-ahead
    };

    Run run;
    std::optional<Run> loop = {};     // where playing goes on behind the run,
    std::optional<s32> restart = {};  // or else here, unless the run is long enough
    s32 start = 0;
    bool is_last = false;
};

class Envelope {
public:
    EnvelopeTable shape;

    void start();
    void release();
    bool is_released() const { return phase == Phase::Release; }
    bool advance(bool key_held);  // by a sound frame; false when it has died away
    f32 level() const { return now; }

private:
    enum class Phase { Attack, Decay, Sustain, Release };
    void enter(Phase next, u16 milliseconds, f32 first, f32 last);

    Phase phase = Phase::Attack;
    u32 duration = 0, elapsed = 0;  // in milliseconds with 16 bits of fraction
    f32 from = 0, to = 0, now = 0;
};

class HardwareVoice {
public:
    Envelope envelope;
    Gains gains{};

    void reset();  // it is silent until it is triggered
    void load(const Sample& sample, u32 start);
    void trigger();
    void set_pitch(u16 wanted);
    void release_key() { key_held = false; }
    bool is_key_held() const { return key_held; }
    void stop();  // at once
    void silence() { state = State::Silent; }
    bool is_active() const { return state != State::Silent; }
    u8 times_triggered() const { return triggers; }  // goes round

    // Up to where the mixer is done with the sample. It is two lists of sound frames behind.
    u32 played_position() const { return earlier_positions[1]; }
    void begin_list();

    // For each sound frame, in this order.
    u32 take_cut_off_entry();  // as a bit, if it was stopped in the middle of a wave
    const Sample& sample() const { return playing; }
    Window plan_window() const;
    void advance(const Window& window, orvane::Voice& entry, std::optional<u32> entry_index);

private:
    enum class State { Silent, Starting, Sounding };
    bool plays_straight() const;
    void move_on();

    State state = State::Silent;
    u8 triggers = 0;
    Sample playing;
    bool key_held = false;
    u16 pitch = orvane::pitch_one;
    f64 position = 0;
    std::array<u32, 2> earlier_positions{};
    Gains volumes{};  // at the end of the last sound frame
    u32 entry_bit = 0, cut_off_bit = 0;
};

}
