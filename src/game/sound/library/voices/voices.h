// The voices: what each knows, who gets one, and who loses it. Those of one sound share its handle.
#pragma once

#include "game/sound/library/lock.h"
#include "game/sound/library/voices/controllers.h"
#include "game/sound/library/voices/hardware_voice.h"
#include "game/sound/library/voices/volume_groups.h"

namespace game::synth {

enum class VoiceClass : u8 { Music, Effect };  // each has its own limit and its own master volume

// The first word of a ProgramEntry.
constexpr u32 program_word(u16 object, u8 priority, u8 limit) { return u32(object << 16 | priority << 8 | limit); }
constexpr u8 effect_key = 0x80;  // a mark on the key: the note is an effect

// What a sound is started with.
struct Note {
    u16 object;  // a macro, a keymap or layers
    u8 priority, limit;
    u8 key, volume, pan;
    VoiceClass voice_class;
    ChannelId channel = {};  // an effect gets that of its voice
    u8 track = no_byte;
    u8 volume_group = usual_effect_group;
    u16 first_step = 0;
    u16 sound_id = object;  // what the limit counts: the object that was asked for

    u32 program() const { return program_word(object, priority, limit); }
    u8 marked_key() const { return voice_class == VoiceClass::Effect ? key | effect_key : key; }
};
Note note_of(u32 program, u8 key, u8 volume, u8 pan, ChannelId channel, u16 step, u8 track, u8 group);

struct MacroPlace {
    u32 macro = 0;  // the address of its first step; 0 for none
    u32 step = 0;

    explicit operator bool() const { return macro != 0; }
};

struct Oscillator {
    u32 phase = 0, period = 0;
    s16 value = 0;
};

struct Sweep {
    u8 period = 0, countdown = 0;
    s32 step = 0, value = 0;
};

struct Glide {
    bool is_on = false;
    bool follows_switch = true, has_read_switch = false;
    bool is_legato = false;
    u8 mode = 0;
    u32 duration = 100, elapsed = 0;
    u32 pitch = 0;  // keys, with 16 bits of fraction
};

// What a macro works on. It begins anew with each.
struct Performance {
    Channel* channel = nullptr;
    u8 slot = no_byte, track = no_byte, volume_group = first_song_group;
    Level start_volume = 0;
    Ramp volume = {}, pan = {};
    u8 previous_key = 0;

    u32 clock = 0;
    u32 wait_until = 0, last_wait_end = 0;
    bool waits_for_release = false, waits_for_sample_end = false;
    MacroPlace caller = {}, release_jump = {};
    u16 loop_count = 0;
    std::array<s16, command::Operand::first_shared> variables{};

    bool has_own_envelope = false;
    bool wants_trigger = false, is_keyed_on = false, wants_key_off = false, is_held = false;

    Tuning tuning{64 << 24 | 44100};
    bool always_bends = false;
    s32 pitch_bend = controller::centre;
    u8 bend_up = 2, bend_down = 2;  // semitones
    Oscillator vibrato = {};
    s32 vibrato_depth = 0;  // 256ths of a semitone
    bool vibrato_by_modulation = false;
    std::array<Oscillator, 2> oscillators{};
    std::array<Sweep, 2> sweeps{};
    Glide glide = {};

    u8 send_scale = 128, send_add = 0;
    u16 output_volume = 0;
    std::array<Mapping, command::parameter_count> mappings{controller::Volume,     controller::Pan,  controller::PitchBend,
                                                           controller::Modulation, controller::Hold, controller::Portamento,
                                                           controller::Reverb,     controller::Span, controller::PitchFactor};
};

// A voice that is free again may still sound: its sample dies away until the voice is taken.
struct Voice : Performance {
    HardwareVoice hardware;

    bool is_free = true;
    bool is_reserved = false;  // for a stream, or while it starts a child
    u8 priority = 0;
    u64 filed = 0;  // when it became free, or got its priority
    s32 age = 0;    // runs down, with 15 bits of fraction; of equal priorities the least is stolen
    u16 age_speed = 0;

    Note note{};
    s32 handle = no_handle;
    MacroPlace place;
    bool is_starting = false;  // its macro has not run yet
    bool is_released = false;
    u8 start_key = 0;
    s16 key = 0;
    s8 cents = 0;

    u8 index() const;
    s32 id() const { return note.object << 16 | note.key << 8 | index(); }  // what mods and macros know a sounding voice by
    bool is_let_go() const { return is_released && !is_held; }
    s32 parameter(command::Parameter which) const;  // needs a channel
    Oscillations oscillations() const { return {oscillators[0].value, oscillators[1].value}; }
};

constexpr s32 age_bits = 15, youngest = 60000;

inline const Live<u8> voice_alloc_blocked{0x8004BE94};  // by a mod: while it is set nothing new sounds

std::span<Voice> voices();
void start_voices(u32 count, u8 music_limit, u8 effect_limit);

// Every voice starts by this one. It gives the handle of a new sound or, for a voice that joins another, its id; or else -1.
extern Routine<s32(u32 program, u16 sound_id, u8 key, u8 volume, u8 pan, u8 channel, u8 slot, u16 step, u8 track,
                   u8 wants_handle, u8 group)>
    start_voice_macro;
s32 start_macro(const Note& note, bool wants_handle);
Voice* allocate_stream_voice(u8 priority);  // null when none can be had

void set_voice_priority(Voice& voice, u8 priority);
void release_voice(Voice& voice);  // ends its macro
void stop_voice(Voice& voice);     // and its sample

s32 next_sound_handle();
extern Routine<s32(s32 handle)> lookup_handle_voice;  // the id of its first voice, or -1 when the sound is over
Voice* find_voice(s32 id);                            // null for -1, and once it plays something else

// Gives 0, or -1 when the sound has no voice.
template <class Change> s32 change_sound(s32 handle, Change change)
{
    const Voice* const first = find_voice(lookup_handle_voice(handle));
    if (!first) return no_handle;
    const s32 sound = first->handle;
    for (Voice& voice : voices())
        if (voice.handle == sound) change(voice);
    return 0;
}

extern Routine<s32(s32 handle)> handle_key_off, stop_handle_voices;

}
