#include "game/sound/library/voices/voice_update.h"

#include "game/sound/library/voices/hardware_routines.h"
#include "game/sound/library/voices/macros.h"
#include "game/sound/library/voices/notes.h"
#include "game/sound/library/voices/volume_groups.h"

namespace game::synth {

using namespace command;

constexpr s32 switch_threshold = 8064;
constexpr u8 glides_from_previous_key = 1;  // a mode

static bool is_running(const Oscillator& oscillator) { return to_milliseconds(s32(oscillator.period)) > 0; }

static void advance(Oscillator& oscillator, s32 time)
{
    if (!is_running(oscillator)) return;
    oscillator.phase += u32(time);
    oscillator.value = sine_lookup(oscillator.phase % oscillator.period * 16 / u32(to_milliseconds(s32(oscillator.period))));
}

static void advance(Sweep& sweep)
{
    if (sweep.period == 0) return;
    sweep.value += sweep.step;
    if (--sweep.countdown == 0) sweep = {sweep.period, sweep.period, sweep.step};
}

void switch_glide(Voice& voice, bool on)
{
    Glide& glide = voice.glide;
    const bool was_on = std::exchange(glide.is_on, on);
    if (on && was_on) return;
    if (voice.channel) set_channel_portamento_flag(voice.channel->id.number, voice.channel->id.slot, on);
    if (!on || glide.is_legato) return;
    glide.elapsed = glide.mode == glides_from_previous_key && !glide.has_read_switch ? 0 : glide.duration;
    glide.pitch = u32(voice.previous_key) << 16;
}

static void read_switches(Voice& voice)
{
    voice.is_held = voice.channel && voice.parameter(ToHold) > switch_threshold;
    if (!voice.glide.follows_switch) return;
    if (voice.channel) switch_glide(voice, voice.parameter(ToPortamento) > switch_threshold);
    voice.glide.has_read_switch = true;
}

static void follow_key(Voice& voice)
{
    if (std::exchange(voice.wants_trigger, false)) {
        voice.is_keyed_on = true;
        hw_voice_trigger(voice.index());
    }
    if (voice.wants_key_off && !voice.is_held) {
        voice.wants_key_off = voice.is_keyed_on = false;
        hw_voice_release_gate(voice.index());
    }
}

// A note that is dying away keeps the bend it had.
static s32 bend(Voice& voice)
{
    if (!voice.channel) return 0;
    if (voice.is_keyed_on || voice.always_bends) voice.pitch_bend = voice.parameter(ToPitchBend);
    const s32 distance = voice.pitch_bend - controller::centre;
    return distance * (distance < 0 ? voice.bend_down : voice.bend_up) * (0x10000 / controller::centre);
}

static s32 vibrato(const Voice& voice)
{
    s32 value = voice.vibrato.value;
    if (voice.vibrato_by_modulation && voice.channel) value = (voice.parameter(ToModulation) >> 7) * value >> 7;
    return value * voice.vibrato_depth >> 4;
}

static u32 glide_towards(u32 target, Glide& glide, s32 time)
{
    const s32 milliseconds_left = s32((glide.duration - std::min(glide.elapsed, glide.duration)) >> 8);
    if (!glide.is_on || milliseconds_left == 0) return target;

    const u32 before = glide.pitch;
    glide.pitch += u32(time * (s32(target - before) >> 8) / milliseconds_left);
    const bool goes_on = (before < target && glide.pitch < target) || (before > target && glide.pitch > target);
    glide.elapsed = goes_on ? glide.elapsed + u32(time) : glide.duration;
    return goes_on ? glide.pitch : target;
}

static u16 hardware_pitch(Voice& voice, s32 time)
{
    const u32 keys = glide_towards(pitch_of(voice) + u32(bend(voice) + vibrato(voice)), voice.glide, time);
    const u16 whole = u16(note_to_pitch(keys >> 16, voice.tuning));
    const s32 between = (scale_by_semitone_step(whole) - whole) * u16(keys);
    const u32 pitch = u32((whole << 16) + between + voice.sweeps[0].value + voice.sweeps[1].value) >> 16;
    return u16(voice.channel ? pitch * u32(voice.parameter(ToPitchFactor)) / controller::centre : pitch);
}

// As the game does: each factor is a 128th, though the highest is 127.
static Level loudness(const Voice& voice)
{
    const VolumeGroup& group = volume_group(voice.volume_group);
    const VolumeGroup& master = volume_group(voice.note.voice_class == VoiceClass::Effect ? effect_master : music_master);
    Level volume = voice.volume.level;
    for (const Ramp& fader : {group.second, group.first, master.first}) volume = (volume >> 7) * whole_of(fader.level);
    if (voice.track != no_byte) volume = (volume >> 7) * track_volumes[voice.track % song_tracks];
    return voice.channel ? (volume >> 7) * (voice.parameter(ToVolume) >> 7) : volume;
}

namespace {

struct Mix {
    Level volume, pan;
    Level span = 0;  // from the front to the rear
    Level send = 0;  // to the echo
};

}

static Mix mix_of(const Voice& voice)
{
    const auto limited = [](Level level) { return std::clamp(level, 0, full_level); };
    Mix mix{loudness(voice), mono_output ? to_level(centre_pan) : voice.pan.level};
    if (!voice.channel) return mix;

    const Level send = limited((voice.parameter(ToReverb) >> 7) * mix.volume >> 7);
    mix.send = limited((send >> 7) * voice.send_scale + to_level(voice.send_add));
    if (mono_output) return mix;
    if (mix.pan != surround_level) mix.pan = limited(mix.pan + to_level((voice.parameter(ToPan) >> 7) - centre_pan));
    mix.span = limited(voice.parameter(ToSpan) << 9);
    return mix;
}

static void update(Voice& voice, s32 time)
{
    for (Oscillator& oscillator : voice.oscillators) advance(oscillator, time);
    advance(voice.vibrato, time);
    for (Sweep& sweep : voice.sweeps) advance(sweep);
    read_switches(voice);
    follow_key(voice);
    voice.age = std::max(voice.age - time * voice.age_speed, 0);
    voice.pan.advance(time);
    voice.volume.advance(time);

    const Mix mix = mix_of(voice);
    voice.output_volume = u16(mix.volume >> 8);
    hw_voice_set_levels(voice.index(), mix.volume, mix.pan, mix.span, mix.send);
    hw_voice_set_pitch(voice.index(), hardware_pitch(voice, time));
}

void update_voices(s32 time)
{
    for (Voice& voice : voices()) {
        if (voice.is_reserved || (!voice.place && !hw_voice_is_active(voice.index()))) continue;
        if (voice.place) run_sound_macro(voice, time);
        update(voice, time);
    }
}

}
