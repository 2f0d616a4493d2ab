// Makes of the game's buffers what the device plays, and keeps the device's queue at its length. For any thread.
#pragma once

#include "audio/hires/hires_output.h"
#include "audio/output/output_limiter.h"
#include "audio/output/output_resampler.h"
#include "audio/output/wav_dump.h"
#include "audio/sound_options.h"

namespace dravik {

class OutputPath {
public:
    static constexpr u32 output_rate = 48000;

    // In milliseconds: what waits at the device, so that it never runs dry. With the game's ring and the filters, that is
    // the most that lets each sound reach the device within 80 ms of its start.
    static constexpr f64 target_latency = 29;

    // After a pause of the game the queue is longer for a while, which bridges the next one. What goes beyond this is left
    // over from a time when the device stood still.
    static constexpr f64 most_latency = 100;

    struct Conditions {
        u32 game_rate;
        bool high_quality;  // the mix at twice the game's rate is heard
        f64 volume;         // in percent
        u32 queued_frames;  // at the device
    };

    OutputPath(const SoundOptions& options, HiresOutput& hires);

    // The frames lie in the game's memory. The result is stereo, and holds until the next call.
    std::span<const f32> process(std::span<const u32> frames, const Conditions& conditions);

    // Some lines on the sound so far. The peak and the queue's length are those since the last report.
    void print_report();

private:
    struct Totals {
        u32 buffers = 0, drained = 0, found_empty = 0;
        u64 samples = 0;
    };
    struct SinceReport {
        u32 buffers = 0;
        f32 peak = 0;
        f64 latency_sum = 0, longest_latency = 0;
    };

    HiresOutput& hires;
    std::mutex mutex;  // taken before that of the HiresOutput
    u32 input_rate = 0;
    f64 smoothed_latency = target_latency;
    f32 last_gain = 0;
    std::array<f32, 2> last_frame{};  // before the limiter
    OutputResampler resampler;
    OutputLimiter limiter{output_rate};
    std::vector<f32> input, output;
    std::optional<WavDump> audio_dump, output_dump;
    Totals totals;
    SinceReport recent;

    bool follow_rate(const Conditions& conditions);  // whether it has changed
    void convert(std::span<const u32> frames, bool high_quality);
    void correct_drift(u32 queued_frames);
    void join();
    void follow_gap();
    void catch_up();
};

}
