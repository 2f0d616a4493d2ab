/*
 * Starts and stops the sound library as a whole. sound_init ends an earlier run together with its
 * output, notes the length of the frames and hands over to sound_reinit, which sets the rate,
 * renews the run state, takes the memory, prepares the single parts and finally asks the game for
 * frames. sound_exit_keep_thread takes this down but leaves the output running, and sound_exit
 * stops that too. The order of the steps matters in both directions, because the mixer and the
 * frame callback use what is taken and freed here.
 */
#include "game/sound/library/setup.h"

#include "base/log.h"
#include "game/sound/library/data/transfers.h"
#include "game/sound/library/output/echo.h"
#include "game/sound/library/output/frames.h"
#include "game/sound/library/output/output.h"
#include "game/sound/library/output/sound_frames.h"
#include "game/sound/library/places/emitters.h"
#include "game/sound/library/run_state.h"
#include "game/sound/library/songs/song_player.h"
#include "game/sound/library/speech/streams.h"
#include "game/sound/library/voices/macro_commands.h"

namespace game {

using namespace synth;

const Live<SynthInfo> synth_info{0x8004F810};
constexpr Global<u8[20]> library_name_length{0x8002D890}, library_name{0x8002D8A4};  // the first is a text as long

constexpr u32 lowest_rate = 4000, highest_rate = 96000;
constexpr s32 failed = -1;

static RunState<Blocks> working_memory;

extern Routine<void()> sounds_forgotten_noop;  // does nothing: mods follow by it that all groups have left
GAME_ROUTINE(0x80014CF4, void, sounds_forgotten_noop)() {}

GAME_ROUTINE(0x80014374, u32, output_mode_from_flags)(u32 flags)
{
    constexpr std::pair<u32, u32> choices[] = {
        {LargeSampleCache, 2}, {LargerSampleCache, 3}, {LargestSampleCache, 4}, {SmallSampleCache, 0}};
    // The first flag that matches wins. The result picks an entry of sample_blocks_per_voice, and
    // without any of the flags it is 1.
    for (const auto& [flag, mode] : choices)
        if (flags & flag) return mode;
    return 1;
}

// Counted for a console with 50 retraces a second.
static u32 sound_frames_in(Ptr<f32> reserves)
{
    // At a rate of 32000 a retrace lasts 640 samples, or 1280 for long frames, which are counted
    // at half the pace.
    const f32 frames = f32(synth_output_rate) / (has_long_frames ? 25.0f : 50.0f) / orvane::frame_samples;
    // The one on top makes up for the part cut off, so the result lies between 1 and 256.
    return u32(std::clamp(truncate(frames * reserves[has_long_frames]), 0, 255)) + 1;
}

static void describe_library(u8 voices, u8 music_limit, u8 effect_limit)
{
    SynthInfo& info = synth_info;
    info.rate = u32(synth_output_rate);
    info.is_stereo = 1;
    info.sample_bits = 16;
    u32 length = 0;
    // The name ends where the other text has its zero, or at the size of the array.
    for (; length < library_name.size() && library_name_length[length]; ++length) info.name[length] = library_name[length];
    info.name[length] = 0;
    info.voices = voices;
    info.music_limit = music_limit;
    info.effect_limit = effect_limit;
}

static bool take_memory(u32 voices, u32 flags)
{
    const u32 blocks = voices * sample_blocks_per_voice[output_mode_from_flags(flags)],
              codebooks = voices * sound_frames_in(codebook_reserves);
    start_frames(*working_memory, sound_frames_in(list_reserves));
    // Allows for a transfer for each block and each codebook.
    start_transfers(*working_memory, blocks + codebooks);
    start_sound_frames(*working_memory, blocks, codebooks);
    // One check is enough for all three, and after a failure everything taken so far goes back.
    if (!working_memory->lacks_any()) return true;
    working_memory->give_back();
    return false;
}

GAME_ROUTINE(0x80010840, s32, sound_init)(u32 rate, u8 voices, u8 music_limit, u8 effect_limit, u16 delay_line_ms, u32 flags)
{
    // start_output leaves a running ring as it is, so the ring has to stop before the frame length
    // may change.
    sound_exit();
    audio_mutex_init();
    has_long_frames = bool(flags & LongSoundFrames);
    return sound_reinit(rate, voices, music_limit, effect_limit, delay_line_ms, flags);
}

GAME_ROUTINE(0x800108E0, s32, sound_reinit)(u32 rate, u8 voices, u8 music_limit, u8 effect_limit, u16 delay_line_ms, u32 flags)
{
    sound_exit_keep_thread();
    // The earlier run has already ended by now, so a bad rate leaves the library off.
    if (rate < lowest_rate || rate > highest_rate) return failed;
    voices = std::min<u8>(voices, orvane::max_voices);
    // The console can't meet every rate exactly. What it really plays at is kept, and the sizes
    // below follow from it.
    synth_output_rate = osAiSetFrequency(rate);
    // Has to stand between the exit above, which still needs the old state to free its blocks, and
    // take_memory, which fills the new one.
    RunStateBase::renew_all();
    sounds_forgotten_noop();
    if (!start_output(has_long_frames) || !take_memory(voices, flags)) {
        base::log("[sound] no room in the game's heap: there will be no sound");
        return failed;
    }

    describe_library(voices, music_limit, effect_limit);
    start_voices(voices, music_limit, effect_limit);
    set_song_tempo_rate(usual_tempo, no_byte);
    sound3d_init();
    for (auto& variable : macro_global_vars) variable = 0;
    sound_library_running = 1;
    delay_line_init(u32(synth_output_rate), delay_line_ms);
    // Comes last, since from here on synth_frame may be called and needs all of the above.
    services->start_frames(synth_frame);
    return 0;
}

GAME_ROUTINE(0x800109C0, void, sound_exit_keep_thread)()
{
    if (!sound_library_running) return;
    // Waits for twice as many new frames as the ring has buffers: with 3 buffers, from frame 100
    // to 106. If the output is halted those frames may never come, so that ends the wait too.
    const u64 silent = sound_frames_made() + 2 * output_buffer_count();
    while (sound_frames_made() < silent && !output_is_halted()) yield_hook();

    sound3d_shutdown();  // a mod that follows it may still call the library
    when_running([] {
        // First no new frame may begin, then the mixer has to finish, and only after that may the
        // memory that it reads be freed.
        sound_library_running = 0;
        services->stop_frames(synth_frame);
        wait_for_mixer();
        hold_back_output({});
        finish_transfers();
        free_delay_line();
        working_memory->give_back();
    });
}

GAME_ROUTINE(0x80010980, void, sound_exit)()
{
    sound_exit_keep_thread();
    stop_output();
}

GAME_ROUTINE(0x80010A00, u8, sound_is_initialised)() { return sound_library_running; }

// Null while the library is off, so callers have to check.
GAME_ROUTINE(0x80010A14, Ptr<SynthInfo>, sound_get_info)() { return sound_library_running ? address_of(synth_info) : nullptr; }

// What else the game's library answers. Nobody in it asks.
extern Routine<u32()> sound_return_zero, sound_static_address;
GAME_ROUTINE(0x800146AC, u32, sound_return_zero)() { return 0; }
GAME_ROUTINE(0x80014E00, u32, sound_static_address)() { return 0x8002C604; }

}
