/*
 * Turns the steps of the high-level mixer into printf-style lines for the sink. Each public method
 * stands for one step and gives no line when there is no sink; the two private ones rely on that
 * check and don't repeat it. Samples, gains and weights of 16 bits go through u16 before they are
 * widened, so that -1 is printed as ffff and not as ffffffff.
 */
#include "audio/mixer_log.h"

namespace dravik {

// Calls the sink unconditionally, so it must not be null. Once the sink has read from the list,
// the list may only be ended, not passed on again.
void MixerLog::tell(const char* format, ...) const
{
    std::va_list values;
    va_start(values, format);
    sink(format, values);
    va_end(values);
}

void MixerLog::start_task(u32 data, u32 frame_count) const
{
    if (sink) tell("orvane_v1_task: *data=%x, #SF=%d", data, s32(frame_count));
}

void MixerLog::update_base_vol(u32 stopped_voices, const std::array<s32, channel_count>& before,
                               const std::array<s32, channel_count>& after) const
{
    if (!sink) return;
    tell("base_vol voice_mask = %08x", stopped_voices);
    tell("BEFORE: base_vol = %08x %08x %08x %08x", u32(before[0]), u32(before[1]), u32(before[2]), u32(before[3]));
    tell("AFTER: base_vol = %08x %08x %08x %08x", u32(after[0]), u32(after[1]), u32(after[2]), u32(after[3]));
}

void MixerLog::skip_voices() const
{
    if (sink) tell("Skipping Voice stage");
}

void MixerLog::tell_segment(const orvane::Voice& voice, int segment) const
{
    const auto& [first, second, first_bytes, second_bytes] = voice.segments[segment];
    tell("dma_cat: %08x %08x %04x %04x", first, second, u32(u16(first_bytes)), u32(u16(second_bytes)));
    // The first count decides the format for both segments; the figures are those of the segment
    // at hand.
    if (voice.adpcm_frames[0])
        tell("ADPCM decode: count=%d, skip=%d", s32(voice.adpcm_frames[segment]), s32(voice.skip[segment]));
}

void MixerLog::mix_voice(int index, const orvane::Voice& voice, const VoiceBlock& block, const Levels& last) const
{
    if (!sink) return;
    const bool is_adpcm = voice.adpcm_frames[0] != 0;
    tell("Processing Voice #%d", index);
    tell(is_adpcm ? "Format: ADPCM" : "Format: PCM16");
    if (is_adpcm) tell("Loading ADPCM table: %08x", voice.format_word);
    tell_segment(voice, 0);
    // There is a second segment for ADPCM if it has frames, for PCM16 if the low half of the
    // format word isn't 0. With PCM16, a word of 0x00010000 therefore gives one segment, and
    // 0x00000040 gives two.
    if (is_adpcm ? voice.adpcm_frames[1] != 0 : u16(voice.format_word) != 0) tell_segment(voice, 1);

    const s32(&envelope)[channel_count] = voice.envelope, (&step)[channel_count] = voice.envelope_step;
    tell("Voice debug: segbase=%d\tu16_4e=%04x\n\tpitch: frac0=%04x shift=%04x\n\tend_point=%04x restart_point=%04x\n"
         "\tenv      = %08x %08x %08x %08x\n\tenv_step = %08x %08x %08x %08x\n",
         block.first, u32(voice.start_offset), u32(voice.fraction), u32(voice.pitch), u32(voice.end_point),
         u32(voice.restart_point), u32(envelope[0]), u32(envelope[1]), u32(envelope[2]), u32(envelope[3]), u32(step[0]),
         u32(step[1]), u32(step[2]), u32(step[3]));
    tell("last_sample = %04x %04x %04x %04x", u32(u16(last[0])), u32(u16(last[1])), u32(u16(last[2])), u32(u16(last[3])));
}

void MixerLog::add_echoes(const TaskMemory& memory, const orvane::SoundFrame& frame) const
{
    if (!sink) return;
    tell("SFX: %08x, idx=%d", frame.effects.address, s32(frame.delay_block));
    // The address is told even when it is null. From here on the settings are read from the task's
    // memory, which needs a real one.
    if (!frame.effects) return;
    const orvane::EffectSettings& settings = memory.record(frame.effects);
    const u32(&delays)[orvane::max_taps] = settings.tap_delays;
    const auto gain = [&](int tap) { return u32(u16(settings.tap_gains[tap])); };
    const auto weight = [&](int tap) { return u32(u16(settings.filter[tap])); };
    tell("cbuffer: ptr=%08x length=%x", settings.delay_line.address, settings.length);
    tell("fir4: hgain=%04x hcoeff=%04x %04x %04x %04x", u32(u16(settings.filter_gain)), weight(0), weight(1), weight(2),
         weight(3));
    // Prints eight taps whatever the count is, so max_taps must not fall below 8.
    tell("tap count=%d\ndelays: %08x %08x %08x %08x %08x %08x %08x %08x\ngains:  %04x %04x %04x %04x %04x %04x %04x %04x",
         s32(settings.tap_count), delays[0], delays[1], delays[2], delays[3], delays[4], delays[5], delays[6], delays[7],
         gain(0), gain(1), gain(2), gain(3), gain(4), gain(5), gain(6), gain(7));
    tell("sfx_gains=%04x %04x", u32(settings.unused_gains[0]), u32(settings.unused_gains[1]));
}

void MixerLog::interleave(u32 output) const
{
    if (sink) tell("interleave: %08x", output);
}

}
