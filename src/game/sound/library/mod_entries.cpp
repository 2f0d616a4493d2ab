// Inner routines of the library that only mods call by address. They take ids and numbers; those that would take the
// address of a voice or a song can't be offered, since these are not in the game's memory.

#include "game/sound/library/data/registry.h"
#include "game/sound/library/output/echo.h"
#include "game/sound/library/voices/notes.h"

namespace game::synth {

constexpr u8 effect_key = 0x80;  // a mark on the key

namespace {

struct SampleInfo {
    Tuning tuning;
    u32 address, start, length, loop_start, loop_length;
    Small<SampleFormat> format;
};

}

extern Routine<s32(u32 program, u8 key, u8 volume, u8 pan, u8 channel, u8 slot, u16 step, u8 track, u8 group,
                   s16 priority_offset)>
    start_note_voices;
extern Routine<s32(u32 program, u16 sound_id, u8 key, u8 volume, u8 pan, u8 channel, u8 slot, u16 step, u8 track,
                   u8 wants_handle, u8 group)>
    start_voice_macro;
extern Routine<s32(s32 handle)> lookup_handle_voice;
extern Routine<s32(u16 id, SampleInfo& info)> lookup_sample;
extern Routine<u32(u16 id, Ptr<u16> count)> lookup_layer;
extern Routine<void(u8 controller, u8 channel, u8 slot, u8 value)> set_channel_controller;
extern Routine<void(u8 channel, u8 slot)> reset_channel_controllers;
extern Routine<void(u8 channel, u8 slot, u8 value)> set_channel_last_key, set_channel_portamento_flag;
extern Routine<u8(u8 channel, u8 slot)> get_channel_portamento_flag;
extern Routine<s32(u32 voice)> hw_voice_is_active, hw_voice_get_position;
extern Routine<void(u32 voice, const SampleInfo& info, u8 resets_envelope)> hw_voice_setup_sample;
extern Routine<void(u32 voice, Ptr<u16> envelope)> hw_voice_set_envelope;
extern Routine<void(u32 voice, u16 pitch)> hw_voice_set_pitch;
extern Routine<void(u32 voice, Level volume, Level pan, Level span, Level send)> hw_voice_set_levels;
extern Routine<void(u32 voice)> hw_voice_trigger, hw_voice_release_gate, hw_voice_release, hw_voice_stop;
extern Routine<void(u32 voice, u8 begins)> hw_voice_release_fast;
extern Routine<void(const EchoParameters& parameters)> sound_effect_install;
extern Routine<void()> sound_effect_remove;

// A program is the first word of a ProgramEntry.
static Note note_of(u32 program, u8 key, u8 volume, u8 pan, ChannelId channel, u16 step, u8 track, u8 group)
{
    const VoiceClass voice_class = key & effect_key ? VoiceClass::Effect : VoiceClass::Music;
    return {u16(program >> 16),
            u8(program >> 8),
            u8(program),
            u8(key & highest_key),
            volume,
            pan,
            voice_class,
            channel,
            track,
            group,
            step};
}

static s32 id_of(const Voice* voice) { return voice ? voice->id() : no_handle; }

GAME_ROUTINE(0x8001A270, s32, start_note_voices)
(u32 program, u8 key, u8 volume, u8 pan, u8 channel, u8 slot, u16 step, u8 track, u8 group, s16 priority_offset)
{
    Note note = note_of(program, key, volume, pan, {channel, slot}, step, track, group);
    note.priority = clamp_priority(note.priority + priority_offset);
    return start_note(note);
}

GAME_ROUTINE(0x80024988, s32, start_voice_macro)
(u32 program, u16 sound_id, u8 key, u8 volume, u8 pan, u8 channel, u8 slot, u16 step, u8 track, u8 wants_handle, u8 group)
{
    Note note = note_of(program, key, volume, pan, {channel, slot}, step, track, group);
    note.sound_id = sound_id;
    Voice* voice = start_macro(note);
    return voice && wants_handle ? voice->handle = next_sound_handle() : id_of(voice);
}

GAME_ROUTINE(0x8001EDF4, s32, lookup_handle_voice)(s32 handle) { return id_of(first_voice_of(handle)); }

static HardwareVoice* find_hardware(u32 voice) { return voice < voices().size() ? &voices()[voice].hardware : nullptr; }

GAME_ROUTINE(0x8001467C, s32, hw_voice_is_active)(u32 voice)
{
    return find_hardware(voice) && find_hardware(voice)->is_active();
}

GAME_ROUTINE(0x80014C18, s32, hw_voice_get_position)(u32 voice)
{
    return find_hardware(voice) ? s32(find_hardware(voice)->played_position()) : 0;
}

GAME_ROUTINE(0x800146B4, void, hw_voice_setup_sample)(u32 voice, const SampleInfo& info, u8 resets_envelope)
{
    HardwareVoice* found = find_hardware(voice);
    if (!found) return;
    found->load({info.address, info.tuning, info.format == Adpcm, info.length, info.loop_start, info.loop_length}, info.start);
    if (resets_envelope) found->envelope.shape = {};
}

GAME_ROUTINE(0x800148F8, void, hw_voice_set_envelope)(u32 voice, Ptr<u16> envelope)
{
    if (HardwareVoice* found = find_hardware(voice))
        found->envelope.shape = {envelope[0], envelope[1], envelope[2], envelope[3]};
}

GAME_ROUTINE(0x80014A0C, void, hw_voice_set_pitch)(u32 voice, u16 pitch)
{
    if (HardwareVoice* found = find_hardware(voice)) found->set_pitch(pitch);
}

GAME_ROUTINE(0x80014A74, void, hw_voice_set_levels)(u32 voice, Level volume, Level pan, Level span, Level send)
{
    if (HardwareVoice* found = find_hardware(voice)) found->gains = compute_voice_gains({volume, pan, span, send});
}

GAME_ROUTINE(0x800149BC, void, hw_voice_trigger)(u32 voice)
{
    if (HardwareVoice* found = find_hardware(voice)) found->trigger();
}

GAME_ROUTINE(0x800149DC, void, hw_voice_release_gate)(u32 voice)
{
    if (HardwareVoice* found = find_hardware(voice)) found->release_key();
}

GAME_ROUTINE(0x8001489C, void, hw_voice_release_fast)(u32 voice, u8 begins)
{
    HardwareVoice* found = find_hardware(voice);
    if (!found) return;
    found->envelope.shape.release_ms = quick_release_ms;
    if (begins) found->envelope.release();
}

GAME_ROUTINE(0x80014B3C, void, hw_voice_release)(u32 voice)
{
    hw_voice_release_gate(voice);
    hw_voice_release_fast(voice, 1);
}

GAME_ROUTINE(0x80014AF0, void, hw_voice_stop)(u32 voice)
{
    if (HardwareVoice* found = find_hardware(voice)) found->stop();
}

GAME_ROUTINE(0x80014BD8, void, sound_effect_install)(const EchoParameters& parameters) { sound_install_aux_effect(parameters); }
GAME_ROUTINE(0x80014BF8, void, sound_effect_remove)() { sound_remove_aux_effect(); }

GAME_ROUTINE(0x80016CF0, s32, lookup_sample)(u16 id, SampleInfo& info)
{
    const Sample* sample = find_sample(id);
    if (!sample) return -1;
    info.tuning = sample->tuning;
    info.address = sample->address;
    info.start = 0;
    info.length = sample->length;
    info.loop_start = sample->loop_start;
    info.loop_length = sample->loop_length;
    info.format = sample->is_compressed ? Adpcm : Pcm;
    return 0;
}

GAME_ROUTINE(0x80016F80, u32, lookup_layer)(u16 id, Ptr<u16> count)
{
    const u32 list = find_layers(id);
    if (!list) return 0;
    *count = read<LayerList>(list).count;
    return list + u32(sizeof(LayerList));
}

GAME_ROUTINE(0x80020610, void, set_channel_controller)(u8 controller, u8 channel, u8 slot, u8 value)
{
    if (Channel* found = find_channel({channel, slot})) found->set(controller, value);
}

GAME_ROUTINE(0x80020820, void, reset_channel_controllers)(u8 channel, u8 slot)
{
    if (Channel* found = find_channel({channel, slot})) found->reset();
}

GAME_ROUTINE(0x80020F4C, void, set_channel_last_key)(u8 channel, u8 slot, u8 value)
{
    if (Channel* found = find_channel({channel, slot}))
        found->last_key = value == no_byte ? std::nullopt : std::optional(value);
}

GAME_ROUTINE(0x80020FDC, void, set_channel_portamento_flag)(u8 channel, u8 slot, u8 value)
{
    if (Channel* found = find_channel({channel, slot})) found->glides = value;
}

GAME_ROUTINE(0x80021028, u8, get_channel_portamento_flag)(u8 channel, u8 slot)
{
    const Channel* found = find_channel({channel, slot});
    return found && found->glides;
}

}
