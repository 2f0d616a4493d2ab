/*
 * Moves a voice through its sample one sound frame at a time. The planned window says which
 * samples the frame needs, looking ahead for the loop or the end; advancing then steps the
 * envelope, fills in the mixer's entry and moves the position. Planning must come first, as it
 * starts from the position that advancing changes. A released key makes the envelope die away and
 * may let the sample run on behind its loop.
 */
#include "game/sound/library/voices/hardware_voice.h"

#include <cmath>

namespace game::synth {

using orvane::frame_samples, orvane::pitch_one;

constexpr u16 highest_pitch = 2 * pitch_one;
constexpr u32 shortest_tail = 10;
constexpr s32 run_out = 32;  // samples behind the end, which the mixer repeats for the rest of the sound frame

void Envelope::enter(Phase next, u16 milliseconds, f32 first, f32 last)
{
    phase = next;
    duration = u32(milliseconds) << 16;
    elapsed = 0;
    now = from = first;
    to = last;
}

void Envelope::start() { enter(Phase::Attack, shape.attack_ms, 0, 1); }
void Envelope::release() { enter(Phase::Release, shape.release_ms, now, 0); }

bool Envelope::advance(bool key_held)
{
    const f32 sustain = f32(shape.sustain) / EnvelopeTable::full;
    // Starting a release skips the test for its end, so even one of 0 ms gets a frame that fades
    // to zero before the voice goes silent.
    if (!key_held && !is_released()) release();
    else if (elapsed >= duration) {
        if (phase == Phase::Attack) enter(Phase::Decay, shape.decay_ms, 1, sustain);
        else if (phase == Phase::Decay) enter(Phase::Sustain, 0, sustain, sustain);
        else if (is_released()) {
            now = 0;
            return false;
        }
    }
    now = from + (to - from) * (duration ? f32(elapsed) / f32(duration) : 1);
    // A millisecond is 32 samples at 32000 Hz, and 65536 / 32 is 1 << 11: 160 such samples give
    // 327680, which is 5 ms.
    const u32 frame_time = u32(frame_samples * 32000 / synth_output_rate) << 11;
    elapsed += std::min(frame_time, duration - elapsed);
    return true;
}

void HardwareVoice::reset()
{
    silence();
    // Otherwise the first step of the envelope would release it.
    key_held = true;
    pitch = pitch_one;
    gains = {};
    entry_bit = 0;
}

void HardwareVoice::load(const Sample& sample, u32 start)
{
    playing = sample;
    position = start;
    // Else the played position would still tell of the sample before.
    earlier_positions.fill(start);
}

void HardwareVoice::trigger()
{
    envelope.start();
    state = State::Starting;
    ++triggers;
}

void HardwareVoice::set_pitch(u16 wanted) { pitch = std::min(wanted, highest_pitch); }

void HardwareVoice::stop()
{
    if (is_active()) cut_off_bit |= entry_bit;
    silence();
}

void HardwareVoice::begin_list() { earlier_positions = {u32(position), earlier_positions[0]}; }

u32 HardwareVoice::take_cut_off_entry() { return std::exchange(cut_off_bit, 0); }

bool HardwareVoice::plays_straight() const
{
    // A shorter tail is not worth leaving the loop for, so the loop goes on through the release.
    const bool has_tail = u32(playing.length - playing.loop_end()) >= shortest_tail;
    return playing.loop_length == 0 || (!key_held && has_tail) || s64(position) > playing.loop_end();
}

Window HardwareVoice::plan_window() const
{
    const u32 start = u32(position), loop_start = playing.loop_start;
    // Rounded up, so a sample that is needed only in part is included.
    const s32 needed = (pitch * frame_samples + pitch_one - 1) / pitch_one;
    const s64 reach = s64(start) + needed + look_ahead;

    if (plays_straight()) {
        if (reach < playing.length) return {{start, needed}};
        const s32 left = s32(std::max<s64>(s64(playing.length) - start, 0));
        return {.run{start, left + run_out}, .restart = left, .is_last = true};
    }
    if (reach <= playing.loop_end()) return {{start, needed}};

    const Window::Run to_loop_end{start, s32(playing.loop_end() - start)};
    const s32 beyond = s32(reach - playing.loop_end());
    if (start < loop_start) return {.run = to_loop_end, .restart = s32(loop_start - start)};
    // With a loop from 1000 to 2000, a start at 1900 and 200 needed, this gives 100 samples from
    // 1900 and 100 from 1000.
    if (u32(beyond) < start - loop_start) return {.run = to_loop_end, .loop{{loop_start, beyond - look_ahead}}};
    // A loop too short for that is taken whole and repeated: from 1000 to 1050 with a start at
    // 1020, playing begins at place 20.
    return {.run{loop_start, s32(playing.loop_length)}, .restart = 0, .start = s32(start - loop_start)};
}

void HardwareVoice::move_on()
{
    // Asked before the position moves, since standing behind the loop's end would itself count as
    // playing straight.
    const bool is_straight = plays_straight();
    const f64 loop_end = f64(playing.loop_end());
    position += f64(pitch * frame_samples) / pitch_one;
    if (is_straight && position >= playing.length) position = std::max(playing.length, 1u) - 1;
    if (!is_straight && position >= loop_end)
        position = playing.loop_start + std::fmod(position - loop_end, playing.loop_length);
}

void HardwareVoice::advance(const Window& window, orvane::Voice& entry, std::optional<u32> entry_index)
{
    const bool goes_on = envelope.advance(key_held) && !window.is_last;
    for (u32 channel = 0; channel < orvane::channel_count; ++channel) {
        const s16 volume = s16(truncate(gains[channel] * envelope.level()));
        // A voice that starts has no earlier volume to ramp from; the stored one belongs to the
        // last sound.
        const s16 before = state == State::Starting ? volume : volumes[channel];
        entry.envelope[channel] = before << 16;
        entry.envelope_step[channel] = s32((s64(volume - before) << 16) / frame_samples);
        volumes[channel] = volume;
    }
    entry.pitch = pitch;
    // Only the part behind the point is left: 10.25 gives 0x4000. It must be taken before moving
    // on.
    entry.fraction = u16(s64(position * 0x10000));

    move_on();
    state = goes_on ? State::Sounding : State::Silent;
    entry_bit = entry_index ? 1u << *entry_index : 0;
}

}
