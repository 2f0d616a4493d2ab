#include "game/sound/library/voices/macro_commands.h"

#include "game/sound/library/data/objects.h"
#include "game/sound/library/songs/song_player.h"
#include "game/sound/library/voices/hardware_routines.h"
#include "game/sound/library/voices/notes.h"
#include "game/sound/library/voices/voice_update.h"

#include <cstring>

namespace game::synth {

using namespace command;

const Live<SampleInfo> sample_info{0x80056208};

constexpr bool is_set(u8 flag) { return flag & 1; }

static u32 time_of(const Voice& voice, Duration duration)
{
    u32 time = duration.count;
    if (is_set(duration.in_milliseconds)) ms_to_macro_time(time);
    else time = (time << 16) / tempo_rate(voice.slot) * 1000 >> 5;
    return time;
}

static bool has_sample(const Voice& voice) { return voice.wants_trigger || hw_voice_is_active(voice.index()); }

// Flow

static bool jump(MacroPlace& place, u16 macro, u16 step)
{
    const u32 address = lookup_macro(macro);
    if (address) place = {address, step};
    return address != 0;
}

static Flow execute(Voice& voice, End)
{
    release_voice(voice);
    return Flow::Pauses;
}

static Flow execute(Voice& voice, Return back)
{
    if (!back.to_caller || !voice.caller) return execute(voice, End{});
    voice.place = voice.caller;
    return Flow::GoesOn;
}

static Flow execute(Voice& voice, Call call)
{
    voice.caller = voice.place;
    return jump(voice.place, call.macro, call.step) ? Flow::GoesOn : execute(voice, End{});
}

template <u8 code> static void branch_on(s32 value, Voice& voice, Branch<code> branch)
{
    if (value >= branch.at_least) jump(voice.place, branch.macro, branch.step);
}

static void execute(Voice& voice, BranchOnKey branch) { branch_on(u16(voice.key), voice, branch); }
static void execute(Voice& voice, BranchOnVolume branch) { branch_on(whole_of(voice.volume.level), voice, branch); }
static void execute(Voice& voice, BranchOnRandom branch) { branch_on(u8(sound_random()), voice, branch); }

static void execute(Voice& voice, BranchOnModulation branch)
{
    if (voice.channel) branch_on(voice.parameter(ToModulation) >> 7, voice, branch);
}

// A voice has one counter, so loops don't nest.
static void execute(Voice& voice, Loop loop)
{
    u16& count = voice.loop_count;
    if (count == 0) count = is_set(loop.random) && loop.repeats ? u16(sound_random() % loop.repeats) : loop.repeats;
    else if (count != endless) --count;

    if ((is_set(loop.until_release) && voice.is_let_go()) || (is_set(loop.until_sample_end) && !has_sample(voice))) count = 0;
    if (count) voice.place.step = loop.step;
}

static void execute(Voice& voice, SetReleaseJump set) { jump(voice.release_jump, set.macro, set.step); }
static void execute(Voice& voice, ClearReleaseJump) { voice.release_jump = {}; }

static Flow execute(Voice& voice, Wait wait)
{
    voice.waits_for_release = is_set(wait.until_release);
    voice.waits_for_sample_end = is_set(wait.until_sample_end);
    const bool is_over = (voice.waits_for_release && voice.is_released) || (voice.waits_for_sample_end && !has_sample(voice));
    if (wait.time.count == 0 || is_over) return Flow::GoesOn;

    if (is_set(wait.random)) wait.time.count = sound_random() % wait.time.count;
    if (wait.time.count == endless) voice.wait_until = no_time_limit;
    else if (is_set(wait.time.in_milliseconds)) voice.wait_until = voice.clock + time_of(voice, wait.time);
    else if (const u32 end = voice.last_wait_end + time_of(voice, wait.time); voice.clock < end) voice.wait_until = end;
    else voice.last_wait_end = end;
    return voice.wait_until ? Flow::Pauses : Flow::GoesOn;
}

static Flow execute(Voice& voice, WaitMilliseconds command)
{
    command.wait.time.in_milliseconds = 1;
    return execute(voice, command.wait);
}

// Voices and samples

static void execute(Voice& voice, StartChild start)
{
    Note note = voice.note;
    note.object = start.macro;
    note.first_step = start.step;
    note.priority = start.priority;
    note.limit = start.limit;
    note.key = clamp_key(voice.start_key + start.transpose);
    note.volume = u8(whole_of(voice.volume.level));
    note.pan = u8(whole_of(voice.pan.level));

    voice.is_reserved = true;
    Voice* const child = find_voice(start_macro(note, false));
    voice.is_reserved = false;
    if (!child) return;

    child->handle = voice.handle;
    if (note.voice_class != VoiceClass::Effect) return;
    for (const u8 number :
         {controller::Volume, controller::Pan, controller::Reverb, controller::PitchBend, controller::PitchFactor})
        find_channel(child->note.channel)->set_wide(number, u32(voice.channel->get_wide(number)));
}

// As the game does: it reaches every voice that was started with this macro and key, whoever's child it is. A key below the
// parent's carries over into the macro's number, so not every such child is found, and sounds were made with those going on.
static void execute(Voice& voice, KeyOffChild child)
{
    const s32 id = child.macro << 16 | (voice.start_key + u8(child.transpose)) << 8;
    for (Voice& other : voices())
        if (other.place && other.id() == (id | other.index())) other.is_released = true;
}

static void execute(Voice& voice, SetEnvelope set)
{
    const u32 table = lookup_table(set.table);
    if (!table) return;
    const EnvelopeTable shape = read<EnvelopeTable>(table);
    const Local<u16> envelope(4);
    for (u32 i = 0; const u16 value : {shape.attack_ms, shape.decay_ms, shape.sustain, shape.release_ms}) envelope[i++] = value;
    hw_voice_set_envelope(voice.index(), envelope);
    voice.has_own_envelope = true;
}

static void execute(Voice& voice, StartSample start)
{
    if (lookup_sample(start.sample, sample_info) != 0) return;

    const u32 volume = u32(whole_of(voice.volume.level));
    u32 skipped = 0;
    if (start.skips == StartSample::Always) skipped = start.skipped_samples;
    if (start.skips == StartSample::WhenSoft) skipped = (full_volume - volume) * start.skipped_samples / full_volume;
    if (start.skips == StartSample::WhenLoud) skipped = volume * start.skipped_samples / full_volume;

    sample_info->start = std::min(skipped, std::max(u32(sample_info->length), 1u) - 1);
    hw_voice_setup_sample(voice.index(), sample_info, !voice.has_own_envelope);
    voice.tuning = sample_info->tuning;
    voice.wants_trigger = true;
}

static void execute(Voice& voice, StopSample) { hw_voice_release_fast(voice.index(), 1); }
static void execute(Voice& voice, KeyOff) { voice.wants_key_off = true; }

// Key and pitch

static Flow execute(Voice& voice, SetKey set)
{
    voice.key = set.key & highest_key;
    voice.cents = set.cents;
    if (voice.channel && voice.channel->owner == &voice) voice.channel->set_last_key(u8(voice.key));
    return execute(voice, Wait{.time = set.wait});
}

static Flow execute(Voice& voice, AddKey add)
{
    const u8 key = clamp_key((add.from_start ? voice.start_key : voice.key) + add.semitones);
    return execute(voice, SetKey{.key = key, .cents = add.cents, .wait = add.wait});
}

static Flow execute(Voice& voice, KeyFromPrevious add)
{
    const u8 key = clamp_key(voice.previous_key + add.semitones);
    if (voice.channel) voice.channel->set_last_key(key);
    return execute(voice, SetKey{.key = key, .cents = add.cents, .wait = add.wait});
}

static Flow execute(Voice& voice, RandomKey random)
{
    const s32 low = random.relative ? clamp_key(voice.key - random.low) : std::min(random.low, random.high);
    const s32 high = random.relative ? clamp_key(voice.key + random.high) : std::max(random.low, random.high);
    const s8 cents = random.random_cents ? s8(sound_random() % 201 - 100) : random.cents;
    return execute(voice, SetKey{.key = u8(low + sound_random() % (high - low + 1)), .cents = cents});
}

static void execute(Voice& voice, SetFrequency set)
{
    const u32 lower = std::min<u32>(set.rate, voice.tuning.rate()), higher = std::max<u32>(set.rate, voice.tuning.rate());
    if (lower == 0) return;

    const u32 whole_ratio = higher * orvane::pitch_one / lower;
    const s32 octaves = std::clamp(s32(std::bit_width(whole_ratio / orvane::pitch_one)) - 1, 0, 11);
    const s32 ratio = s32(whole_ratio >> octaves);
    s32 semitones = 11;
    while (semitones > 0 && semitone_pitches[semitones] >= ratio) --semitones;
    const s32 below = semitone_pitches[semitones], above = semitone_pitches[semitones + 1];
    if (above == below) return;

    const s32 direction = set.rate == higher ? 1 : -1;
    voice.key = s16(s32(voice.tuning.key()) + direction * (12 * octaves + semitones));
    voice.cents = s8(direction * std::max(ratio - below, 0) * 100 / (above - below));
}

static void execute(Voice& voice, command::Portamento portamento)
{
    voice.glide.mode = portamento.mode;
    voice.glide.duration = time_of(voice, portamento.time);
    if (portamento.state > command::Portamento::On) return;
    voice.glide.follows_switch = false;
    switch_glide(voice, portamento.state == command::Portamento::On);
}

static void execute(Voice& voice, Vibrato vibrato)
{
    const bool begins_downward = vibrato.semitones < 0 || (vibrato.semitones == 0 && vibrato.cents < 0);
    s32 semitones = std::abs(vibrato.semitones), cents = vibrato.semitones ? vibrato.cents : std::abs(vibrato.cents);
    if (vibrato.semitones > 0 && cents < 0) {  // As the game does: it goes deeper, and the sounds were tuned to that.
        semitones -= 1;
        cents = 100 - cents;
    }
    constexpr s32 cent = 335552;  // in 256ths of a semitone, with 17 bits of fraction
    const u32 period = time_of(voice, vibrato.period);
    voice.vibrato = {begins_downward ? period / 2 : 0, period};
    voice.vibrato_depth = semitones * 256 + (u8(cents) * cent >> 17);
    voice.vibrato_by_modulation = vibrato.by_modulation & 3;
}

template <u8 which> static Flow execute(Voice& voice, PitchSweep<which> sweep)
{
    const s32 step = sample_rate_to_pitch(std::abs(sweep.speed)) << 16;
    voice.sweeps[which] = {sweep.period, sweep.period, sweep.speed < 0 ? -step : step};
    return execute(voice, Wait{.time = sweep.wait});
}

static void execute(Voice& voice, SetBendRange range)
{
    voice.bend_up = range.up;
    voice.bend_down = range.down;
}

static void execute(Voice& voice, FollowPitchBend) { voice.always_bends = true; }

// Volume and pan

static Level scaled(Level volume, u8 scale, u8 add, u16 curve_id)
{
    const Level level = Level(std::min<u32>(u32(volume) * scale / 128 + u32(to_level(add)), full_level));
    const u32 curve = curve_id ? lookup_table(curve_id) : 0;
    if (!curve) return level;
    const s32 index = whole_of(level), below = read<u8>(curve, u32(index)), above = read<u8>(curve, u32(index) + 1);
    return to_level(below) + (above - below) * (level - to_level(index));
}

static void execute(Voice& voice, ScaleVolume change)
{
    voice.volume.level =
        scaled(change.from_start ? voice.start_volume : voice.volume.level, change.scale, change.add, change.curve);
}

template <u8 code> static void execute(Voice& voice, FadeTo<code> fade)
{
    const Level target = scaled(voice.volume.level, fade.scale, fade.add, fade.curve);
    if (code == FadeIn::opcode) voice.volume.level = 0;
    voice.volume.move_to(target, s32(time_of(voice, fade.time)));
}

static void execute(Voice& voice, PanByKey pan)
{
    voice.pan.level = std::clamp(to_level(pan.pan) + to_level(voice.key - pan.key) / 128 * pan.slope, 0, full_level);
}

static void execute(Voice& voice, PanRamp ramp)
{
    voice.pan.level = to_level(ramp.pan);
    voice.pan.move_to(to_level(ramp.pan + ramp.change), from_milliseconds(ramp.milliseconds));
}

static void execute(Voice& voice, ScaleReverb reverb)
{
    voice.send_scale = reverb.scale;
    voice.send_add = reverb.add;
}

// What decides which voice is stolen

static void execute(Voice& voice, SetAge set) { voice.age = set.age << age_bits; }

static void execute(Voice& voice, AddAge add)
{
    voice.age = std::clamp((voice.age >> age_bits) + add.change, 0, 0xFFFF) << age_bits;
}

static void execute(Voice& voice, SetAgeSpeed set)
{
    voice.age_speed = u16(set.milliseconds ? u32(to_milliseconds(voice.age)) / set.milliseconds : 0);
}

static void execute(Voice& voice, AgeFromVolume set)
{
    voice.age = std::min(set.age + (whole_of(voice.volume.level) * set.scale >> 7), youngest) << age_bits;
}

static void execute(Voice& voice, SetPriority set) { set_voice_priority(voice, set.priority); }
static void execute(Voice& voice, AddPriority add)
{
    set_voice_priority(voice, clamp_priority(s16(voice.priority + add.change)));
}

// Controllers and variables

template <Parameter parameter> static void execute(Voice& voice, Connect<parameter> connect)
{
    voice.mappings[parameter].connect(
        {map_macro_controller_number(connect.controller), connect.combination, s16(connect.percent * 256 / 100)});
}

static void execute(Voice& voice, SetOscillator set)
{
    Oscillator& oscillator = voice.oscillators[set.which % voice.oscillators.size()];
    oscillator.phase = 0;
    oscillator.period = u32(from_milliseconds(set.period_ms));
}

static s16& variable(Voice& voice, u8 index)
{
    const u8 number = index % Operand::first_shared;
    if (index & Operand::first_shared) return macro_global_vars[number];
    return voice.variables[number];
}

static s32 get(Voice& voice, Operand operand)
{
    if (!operand.is_controller) return variable(voice, operand.index);
    const u8 number = map_macro_controller_number(operand.index);
    if (const u32 which = number - controller::FirstOscillator; which < voice.oscillators.size())
        return s16(2 * voice.oscillators[which].value + controller::centre);
    return voice.channel ? voice.channel->get_wide(number) : 0;
}

static void put(Voice& voice, Operand operand, s32 value)
{
    if (!operand.is_controller) variable(voice, operand.index) = s16(std::clamp(value, -0x8000, 0x7FFF));
    else if (voice.channel)
        voice.channel->set_wide(map_macro_controller_number(operand.index), u32(std::clamp(value, 0, controller::highest)));
}

template <u8 code> static void execute(Voice& voice, Calculate<code> sum)
{
    const s32 a = get(voice, sum.a), b = get(voice, sum.b);
    const std::array results{a + b, a - b, a * b, b ? a / b : 0};
    put(voice, sum.result, results[code - Add::opcode]);
}

static void execute(Voice& voice, AddNumber add) { put(voice, add.result, get(voice, add.a) + add.number); }
static void execute(Voice& voice, SetVariable set) { put(voice, set.result, set.number); }
static void execute(Voice& voice, SetSharedVariable set) { variable(voice, set.index | Operand::first_shared) = set.value; }

template <u8 code> static void execute(Voice& voice, Compare<code> compare)
{
    const s32 a = get(voice, compare.a), b = get(voice, compare.b);
    if ((code == BranchIfEqual::opcode ? a == b : a < b) != bool(compare.inverted)) voice.place.step = compare.step;
}

// From a step to its command

template <class Command> static Flow decode_and_execute(Voice& voice, u64 operands)
{
    Command command;
    std::memcpy(static_cast<void*>(&command), &operands, sizeof command);
    if constexpr (std::is_void_v<decltype(execute(voice, command))>) return execute(voice, command), Flow::GoesOn;
    else return execute(voice, command);
}

template <class... Commands> constexpr auto by_opcode()
{
    std::array<Flow (*)(Voice&, u64), std::max({Commands::opcode...}) + 1> table{};
    ((table[Commands::opcode] = decode_and_execute<Commands>), ...);
    return table;
}

constexpr auto commands =
    by_opcode<End, Return, Call, BranchOnKey, BranchOnVolume, BranchOnModulation, BranchOnRandom, Loop, SetReleaseJump,
              ClearReleaseJump, Wait, WaitMilliseconds, StartChild, KeyOffChild, SetEnvelope, StartSample, StopSample, KeyOff,
              RandomKey, AddKey, SetKey, KeyFromPrevious, command::Portamento, Vibrato, PitchSweep<0>, PitchSweep<1>,
              SetFrequency, SetBendRange, FollowPitchBend, ScaleVolume, Fade, FadeIn, PanByKey, PanRamp, ScaleReverb, AddAge,
              SetAge, SetAgeSpeed, AgeFromVolume, SetPriority, AddPriority, Connect<ToVolume>, Connect<ToPan>,
              Connect<ToPitchBend>, Connect<ToModulation>, Connect<ToHold>, Connect<ToPortamento>, Connect<ToReverb>,
              Connect<ToSpan>, Connect<ToPitchFactor>, SetOscillator, SetSharedVariable, Add, Subtract, Multiply, Divide,
              AddNumber, SetVariable, BranchIfEqual, BranchIfLess>();

// As the game does: an unknown opcode among the known ones costs the rest of the tick, one behind them nothing.
Flow execute_step(Voice& voice, StoredStep step)
{
    const u32 opcode = step.first & 0x7F;
    if (opcode >= commands.size()) return Flow::GoesOn;
    return commands[opcode] ? commands[opcode](voice, (u64(step.second) << 32 | step.first) >> 8) : Flow::Pauses;
}

}
