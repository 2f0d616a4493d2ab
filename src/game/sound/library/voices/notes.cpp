#include "game/sound/library/voices/notes.h"

#include "game/sound/library/data/effect_lists.h"
#include "game/sound/library/data/objects.h"
#include "game/sound/library/voices/hardware_routines.h"

namespace game::synth {

// The voices that sound on the channel go to the new key and make up its sound.
GAME_ROUTINE(0x80019C8C, s32, legato_retrigger)(u8 key, u8 number, u8 slot)
{
    Channel* const channel = find_channel({number, slot});
    s32 handle = no_handle;
    for (Voice& voice : voices()) {
        const bool sounds = voice.place && !voice.is_starting && voice.is_keyed_on && hw_voice_is_active(voice.index());
        if (!channel || voice.channel != channel || !sounds || voice.is_let_go()) continue;
        voice.glide.pitch = pitch_of(voice);
        voice.glide.elapsed = 0;
        voice.glide.is_on = voice.glide.is_legato = true;
        voice.previous_key = u8(voice.key);
        voice.key = s16(voice.previous_key + key - std::exchange(voice.start_key, key));
        voice.cents = 0;

        if (handle == no_handle) handle = next_sound_handle();
        voice.handle = handle;
        channel->owner = &voice;
        channel->set_last_key(u8(voice.key));
    }
    return handle;
}

GAME_ROUTINE(0x80019ED0, s32, legato_note_on)(u8 key, u8 channel, u8 slot)
{
    return get_channel_portamento_flag(channel, slot) ? legato_retrigger(key & highest_key, channel, slot) : no_handle;
}

static Note changed(Note note, u16 object, s8 transpose, u8 pan, s16 priority_offset)
{
    note.object = object;
    note.key = clamp_key(note.key + transpose);
    note.pan = pan >= surround_pan ? surround_pan : u8(std::clamp<s32>(note.pan + pan - centre_pan, 0, right_pan));
    note.priority = clamp_priority(note.priority + priority_offset);
    return note;
}

GAME_ROUTINE(0x80019F48, s32, start_layer)
(u32 program, u16 sound_id, u8 key, u8 volume, u8 pan, u8 channel, u8 slot, u16 step, u8 track, u8 group)
{
    Note note = note_of(program, key, volume, pan, {channel, slot}, step, track, group);
    note.sound_id = sound_id;
    const Local<u16> count;
    const u32 entries = lookup_layer(note.object, count);
    s32 handle = no_handle;
    for (u32 i = 0; entries && i < *count; ++i) {
        const LayerEntry entry = read<LayerEntry>(entries, i);
        if (entry.macro == no_id || note.key < entry.lowest_key || note.key > entry.highest_key) continue;

        Note layer = changed(note, entry.macro, entry.transpose, entry.pan, entry.priority_offset);
        layer.volume = u8(note.volume * entry.volume / full_volume);
        if (const s32 legato = legato_note_on(layer.key, channel, slot); legato != no_handle) return legato;
        Voice* const voice = layer.object < first_keymap ? find_voice(start_macro(layer, false)) : nullptr;
        if (!voice) continue;
        if (handle == no_handle) handle = next_sound_handle();
        voice->handle = handle;
    }
    return handle;
}

static s32 start_macro_or_layers(const Note& note)
{
    const auto [channel, slot] = note.channel;
    if (note.object >= first_keymap)
        return start_layer(note.program(), note.sound_id, note.marked_key(), note.volume, note.pan, channel, slot,
                           note.first_step, note.track, note.volume_group);
    const s32 legato = legato_note_on(note.key, channel, slot);
    return legato != no_handle ? legato : start_macro(note, true);
}

GAME_ROUTINE(0x8001A270, s32, start_note_voices)
(u32 program, u8 key, u8 volume, u8 pan, u8 channel, u8 slot, u16 step, u8 track, u8 group, s16 priority_offset)
{
    Note note = note_of(program, key, volume, pan, {channel, slot}, step, track, group);
    note.priority = clamp_priority(note.priority + priority_offset);
    if (note.object >= end_of_layers) return no_handle;
    if (note.object < first_keymap || note.object >= first_layer) return start_macro_or_layers(note);

    const u32 keymap = lookup_keymap(note.object);
    const KeymapEntry entry = keymap ? read<KeymapEntry>(keymap, note.key) : KeymapEntry{};
    if (entry.object == no_id) return no_handle;
    return start_macro_or_layers(changed(note, entry.object, entry.transpose, entry.pan, entry.priority_offset));
}

GAME_ROUTINE(0x8001B1D0, s32, start_sound_effect)(u16 effect, u8 volume, u8 pan)
{
    const u32 address = lookup_sfx(effect);
    if (!address) return no_handle;
    const EffectEntry entry = read<EffectEntry>(address);
    return start_note_voices(program_word(entry.object, entry.priority, entry.limit), entry.key | effect_key,
                             volume == no_byte ? entry.volume : volume, pan == no_byte ? entry.pan : pan, no_byte, no_byte, 0,
                             no_byte, entry.volume_group, 0);
}

}
