/*
 * Hands out the records of sounds and makes their old handles go stale. A record lies in one of
 * the lists, free, pending or playing, and remembers which, so a move must go through move_voice
 * to keep both in step. alloc_sound_handle takes a free record and files it as pending;
 * release_sound_voice strips the generation from its handle and gives it back.
 */
#include "game/sound/slots/voices.h"

#include "game/sound/positions.h"
#include "game/sound/slots/slots.h"

#include <bit>

namespace game {

const Live<Ptr<SoundVoice>> sound_voices{0x80110244};

extern Routine<u32(u32 value)> highest_bit_index;

// The game also leaves the result in v1, where nobody reads it.
GAME_ROUTINE(0x800C8738, u32, highest_bit_index)(u32 value) { return value ? u32(std::bit_width(value)) - 1 : 0; }

static void file_voice(SoundVoice& voice, List& list)
{
    insert_first(list, address_of(voice));
    voice.list = address_of(list);
}

void move_voice(SoundVoice& voice, List& list)
{
    list_remove(*voice.list, address_of(voice));
    file_voice(voice, list);
}

void create_voices(s32 count)
{
    sound_voice_count = count;
    sound_voices = allocate_records<SoundVoice>(count);
    clear_list(free_voices);
    clear_list(playing_voices);
    clear_list(pending_voices);
    for (s32 i = 0; i < count; ++i) {
        sound_voices[i].handle = i;
        file_voice(sound_voices[i], free_voices);
    }

    // 24 voices need 5 bits, as 4 bits reach only 16; 32 voices also need 5. The mask is 31 for
    // both.
    voice_handle_bits = highest_bit_index(count);
    if (1 << voice_handle_bits < count) voice_handle_bits += 1;
    voice_handle_mask = (1 << voice_handle_bits) - 1;
}

void free_voice_records() { heap_free(sound_voices); }

s32 next_handle(s32 last_handle, const Live<u32>& generation)
{
    // With 5 bits the last generation is 0x3FFFFFF, whose handle still leaves the sign bit clear.
    // After it comes 1, since generation 0 would give the bare number of an idle record.
    const u32 now = generation, last = ~u32(voice_handle_mask) >> (voice_handle_bits + 1);  // keeps handles above 0
    generation = now < last ? now + 1 : 1;
    return s32(now << voice_handle_bits) | (last_handle & voice_handle_mask);
}

GAME_ROUTINE(0x80092278, Ptr<SoundVoice>, alloc_sound_handle)()
{
    const Ptr<SoundVoice> voice = free_voices->first.as<SoundVoice>();
    if (!sound_system_started || !voice) return nullptr;

    voice->handle = next_handle(voice->handle, voice_generation);
    voice->attached_record = nullptr;
    voice->levels = {.volume = 0, .pan = 0, .span = 0, .pitch = 1};
    voice->start_time = waiting_begins;
    move_voice(*voice, pending_voices);
    return voice;
}

GAME_ROUTINE(0x80091BA8, Ptr<SoundVoice>, lookup_sound_handle)(s32 handle)
{
    const s32 number = handle & voice_handle_mask;
    // A stale handle still leads to its record but differs from the present one in the generation.
    if (!sound_system_started || number >= sound_voice_count || sound_voices[number].handle != handle) return nullptr;
    return address_of(sound_voices[number]);
}

GAME_ROUTINE(0x80095800, void, release_sound_voice, s0)(SoundVoice& voice)
{
    voice.handle &= voice_handle_mask;
    voice.state = VoiceState::Idle;
    if (const Ptr<Sound3DEntry> entry = position_of(voice)) {
        sound_positions.give_back(*entry);
        voice.attached_record = nullptr;
    }
    // Otherwise it stays in its old list, so that no new sound can take the record while a command
    // names it.
    if (voice.pending == 0) move_voice(voice, free_voices);
}

GAME_ROUTINE(0x800959DC, void, requeue_sound_voice, s0)(SoundVoice& voice)
{
    voice.state = VoiceState::Waiting;
    move_voice(voice, pending_voices);
}

bool has_ended(const SoundVoice& voice)
{
    return voice.state == VoiceState::Playing && voice.pending == 0 && !slot_is_alive(voice.slot_id);
}

}
