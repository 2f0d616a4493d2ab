// Inner routines of the library that only mods call by address. They take ids and numbers; those that would take the
// address of a voice or a song can't be offered, since these are not in the game's memory.

#include "game/sound/library/notes.h"
#include "game/sound/library/registry.h"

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
extern Routine<s32(u32 voice)> hw_voice_is_active;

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

static s32 id_of(const Voice* voice)
{
    return voice ? voice->note.object << 16 | voice->note.key << 8 | voice->index() : no_handle;
}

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

GAME_ROUTINE(0x8001467C, s32, hw_voice_is_active)(u32 voice)
{
    return voice < voices().size() && voices()[voice].hardware.is_active();
}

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
