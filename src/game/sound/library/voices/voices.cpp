/*
 * Gives notes to voices out of one shared pool and takes them back. A start unpacks its program
 * word into a Note, checks that a macro exists, picks a free voice or steals one, and records the
 * macro's place with is_starting set; the macro itself runs later. Freeing or changing priority
 * stamps a voice from a common counter, and those stamps settle which voice goes first.
 * start_voices must come before any start, since with a count of 0 no voice can be found.
 */
#include "game/sound/library/voices/voices.h"

#include "game/sound/library/data/objects.h"
#include "game/sound/library/run_state.h"
#include "game/sound/library/voices/hardware_routines.h"

#include <tuple>

namespace game::synth {

constexpr u16 usual_age_speed = 1024;

namespace {

struct Pool {
    std::array<Voice, orvane::max_voices> voices;
    u32 count = 0;
    std::array<u8, 2> class_limits{};
    u64 filings = 0;
    s32 next_handle = 0;
};

}

static RunState<Pool> pool;

std::span<Voice> voices() { return std::span(pool->voices).first(pool->count); }

// A class limit of count or more never binds: choose_voice counts a class only when its limit is
// below count.
void start_voices(u32 count, u8 music_limit, u8 effect_limit)
{
    voice_alloc_blocked = 0;
    pool->count = count;
    pool->class_limits = {music_limit, effect_limit};
}

// Works from the address, so it holds only for a voice inside the pool, not for a copy.
u8 Voice::index() const { return u8(this - pool->voices.data()); }

s32 Voice::parameter(command::Parameter which) const { return mappings[which].evaluate(*channel, oscillations()); }

template <class Test, class Rank> static Voice* find_least(Test fits, Rank rank)
{
    Voice* least = nullptr;
    // The comparison is strict, so on a tie the voice with the lowest index wins.
    for (Voice& voice : voices())
        if (fits(voice) && (!least || rank(voice) < rank(*least))) least = &voice;
    return least;
}

static u64 filed_at(const Voice& voice) { return voice.filed; }

// A free voice is taken only while neither the class nor the sound is at its limit. Otherwise the
// note must replace one of its own kind, even if other voices are free. With both limits reached,
// the victim must match the class and the sound at once.
static Voice* choose_voice(const Note& note)
{
    const u8 class_limit = pool->class_limits[u8(note.voice_class)];
    const auto is_of_class = [&](const Voice& voice) { return !voice.is_free && voice.note.voice_class == note.voice_class; };
    const bool class_is_full = class_limit < pool->count && std::ranges::count_if(voices(), is_of_class) >= class_limit;

    const auto is_same_sound = [&](const Voice& voice) {
        return !voice.is_free && !voice.is_reserved && voice.note.sound_id == note.sound_id;
    };
    const bool sound_is_full = note.limit < class_limit && std::ranges::count_if(voices(), is_same_sound) >= note.limit;

    if (!class_is_full && !sound_is_full)
        if (Voice* free = find_least([](const Voice& voice) { return voice.is_free; }, filed_at)) return free;

    // A voice of equal priority may be stolen, one of higher priority may not. A voice whose macro
    // has not run yet is spared, so notes started in quick succession don't take each other's.
    const auto can_be_stolen = [&](const Voice& voice) {
        return !voice.is_free && !voice.is_reserved && !voice.is_starting && voice.priority <= note.priority &&
               (!class_is_full || is_of_class(voice)) && (!sound_is_full || is_same_sound(voice));
    };
    // Lowest priority goes first, then lowest age, then the latest stamp: of filed 7 and 9, ~9 is
    // the smaller, so 9 goes.
    return find_least(can_be_stolen, [](const Voice& voice) { return std::tuple(voice.priority, voice.age, ~voice.filed); });
}

static void leave_sound(Voice& voice)
{
    // Another voice may have become the channel's owner meanwhile, and must stay so.
    if (voice.channel && voice.channel->owner == &voice) voice.channel->owner = nullptr;
    voice.handle = no_handle;
    voice.place = {};
    voice.is_starting = false;
}

static Voice* allocate_voice(const Note& note)
{
    Voice* voice = voice_alloc_blocked ? nullptr : choose_voice(note);
    if (!voice) return nullptr;
    leave_sound(*voice);
    // Must come before is_free is cleared: a free voice gets a new stamp even if its priority
    // stays the same.
    set_voice_priority(*voice, note.priority);
    voice->is_free = false;
    voice->note = note;
    return voice;
}

static Voice* put_on_voice(const Note& note)
{
    // Looked up before a voice is taken, so a note without a macro steals nothing.
    const u32 macro = lookup_macro(note.object);
    Voice* voice = macro ? allocate_voice(note) : nullptr;
    if (!voice) return nullptr;

    // The channel number follows from the voice, so it can be set only once one has been chosen.
    if (note.voice_class == VoiceClass::Effect) {
        voice->note.channel = {voice->index()};
        reset_channel_controllers(voice->index(), no_byte);
    }
    voice->place = {macro, note.first_step};
    voice->is_starting = true;
    voice->is_released = false;
    // 60000 << 15 is 1,966,080,000, which still fits an s32; from 65536 on it would overflow.
    voice->age = youngest << age_bits;
    voice->age_speed = usual_age_speed;
    voice->key = voice->start_key = note.key;
    voice->cents = 0;
    return voice;
}

// Program 0x0012407F becomes object 0x12, priority 0x40 and limit 0x7F.
Note note_of(u32 program, u8 key, u8 volume, u8 pan, ChannelId channel, u16 step, u8 track, u8 group)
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

GAME_ROUTINE(0x80024988, s32, start_voice_macro)
(u32 program, u16 sound_id, u8 key, u8 volume, u8 pan, u8 channel, u8 slot, u16 step, u8 track, u8 wants_handle, u8 group)
{
    Note note = note_of(program, key, volume, pan, {channel, slot}, step, track, group);
    note.sound_id = sound_id;
    Voice* const voice = put_on_voice(note);
    if (!voice) return no_handle;
    // Without wants_handle the voice's handle stays no_handle. Object 0x12 with key 60 on voice 5
    // then gives the id 0x123C05.
    return wants_handle ? voice->handle = next_sound_handle() : voice->id();
}

// The voice class travels as the mark on the key, and note_of reads it back from there.
s32 start_macro(const Note& note, bool wants_handle)
{
    return start_voice_macro(note.program(), note.sound_id, note.marked_key(), note.volume, note.pan, note.channel.number,
                             note.channel.slot, note.first_step, note.track, wants_handle, note.volume_group);
}

Voice* allocate_stream_voice(u8 priority)
{
    Voice* voice = allocate_voice({no_id, priority, no_byte, 0, 0, 0, VoiceClass::Effect});
    if (!voice) return nullptr;
    // Keeps the voice from being stolen until release_voice clears it.
    voice->is_reserved = true;
    hw_voice_stop(voice->index());
    return voice;
}

void set_voice_priority(Voice& voice, u8 priority)
{
    // Setting the same priority again leaves the stamp, and so the voice's place among equals, as
    // it was.
    if (voice.is_free || voice.priority != priority) voice.filed = ++pool->filings;
    voice.priority = priority;
}

void release_voice(Voice& voice)
{
    leave_sound(voice);
    voice.is_free = true;
    voice.is_reserved = false;
    // As the newest stamp it is taken last among the free voices, which gives its sample the
    // longest time to die away.
    voice.filed = ++pool->filings;
}

void stop_voice(Voice& voice)
{
    // A voice with no macro is not released here, so a free one keeps its stamp and a stream's
    // voice stays reserved until release_voice.
    if (voice.place) release_voice(voice);
    hw_voice_release(voice.index());
}

s32 next_sound_handle()
{
    // Skips a number that some voice still bears, or two sounds would answer to one handle.
    while (pool->next_handle == no_handle || std::ranges::count(voices(), pool->next_handle, &Voice::handle))
        ++pool->next_handle;
    return pool->next_handle++;
}

GAME_ROUTINE(0x8001EDF4, s32, lookup_handle_voice)(s32 handle)
{
    // Without the test for no_handle, every voice that has no handle would match it.
    const Voice* const first =
        find_least([&](const Voice& voice) { return handle != no_handle && voice.handle == handle; }, filed_at);
    return first ? first->id() : no_handle;
}

Voice* find_voice(s32 id)
{
    // The low byte finds the voice; comparing the whole id then turns away one that has since gone
    // to another object or key.
    const u32 index = u8(id);
    return index < pool->count && !pool->voices[index].is_free && pool->voices[index].id() == id ? &pool->voices[index]
                                                                                                 : nullptr;
}

GAME_ROUTINE(0x8001B8C4, s32, handle_key_off)(s32 handle)
{
    // Only marks the voices: is_let_go stays false while a voice is also held.
    return change_sound(handle, [](Voice& voice) { voice.is_released = true; });
}

// stop_voice clears handles as it goes, which is why change_sound compares with a copy taken
// beforehand.
GAME_ROUTINE(0x8001FA18, s32, stop_handle_voices)(s32 handle) { return change_sound(handle, stop_voice); }

}
