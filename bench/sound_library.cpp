// What the sound library costs the game's threads in a retrace, and how fast it decodes speech beside libgsm.

#include "bench/report.h"
#include "bench/time.h"
#include "cartridge/image.h"
#include "cartridge/sound/song.h"
#include "game/sections.h"
#include "game/sound/library/songs/songs.h"
#include "game/sound/library/sounds.h"
#include "game/sound/library/speech/gsm.h"
#include "game/sound/library/voices/voices.h"
#include "tests/game/sound/library/rig.h"

#include <gsm.h>

#include <cmath>
#include <thread>

namespace bench {

using namespace game;
using namespace cartridge::sound;

// The routine defined further down with GAME_ROUTINE belongs to this section.
constexpr Section section = Section::Added;

// Two sines whose sum stays within 8000 either way, so the cast to s16 cannot overflow. The inner
// sine makes the first one's pitch sway slowly.
static s16 wave(u32 i) { return s16(6000 * std::sin(i * 0.2 + std::sin(i * 0.003) * 40) + 2000 * std::sin(i * 1.3)); }

// Each voice goes through a long sample at its own place, so the cache keeps reading.
static void measure_frames()
{
    Sample sample{.values = {}, .loop_length = 400'000};
    for (u32 i = 0; i < sample.loop_length; ++i) sample.values.push_back(wave(i));
    Bank bank;
    const u16 macro = bank.add_macro(
        one_shot(bank.add_sample(sample), {command::Vibrato{.cents = 20, .period = command::milliseconds(200)}}));
    bank.add_effects(rig::effect_group, {{0, {.object = macro, .key = 67}}});
    bank.add_songs(rig::song_group, {.programs = {{0, {.object = macro}}}, .songs = {{0, {}}}});
    rig::start(bank.files(), 32, 16);
    rig::state.mixes = false;

    Song song{.tracks = {}, .loop_end = 4 * beat};
    // The channel goes 10, then 3 to 8, then round from 1 to 8 until there are 16 tracks; 9 never
    // comes. Each pattern has eight notes, one in every half beat of the four beats, and each
    // lasts until the next, so the song has no rests.
    for (u8 channel = 10; song.tracks.size() < 16; channel = channel % 8 + 1) {
        Pattern pattern;
        for (u32 tick = 0; tick < song.loop_end; tick += beat / 2) pattern.note(tick, 50 + channel, beat / 2);
        song.tracks.push_back({channel, {{0, pattern}}});
    }
    start_group_song(rig::song_group, 0, rig::in_memory(song_file(song)), nullptr);
    // These 160 retraces come before the measurement. An effect starts in each tenth, so 16
    // effects and the song have been started when the clock begins.
    for (int i = 0; i < 16 * 10; ++i) {
        if (i % 10 == 0) sound_start_fx(0, 127, 64);
        rig::retrace();
    }

    // This clock counts only what the calling thread computes, not its sleep nor the work of other
    // threads. The voices are counted after the 6000 retraces, so the label tells how many are
    // active at the end.
    const f64 frame = thread_milliseconds([] { rig::retrace(); }, 6000);
    const auto sounding = std::ranges::count_if(synth::voices(), &synth::HardwareVoice::is_active, &synth::Voice::hardware);
    report("retrace with " + std::to_string(sounding) + " voices and a song", frame, "ms", at_most(0.3));
}

static void measure_speech()
{
    constexpr int frames = 500, rounds = 40 * frames;
    const gsm encoder = gsm_create(), decoder = gsm_create();
    static gsm_frame packed[frames];
    gsm_signal samples[speech_frame_samples];
    // The counter runs on from frame to frame, so the wave has no break between them.
    for (u32 i = 0; gsm_frame & frame : packed) {
        for (gsm_signal& sample : samples) sample = wave(i++);
        gsm_encode(encoder, samples, frame);
    }
    const Local<GsmDecoderState> state;
    const Local<s16> output(speech_frame_samples);
    const Local<u8> input(sizeof packed);
    write_bytes(input, {packed[0], sizeof packed});

    // Both decoders share this counter. The first leaves it at 20000, a multiple of 500, so libgsm
    // also begins at frame 0 and meets the same frames in the same order. The order matters
    // because a GSM decoder carries state from one frame to the next.
    int i = 0;
    const auto decode = [&] { gsm_decode_packed(*state, input + i++ % frames * sizeof(gsm_frame), output); };
    const f64 ours = thread_milliseconds(decode, rounds);
    const f64 peer = thread_milliseconds([&] { gsm_decode(decoder, packed[i++ % frames], samples); }, rounds);
    report("frame of speech", 1000 * ours, "us", at_most(1.5, "libgsm", 1000 * peer));
}

extern Routine<void(u32)> measure;
GAME_ROUTINE(0x80900000, void, measure)(u32)
{
    const rig::Rig devices;
    measure_frames();
    measure_speech();
    // The main thread sleeps in an endless loop, so the process has to end here.
    std::_Exit(0);
}

}

int main()
{
    using namespace game;
    start_memory();
    cartridge::write_to_memory();
    register_sections();
    zarn::overlays::init_overlays();
    zarn::overlays::load_overlays(0x1000, 0x80000400, 1 << 20);

    static zarn_context registers{};
    cpu = &registers;
    mark_init_thread();
    OSThread& thread = *Ptr<OSThread>(0x80900100);
    osCreateThread(thread, 1, bench::measure, 0, 0x80A00000, 5);
    osStartThread(thread);
    for (;;) std::this_thread::sleep_for(std::chrono::hours(1));
}
