/*
 * Passes calls that name a voice by its number on to the HardwareVoice behind it; a number out of
 * range does nothing or gives zero. Some routines work through others, so replacing the inner one
 * also changes the outer: setting up a sample resets the voice, and triggering keys it on. Set up
 * the sample first, then pitch and levels, and trigger last.
 */
#include "game/sound/library/voices/hardware_routines.h"

#include "game/sound/library/voices/voices.h"

namespace game::synth {

static HardwareVoice* find_hardware(u32 voice) { return voice < voices().size() ? &voices()[voice].hardware : nullptr; }

GAME_ROUTINE(0x8001467C, s32, hw_voice_is_active)(u32 voice)
{
    const HardwareVoice* const found = find_hardware(voice);
    return found && found->is_active();
}

GAME_ROUTINE(0x80014C18, s32, hw_voice_get_position)(u32 voice)
{
    const HardwareVoice* const found = find_hardware(voice);
    return found ? s32(found->played_position()) : 0;
}

GAME_ROUTINE(0x80011C1C, void, hw_voice_reset)(u16 voice, u16)
{
    if (HardwareVoice* const found = find_hardware(voice)) found->reset();
}

GAME_ROUTINE(0x800146B4, void, hw_voice_setup_sample)(u32 voice, const SampleInfo& info, u8 resets_envelope)
{
    HardwareVoice* const found = find_hardware(voice);
    if (!found) return;
    hw_voice_reset(voice, 0);
    found->load({info.address, info.format == Adpcm, info.length, info.loop_start, info.loop_length}, info.start);
    // Otherwise the shape set for an earlier sample stays in force.
    if (resets_envelope) found->envelope.shape = {};
}

GAME_ROUTINE(0x800148F8, void, hw_voice_set_envelope)(u32 voice, Ptr<u16> envelope)
{
    if (HardwareVoice* const found = find_hardware(voice))
        found->envelope.shape = {envelope[0], envelope[1], envelope[2], envelope[3]};
}

GAME_ROUTINE(0x80014A0C, void, hw_voice_set_pitch)(u32 voice, u16 pitch)
{
    if (HardwareVoice* const found = find_hardware(voice)) found->set_pitch(pitch);
}

GAME_ROUTINE(0x80014A74, void, hw_voice_set_levels)(u32 voice, Level volume, Level pan, Level span, Level send)
{
    HardwareVoice* const found = find_hardware(voice);
    if (!found) return;
    const Local<s16> gains(orvane::channel_count);
    compute_voice_gains(gains + orvane::Right, gains + orvane::Left, volume, pan, span, gains + orvane::Rear, send,
                        gains + orvane::Effects);
    // Copies as many gains as the voice has, so the buffer above must hold at least that many.
    std::copy_n(&*gains, found->gains.size(), found->gains.begin());
}

GAME_ROUTINE(0x80011C84, void, hw_voice_key_on)(u16 voice)
{
    if (HardwareVoice* const found = find_hardware(voice)) found->trigger();
}

GAME_ROUTINE(0x800149BC, void, hw_voice_trigger)(u32 voice) { hw_voice_key_on(voice); }

GAME_ROUTINE(0x800149DC, void, hw_voice_release_gate)(u32 voice)
{
    if (HardwareVoice* const found = find_hardware(voice)) found->release_key();
}

GAME_ROUTINE(0x8001489C, void, hw_voice_release_fast)(u32 voice, u8 begins)
{
    HardwareVoice* const found = find_hardware(voice);
    if (!found) return;
    found->envelope.shape.release_ms = quick_release_ms;
    // Without this only the time changes, and the next release will be the quick one.
    if (begins) found->envelope.release();
}

GAME_ROUTINE(0x80014B3C, void, hw_voice_release)(u32 voice)
{
    const HardwareVoice* const found = find_hardware(voice);
    if (!found || !hw_voice_is_active(voice)) return;
    // Read before the gate is released, which clears it. If the key was held, the envelope starts
    // its release at the next sound frame, already with the short time. If not, a slower release
    // may be under way and has to be started again from the present level.
    const bool key_was_held = found->is_key_held();
    hw_voice_release_gate(voice);
    hw_voice_release_fast(voice, !key_was_held);
}

GAME_ROUTINE(0x80014AF0, void, hw_voice_stop)(u32 voice)
{
    // Unlike silence, this remembers the mixer entry that was cut off in the middle of its wave.
    if (HardwareVoice* const found = find_hardware(voice)) found->stop();
}

GAME_ROUTINE(0x80014BB0, void, hw_voice_clear_active)(u32 voice)
{
    if (HardwareVoice* const found = find_hardware(voice)) found->silence();
}

}
