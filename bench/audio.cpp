// What sound costs: the mixers as a share of one core, the resampler beside libsamplerate's, and the delay on the way out.

#include "bench/report.h"
#include "bench/time.h"
#include "tests/audio/tasks.h"

#include <random>

#include <samplerate.h>

constexpr u32 output_rate = OutputPath::output_rate, hires_rate = 2 * game_rate;

constexpr int runs = 200;

static void fill_task(bool is_adpcm)
{
    std::mt19937 random;
    for (u32 i = 0; i < 4096; ++i) recording[i] = s16(random());
    for (u32 index = 0; index < 2; ++index) {
        orvane::SoundFrame& frame = new_frame(index, output + index * frame_samples);
        for (u16 i = 0; i < orvane::max_voices; ++i) {
            const u16 pitch = u16(0x0801 + 0xC0 * i);
            orvane::Voice& voice = add_voice(frame, position_after(index, pitch), pitch);
            std::ranges::fill(voice.envelope, half_gain / 16);
            std::ranges::fill(voice.envelope_step, 1000);
            if (!is_adpcm) continue;
            voice.adpcm_frames[0] = voice.segments[0].first_bytes / 2 / orvane::adpcm_frame_samples + 1;
            voice.segments[0].first_bytes = (voice.adpcm_frames[0] + 1) / 2 * u32(sizeof(orvane::AdpcmGroup));
            voice.format_word = recording.address;
        }
    }
}

static void measure_mixer(const std::string& name, OrvaneMode mode, const Limit& limit = {})
{
    HiresOutput hires;
    TaskMixer mixer(mode, hires);
    const auto percent_of_core = [&](bool is_adpcm) {
        fill_task(is_adpcm);
        return 100 * fastest(runs, [&] { mixer.run(task_of(2), true); }) / (2 * frame_samples * 1000.0 / game_rate);
    };
    report("mixing 32 voices, " + name, percent_of_core(false), "%", limit);
    report("the same from ADPCM", percent_of_core(true), "%", limit);
}

// The medium converter passes 90 % of the band, as ours does.
static void measure_resampler()
{
    std::vector<f32> input(2 * hires_rate / 20, 0.5f), result;
    OutputResampler resampler;
    resampler.set_rates(hires_rate, output_rate);
    const double ours = fastest(runs, [&] {
        result.clear();
        resampler.process(input, result);
    });

    result.resize(2 * input.size());
    SRC_STATE* const converter = src_new(SRC_SINC_MEDIUM_QUALITY, 2, nullptr);
    SRC_DATA job{
        input.data(), result.data(), std::ssize(input) / 2, std::ssize(result) / 2, 0, 0, 0, f64(output_rate) / hires_rate};
    const double theirs = fastest(runs, [&] { src_process(converter, &job); });
    src_delete(converter);
    report("resampling a second of sound", 20 * ours, "ms", at_most(1, "libsamplerate", 20 * theirs));
}

// Only the wait at the device is measured: the game fills a buffer four places ahead in its ring, and the filters and the
// limiter take a fixed time. Each retrace comes up to so many milliseconds late.
static void measure_playback(f64 device_speed, f64 lateness)
{
    constexpr f64 before_queue = 4 * frame_samples * 1000.0 / game_rate + (48 + 32) * 1000.0 / hires_rate + 3;
    std::mt19937 random;
    Playback playback;
    f64 late = 0;
    for (int i = 0; i < 5 * 60 * 60; ++i) {
        if (i == 5 * 60) playback.longest_latency = 0;  // the queue has found its length
        const f64 was_late = std::exchange(late, std::uniform_real_distribution(0.0, lateness / 1000)(random));
        playback.retrace(device_speed, 1.0 / 60 + late - was_late);
    }
    const std::string device = device_speed < 1 ? "slow" : "fast";
    const std::string what = "sound to a " + device + " device, retraces " + std::to_string(int(lateness)) + " ms late";
    report(what, before_queue + playback.longest_latency, "ms", at_most(80));
    report("gaps in five minutes of it", playback.gaps, "", at_most(0));
}

int main()
{
    start_console();
    measure_mixer("high quality", OrvaneMode::Default, at_most(3));
    measure_mixer("original", OrvaneMode::Native);
    measure_mixer("as the microcode", OrvaneMode::Microcode);
    measure_resampler();
    for (const f64 speed : {0.9998, 1.0002})
        for (const f64 lateness : {1, 15}) measure_playback(speed, lateness);
}
