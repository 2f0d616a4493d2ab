// The commands of sound macros, the small programs that drive the voices.
// A step is two big-endian words. From the lowest byte of the first to the highest of the second, they hold the opcode and
// one of these records.
#pragma once

#include "game/sound/library/data/formats.h"

namespace game::synth::command {

// The records have plain u16 and u32 fields that lie directly over the two words once these are in
// native order. Only a little-endian machine has the lowest byte of a word first, and the low byte
// of each field before its high one.
static_assert(std::endian::native == std::endian::little);

// Eight bytes, one of them the opcode, so a record may have seven at most.
struct StoredStep {
    Big<u32> first, second;
};

// Packed, or a padding byte would come before the count and shift it in every record that ends
// with a duration. It takes three bytes.
struct [[gnu::packed]] Duration {
    u8 in_milliseconds = 0;  // else in ticks of the voice's song
    u16 count = 0;
};
constexpr Duration milliseconds(u16 count) { return {1, count}; }
constexpr Duration ticks(u16 count) { return {0, count}; }
constexpr u16 endless = 0xFFFF;

// Two bytes: the first tells whether the index means a controller or a variable.
struct [[gnu::packed]] Operand {
    static constexpr u8 first_shared = 16;  // the variables below belong to the voice

    u8 is_controller = 0;
    u8 index = 0;
};

// Macros number some controllers in their own way.
enum : u8 { PitchBend = 128, Pressure, FirstOscillator, SecondOscillator, Span, PitchFactor };

// Flow

struct End {
    static constexpr u8 opcode = 0;
};
struct Return {
    static constexpr u8 opcode = 1;
    u8 to_caller = 1;  // else the macro ends
};
struct [[gnu::packed]] Call {
    static constexpr u8 opcode = 6;
    u8 unused = 0;
    u16 macro = 0, step = 0;
};
// One layout for four conditions, which differ only in their opcodes. The target is a macro and a
// step in it.
template <u8 code> struct [[gnu::packed]] Branch {
    static constexpr u8 opcode = code;
    u8 at_least = 0;
    u16 macro = 0, step = 0;
};
using BranchOnKey = Branch<2>;
using BranchOnVolume = Branch<3>;
using BranchOnModulation = Branch<10>;
using BranchOnRandom = Branch<19>;
// Has a step but no macro to go to, unlike the branches above. The three flags and the opcode fill
// the first word, the two counts the second.
struct [[gnu::packed]] Loop {
    static constexpr u8 opcode = 5;
    u8 until_release = 0, random = 0, until_sample_end = 0;
    u16 step = 0, repeats = 0;
};
struct [[gnu::packed]] SetReleaseJump {
    static constexpr u8 opcode = 40;
    u8 unused = 0;
    u16 macro = 0, step = 0;
};
struct ClearReleaseJump {
    static constexpr u8 opcode = 41;
};
struct [[gnu::packed]] Wait {
    static constexpr u8 opcode = 4;
    u8 until_release = 0, random = 0, until_sample_end = 0, unused = 0;
    // A wait that is given no time gets the endless count, which leaves the flags above to say
    // what ends it.
    Duration time = ticks(endless);
};
// The same seven bytes as a Wait under another opcode. The opcode inside Wait is static, so it
// takes no room here.
struct [[gnu::packed]] WaitMilliseconds {
    static constexpr u8 opcode = 7;
    Wait wait;
};

// Voices and samples

struct [[gnu::packed]] StartChild {
    static constexpr u8 opcode = 8;
    s8 transpose = 0;
    u16 macro = 0, step = 0;
    u8 priority = 0, limit = no_byte;
};
struct [[gnu::packed]] KeyOffChild {
    static constexpr u8 opcode = 9;
    s8 transpose = 0;
    u16 macro = 0;
};
struct [[gnu::packed]] SetEnvelope {
    static constexpr u8 opcode = 12;
    u16 table = 0;
};
// Opcode, sample and condition fill the first word, so the number of skipped samples is the whole
// second word.
struct [[gnu::packed]] StartSample {
    enum : u8 { Always, WhenSoft, WhenLoud };
    static constexpr u8 opcode = 16;
    u16 sample = 0;
    u8 skips = Always;
    u32 skipped_samples = 0;
};
struct StopSample {
    static constexpr u8 opcode = 17;
};
struct KeyOff {
    static constexpr u8 opcode = 18;
};

// Key and pitch

struct RandomKey {
    static constexpr u8 opcode = 23;
    u8 low = 0;
    s8 cents = 0;
    u8 high = 0, random_cents = 0, relative = 0;
};
struct [[gnu::packed]] AddKey {
    static constexpr u8 opcode = 24;
    s8 semitones = 0, cents = 0;
    u8 from_start = 0, unused = 0;
    // Empty braces mean zero ticks here, not the endless time that a Wait starts with.
    Duration wait = {};
};
struct [[gnu::packed]] SetKey {
    static constexpr u8 opcode = 25;
    u8 key = 0;
    s8 cents = 0;
    u16 unused = 0;
    Duration wait = {};
};
struct [[gnu::packed]] KeyFromPrevious {
    static constexpr u8 opcode = 26;
    s8 semitones = 0, cents = 0;
    u16 unused = 0;
    Duration wait = {};
};
struct [[gnu::packed]] Portamento {
    enum : u8 { Off, On };
    static constexpr u8 opcode = 27;
    u8 state = On, mode = 0;
    u16 unused = 0;
    Duration time = {};
};
struct [[gnu::packed]] Vibrato {
    static constexpr u8 opcode = 28;
    s8 semitones = 0, cents = 0;
    u8 by_modulation = 0, unused = 0;
    Duration period = {};
};
// Only 0 and 1 fit as the parameter: they give the opcodes 29 and 30, and 31 is SetFrequency.
template <u8 which> struct [[gnu::packed]] PitchSweep {
    static constexpr u8 opcode = 29 + which;
    u8 period = 0;  // in updates of the voice
    s16 speed = 0;  // what each adds to the sample's rate, in Hz
    u8 unused = 0;
    Duration wait = {};
};
struct [[gnu::packed]] SetFrequency {
    static constexpr u8 opcode = 31;
    u16 rate = 0;
};
struct SetBendRange {
    static constexpr u8 opcode = 51;
    u8 up = 0, down = 0;
};
struct FollowPitchBend {
    static constexpr u8 opcode = 53;
};

// Volume and pan. A scale of 128 changes nothing.

struct [[gnu::packed]] ScaleVolume {
    static constexpr u8 opcode = 13;
    u8 scale = 128, add = 0;
    // Unlike the other numbers in these records, this one has its high byte first, so it must stay
    // a Big even after the words were swapped.
    Big<u16> curve = 0;
    u8 from_start = 0;
};
template <u8 code> struct [[gnu::packed]] FadeTo {
    static constexpr u8 opcode = code;
    u8 scale = 128, add = 0;
    Big<u16> curve = 0;
    Duration time = {};
};
using Fade = FadeTo<15>;
using FadeIn = FadeTo<20>;
struct PanByKey {
    static constexpr u8 opcode = 11;
    s8 slope = 0;
    u8 key = 0, pan = centre_pan;
};
struct [[gnu::packed]] PanRamp {
    static constexpr u8 opcode = 14;
    u8 pan = centre_pan;
    u16 milliseconds = 0;
    s8 change = 0;
};
struct ScaleReverb {
    static constexpr u8 opcode = 52;
    u8 scale = 128, add = 0;
};

// What decides which voice is stolen

struct [[gnu::packed]] AddAge {
    static constexpr u8 opcode = 48;
    u8 unused = 0;
    s16 change = 0;
};
struct [[gnu::packed]] SetAge {
    static constexpr u8 opcode = 49;
    u8 unused = 0;
    u16 age = 0;
};
struct [[gnu::packed]] SetAgeSpeed {
    static constexpr u8 opcode = 56;
    // Fills up the first word, so that the time is exactly the second.
    u8 unused[3] = {};
    u32 milliseconds = 0;  // until the age has run out
};
struct [[gnu::packed]] AgeFromVolume {
    static constexpr u8 opcode = 57;
    u8 unused = 0;
    u16 age = 0, scale = 0;
};
struct SetPriority {
    static constexpr u8 opcode = 54;
    u8 priority = 0;
};
struct [[gnu::packed]] AddPriority {
    static constexpr u8 opcode = 55;
    u8 unused = 0;
    s16 change = 0;
};

// Controllers and variables

enum Parameter : u8 { ToVolume, ToPan, ToPitchBend, ToModulation, ToHold, ToPortamento, ToReverb, ToSpan, ToPitchFactor };
// Must grow with the list above, whose last value is 8.
constexpr u32 parameter_count = 9;
enum Combination : u8 { Replacing, Adding, Multiplying };

// The opcode follows from the place in Parameter: ToVolume is 64, ToPan 65, ToPitchFactor 72.
// Reordering that list would change what stored macros mean.
template <Parameter parameter> struct [[gnu::packed]] Connect {
    static constexpr u8 opcode = 64 + parameter;
    u8 controller = 0;
    // Signed, so a controller can also work backwards. The terms of a Mapping count in 256ths
    // instead, where 0x100 is the whole.
    s16 percent = 100;
    Combination combination = Replacing;
};
struct [[gnu::packed]] SetOscillator {
    static constexpr u8 opcode = 80;
    u8 which = 0;
    u16 period_ms = 0;
};
struct SetSharedVariable {
    static constexpr u8 opcode = 50;
    u8 index = 0, value = 0;
};
template <u8 code> struct [[gnu::packed]] Calculate {
    static constexpr u8 opcode = code;
    Operand result, a, b;
};
using Add = Calculate<96>;
using Subtract = Calculate<97>;
using Multiply = Calculate<98>;
using Divide = Calculate<99>;
struct [[gnu::packed]] AddNumber {
    static constexpr u8 opcode = 100;
    Operand result, a;
    s16 number = 0;
};
struct [[gnu::packed]] SetVariable {
    static constexpr u8 opcode = 101;
    Operand result;
    // Moves the number to the start of the second word.
    u8 unused = 0;
    s16 number = 0;
};
// The inverted flag turns each test into its opposite, so "not equal" and "not less" need no
// opcodes of their own. The target is only a step, without a macro.
template <u8 code> struct [[gnu::packed]] Compare {
    static constexpr u8 opcode = code;
    Operand a, b;
    u8 inverted = 0;
    u16 step = 0;
};
using BranchIfEqual = Compare<112>;
using BranchIfLess = Compare<113>;

}
