#include "game/sound/library/voices/notes.h"

#include "game/sound/library/data/registry.h"

namespace game::synth {

// On a channel that glides, the voices that sound go to the new key and make up its sound.
static s32 continue_legato(const Note& note)
{
    Channel* const channel = find_channel(note.channel);
    if (!channel || !channel->glides) return no_handle;

    s32 handle = no_handle;
    for (Voice& voice : voices()) {
        const bool sounds = voice.place && !voice.is_starting && voice.is_keyed_on && voice.hardware.is_active();
        if (voice.channel != channel || !sounds || voice.is_let_go()) continue;
        voice.glide.pitch = pitch_of(voice);
        voice.glide.elapsed = 0;
        voice.glide.is_on = voice.glide.is_legato = true;
        voice.previous_key = u8(voice.key);
        voice.key = s16(voice.previous_key + note.key - std::exchange(voice.start_key, note.key));
        voice.cents = 0;

        if (handle == no_handle) handle = next_sound_handle();
        voice.handle = handle;
        channel->owner = &voice;
        channel->last_key = u8(voice.key);
    }
    return handle;
}

// Gives the handle that the sound has from now on.
static s32 add_voice(const Note& note, s32 handle)
{
    Voice* voice = start_macro(note);
    if (!voice) return handle;
    return voice->handle = handle == no_handle ? next_sound_handle() : handle;
}

static Note changed(Note note, u16 object, s8 transpose, u8 pan, s16 priority_offset)
{
    note.object = object;
    note.key = clamp_key(note.key + transpose);
    note.pan = pan >= surround_pan ? surround_pan : u8(std::clamp<s32>(note.pan + pan - centre_pan, 0, right_pan));
    note.priority = clamp_priority(note.priority + priority_offset);
    return note;
}

static s32 start_layers(const Note& note)
{
    const u32 list = find_layers(note.object);
    s32 handle = no_handle;
    for (u32 i = 0, count = list ? u32(read<LayerList>(list).count) : 0; i < count; ++i) {
        const LayerEntry entry = read<LayerEntry>(list + u32(sizeof(LayerList)), i);
        if (entry.macro == no_id || note.key < entry.lowest_key || note.key > entry.highest_key) continue;

        Note layer = changed(note, entry.macro, entry.transpose, entry.pan, entry.priority_offset);
        layer.volume = u8(note.volume * entry.volume / full_volume);
        if (const s32 legato = continue_legato(layer); legato != no_handle) return legato;
        if (layer.object < first_keymap) handle = add_voice(layer, handle);
    }
    return handle;
}

static s32 start_macro_or_layers(const Note& note)
{
    if (note.object >= first_keymap) return start_layers(note);
    const s32 legato = continue_legato(note);
    return legato != no_handle ? legato : add_voice(note, no_handle);
}

s32 start_note(const Note& note)
{
    if (note.object >= end_of_layers) return no_handle;
    if (note.object < first_keymap || note.object >= first_layer) return start_macro_or_layers(note);

    const u32 keymap = lookup_keymap(note.object);
    const KeymapEntry entry = keymap ? read<KeymapEntry>(keymap, note.key) : KeymapEntry{};
    if (entry.object == no_id) return no_handle;
    return start_macro_or_layers(changed(note, entry.object, entry.transpose, entry.pan, entry.priority_offset));
}

GAME_ROUTINE(0x8001B1D0, s32, start_sound_effect)(u16 effect, u8 volume, u8 pan)
{
    const EffectEntry* entry = find_effect(effect);
    if (!entry) return no_handle;
    return start_note({.object = entry->object,
                       .priority = entry->priority,
                       .limit = entry->limit,
                       .key = u8(entry->key & highest_key),
                       .volume = volume == no_byte ? entry->volume : volume,
                       .pan = pan == no_byte ? entry->pan : pan,
                       .voice_class = VoiceClass::Effect,
                       .volume_group = entry->volume_group});
}

}
