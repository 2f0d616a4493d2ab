#include "game/sound/library/voices/voices.h"

#include "game/sound/library/data/registry.h"
#include "game/sound/library/run_state.h"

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

void start_voices(u32 count, u8 music_limit, u8 effect_limit)
{
    pool->count = count;
    pool->class_limits = {music_limit, effect_limit};
}

u8 Voice::index() const { return u8(this - pool->voices.data()); }

s32 Voice::parameter(command::Parameter which) const { return mappings[which].evaluate(*channel, oscillations()); }

template <class Test, class Rank> static Voice* find_least(Test fits, Rank rank)
{
    Voice* least = nullptr;
    for (Voice& voice : voices())
        if (fits(voice) && (!least || rank(voice) < rank(*least))) least = &voice;
    return least;
}

static u64 filed_at(const Voice& voice) { return voice.filed; }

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

    const auto can_be_stolen = [&](const Voice& voice) {
        return !voice.is_free && !voice.is_reserved && !voice.is_starting && voice.priority <= note.priority &&
               (!class_is_full || is_of_class(voice)) && (!sound_is_full || is_same_sound(voice));
    };
    return find_least(can_be_stolen, [](const Voice& voice) { return std::tuple(voice.priority, voice.age, ~voice.filed); });
}

static void leave_sound(Voice& voice)
{
    if (voice.channel && voice.channel->owner == &voice) voice.channel->owner = nullptr;
    voice.handle = no_handle;
    voice.place = {};
    voice.is_starting = false;
}

static Voice* allocate_voice(const Note& note)
{
    Voice* voice = choose_voice(note);
    if (!voice) return nullptr;
    leave_sound(*voice);
    set_voice_priority(*voice, note.priority);
    voice->is_free = false;
    voice->note = note;
    return voice;
}

Voice* start_macro(const Note& note)
{
    const u32 macro = lookup_macro(note.object);
    Voice* voice = macro ? allocate_voice(note) : nullptr;
    if (!voice) return nullptr;

    if (note.voice_class == VoiceClass::Effect) {
        voice->note.channel = {voice->index()};
        find_channel(voice->note.channel)->reset();
    }
    voice->place = {macro, note.first_step};
    voice->is_starting = true;
    voice->is_released = false;
    voice->age = youngest << age_bits;
    voice->age_speed = usual_age_speed;
    voice->key = voice->start_key = note.key;
    voice->cents = 0;
    return voice;
}

Voice* allocate_stream_voice(u8 priority)
{
    Voice* voice = allocate_voice({no_id, priority, no_byte, 0, 0, 0, VoiceClass::Effect});
    if (!voice) return nullptr;
    voice->is_reserved = true;
    voice->hardware.stop();
    return voice;
}

void set_voice_priority(Voice& voice, u8 priority)
{
    if (voice.is_free || voice.priority != priority) voice.filed = ++pool->filings;
    voice.priority = priority;
}

void release_voice(Voice& voice)
{
    leave_sound(voice);
    voice.is_free = true;
    voice.is_reserved = false;
    voice.filed = ++pool->filings;
}

void stop_voice(Voice& voice)
{
    if (voice.place) release_voice(voice);
    voice.hardware.release_key();
    voice.hardware.fade_out();
}

s32 next_sound_handle()
{
    while (pool->next_handle == no_handle || std::ranges::count(voices(), pool->next_handle, &Voice::handle))
        ++pool->next_handle;
    return pool->next_handle++;
}

const Voice* first_voice_of(s32 handle)
{
    return find_least([&](const Voice& voice) { return handle != no_handle && voice.handle == handle; }, filed_at);
}

GAME_ROUTINE(0x8001B8C4, s32, handle_key_off)(s32 handle)
{
    return change_sound(handle, [](Voice& voice) { voice.is_released = true; });
}

GAME_ROUTINE(0x8001FA18, s32, stop_handle_voices)(s32 handle) { return change_sound(handle, stop_voice); }

}
