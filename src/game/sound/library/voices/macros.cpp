#include "game/sound/library/voices/macros.h"

#include "game/sound/library/voices/hardware_routines.h"
#include "game/sound/library/voices/macro_commands.h"

namespace game::synth {

constexpr u32 most_steps = 32;  // in a tick, so that a loop without a wait can't hang the game

static void begin(Voice& voice)
{
    hw_voice_stop(voice.index());
    const Note& note = voice.note;
    static_cast<Performance&>(voice) = {.channel = find_channel(note.channel),
                                        .slot = note.channel.slot,
                                        .track = note.track,
                                        .volume_group = note.volume_group,
                                        .start_volume = to_level(note.volume),
                                        .volume{to_level(note.volume)},
                                        .pan{to_level(note.pan)},
                                        .previous_key = note.key};
    voice.is_starting = false;
    if (!voice.channel) return;
    voice.previous_key = voice.channel->last_key == no_byte ? note.key : voice.channel->last_key;
    voice.channel->set_last_key(note.key);
    voice.channel->owner = &voice;
}

// The next wait in ticks counts from where this one was due, so that a rhythm doesn't drift.
static void go_on_waiting(Voice& voice)
{
    const bool ends_early =
        (voice.waits_for_release && voice.is_let_go()) || (voice.waits_for_sample_end && !hw_voice_is_active(voice.index()));
    const bool is_due = voice.wait_until != no_time_limit && voice.clock >= voice.wait_until;
    if (!ends_early && !is_due) return;
    voice.last_wait_end = ends_early ? voice.clock : voice.wait_until;
    voice.wait_until = 0;
}

void run_sound_macro(Voice& voice, s32 time)
{
    if (voice.is_starting) begin(voice);
    if (voice.release_jump && voice.is_let_go()) {
        voice.place = std::exchange(voice.release_jump, {});
        voice.wait_until = 0;
    }

    const bool waits = voice.wait_until != 0;
    for (u32 i = 0; i < most_steps && !waits; ++i)
        if (execute_step(voice, read<command::StoredStep>(voice.place.macro, voice.place.step++)) == Flow::Pauses) break;
    voice.clock += time;
    if (waits) go_on_waiting(voice);
}

}
