/*
 * Holds the controller values of all channels and computes voice parameters from them. Changes
 * arrive by channel number and slot, are looked up and stored as seven bits; the setters of a
 * Channel send its own id through the same routines. Wide values are split over two controllers
 * when written and joined to fourteen bits when read. A Mapping reads them through its terms in
 * the order they were connected, each one working on the result so far.
 */
#include "game/sound/library/voices/controllers.h"

#include "game/sound/library/run_state.h"
#include "guest/audio_task.h"

#include <algorithm>

namespace game::synth {

using namespace controller;

constexpr u8 seven_bits = 0x7F;
constexpr u8 paired_controllers = 32;
constexpr u8 first_switch = 64, last_switch = 69, first_unreadable = 96, last_unreadable = 101;

namespace {

struct Channels {
    std::array<std::array<Channel, song_channels>, song_slots> of_songs{};
    std::array<Channel, orvane::max_voices> of_voices{};

    // Each channel must know its own id, because its setters find it again by that. Those of the
    // voices keep no_byte as their slot.
    Channels()
    {
        for (u8 slot = 0; slot < song_slots; ++slot)
            for (u8 number = 0; number < song_channels; ++number) of_songs[slot][number].id = {number, slot};
        for (u8 number = 0; number < orvane::max_voices; ++number) of_voices[number].id = {number};
    }
};

}

static RunState<Channels> channels;

Channel* find_channel(ChannelId id)
{
    if (id.number == no_byte) return nullptr;
    if (id.slot == no_byte) return &channels->of_voices[id.number % orvane::max_voices];
    // Numbers too high wrap round instead of failing: with eight slots, slot 9 means slot 1.
    return &channels->of_songs[id.slot % song_slots][id.number % song_channels];
}

GAME_ROUTINE(0x80020610, void, set_channel_controller)(u8 controller, u8 channel, u8 slot, u8 value)
{
    Channel* const found = find_channel({channel, slot});
    if (found && controller < Count) found->values[controller] = value & seven_bits;
}

GAME_ROUTINE(0x80020820, void, reset_channel_controllers)(u8 channel, u8 slot)
{
    Channel* const found = find_channel({channel, slot});
    if (!found) return;
    // Zero is not neutral for each controller, so the volume and the centred ones are set again
    // afterwards.
    found->values = {};
    found->set(Volume, full_volume);
    for (const u8 number : {Pan, PitchBend, PitchFactor}) found->set_wide(number, centre);
    set_channel_last_key(channel, slot, no_byte);
    set_channel_portamento_flag(channel, slot, false);
}

GAME_ROUTINE(0x80020F4C, void, set_channel_last_key)(u8 channel, u8 slot, u8 value)
{
    if (Channel* const found = find_channel({channel, slot})) found->last_key = value;
}

GAME_ROUTINE(0x80020FDC, void, set_channel_portamento_flag)(u8 channel, u8 slot, u8 value)
{
    if (Channel* const found = find_channel({channel, slot})) found->glides = value;
}

GAME_ROUTINE(0x80021028, u8, get_channel_portamento_flag)(u8 channel, u8 slot)
{
    const Channel* const found = find_channel({channel, slot});
    return found && found->glides;
}

// Where the high and the low bits stand, if a controller has both.
static std::optional<std::pair<u8, u8>> halves_of(u8 number)
{
    // Either number finds the pair: 7 and 39 both give 7 for the high bits and 39 for the low
    // ones.
    if (number < 2 * paired_controllers) return {{number % paired_controllers, number | paired_controllers}};
    for (const u8 high : {PitchBend, PitchFactor})
        if (number == high || number == high + 1) return {{high, high + 1}};
    return {};
}

void Channel::set(u8 number, u32 value) const { set_channel_controller(number, id.number, id.slot, u8(value)); }

void Channel::set_last_key(u8 key) const { set_channel_last_key(id.number, id.slot, key); }

void Channel::set_wide(u8 number, u32 value) const
{
    const auto halves = halves_of(number);
    set(halves ? halves->first : number, value >> 7);
    // The routine keeps only the low seven bits: 10000 is stored as 78 and 16, and 78 * 128 + 16
    // gives it back.
    if (halves) set(halves->second, value);
}

s32 Channel::get_wide(u8 number) const
{
    if (const auto halves = halves_of(number)) return values[halves->first] << 7 | values[halves->second];
    if (number >= Count || (number >= first_unreadable && number <= last_unreadable)) return 0;
    const s32 value = values[number] << 7;
    // Switches know only two values, whatever was stored: all or nothing, divided at the centre.
    if (number >= first_switch && number <= last_switch) return value >= centre ? highest : 0;
    return value;
}

u8 map_macro_controller_number(u8 number)
{
    constexpr std::array<u8, 6> own{PitchBend, Pressure, FirstOscillator, SecondOscillator, Span, PitchFactor};
    // Numbers below PitchBend wrap to huge ones here and are returned as they are, while 130 has
    // index 2 and becomes FirstOscillator.
    const u32 index = number - command::PitchBend;
    return index < own.size() ? own[index] : number;
}

void Mapping::connect(const Term& term)
{
    // The first connection drops the usual controller even if it adds or multiplies. Later ones
    // drop the earlier terms only when they replace.
    if (std::exchange(is_usual, false) || term.combination == command::Replacing) count = 0;
    // A fifth term is ignored.
    if (count < terms.size()) terms[count++] = term;
}

// Such a controller moves a parameter both ways from its middle.
static bool is_centred(u8 source)
{
    return source == Modulation || source == Pan || source == PitchBend || source == Span || source == PitchFactor;
}

s32 Mapping::evaluate(const Channel& channel, Oscillations oscillations) const
{
    const auto around_centre = [](s32 value) { return std::clamp(value, -centre, centre - 1); };
    s32 result = 0, last_centred = 0;
    for (const auto& [source, combination, scale] : std::span(terms).first(count)) {
        const u32 oscillator = source - FirstOscillator;
        if (oscillator < oscillations.size() || is_centred(source)) {
            // Both kinds become a signed distance from the centre, and a scale of 0x80 halves it.
            const s32 input = is_centred(source) ? channel.get_wide(source) - centre : 2 * oscillations[oscillator];
            const s32 value = around_centre(input * scale >> 8);
            if (combination == command::Replacing) last_centred = value;
            if (combination == command::Adding) last_centred = around_centre(result - centre + value);
            // Here 8192 counts as one: distances of 4096 and 4096 give 2048.
            if (combination == command::Multiplying) last_centred = around_centre((result - centre) * value >> 13);
            result = centre + last_centred;
        } else {
            const s32 value = std::min(channel.get_wide(source) * scale >> 8, highest);
            if (combination == command::Replacing) result = value;
            if (combination == command::Adding) result += value;
            // Here 16384 counts as one. A negative scale makes the value negative, which
            // multiplies as zero.
            if (combination == command::Multiplying) result = result * std::max(value, 0) >> 14;
            result = std::clamp(result, 0, highest);
        }
    }
    return result;
}

}
