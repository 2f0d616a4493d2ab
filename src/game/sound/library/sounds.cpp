/*
 * Lets the game change, stop and query sounds by handle. Changes go through set and set_wide,
 * where change_sound supplies the voices and the controller is written on the channel of each
 * voice's note. The handle_ routines do this directly, for callers that hold the lock, and their
 * sound_ counterparts reach them through when_running. The macro variables and the mono flag are
 * accessed without it.
 */
#include "game/sound/library/sounds.h"

#include "game/sound/library/data/effect_lists.h"
#include "game/sound/library/places/emitters.h"
#include "game/sound/library/songs/songs.h"
#include "game/sound/library/voices/macro_commands.h"
#include "game/sound/library/voices/notes.h"
#include "game/sound/library/voices/voice_update.h"
#include "guest/exports.h"

namespace game::synth {

// A voice whose note has no channel is passed over. The result is change_sound's own, so a missing
// channel doesn't show in it.
static s32 set(s32 handle, u8 controller, u8 value)
{
    return change_sound(handle, [&](Voice& voice) {
        if (const Channel* channel = find_channel(voice.note.channel)) channel->set(controller, value);
    });
}

// For controllers that need more than a byte: pitch bend and pitch factor rest at 8192, which a u8
// couldn't hold.
static s32 set_wide(s32 handle, u8 controller, u16 value)
{
    return change_sound(handle, [&](Voice& voice) {
        if (const Channel* channel = find_channel(voice.note.channel)) channel->set_wide(controller, value);
    });
}

GAME_ROUTINE(0x8001B7C0, s32, handle_set_volume)(s32 handle, u8 value) { return set(handle, controller::Volume, value); }
GAME_ROUTINE(0x8001B29C, s32, handle_set_pan)(s32 handle, u8 value) { return set(handle, controller::Pan, value); }
GAME_ROUTINE(0x8001B3A0, s32, handle_set_span)(s32 handle, u8 value) { return set(handle, controller::Span, value); }

GAME_ROUTINE(0x8001B5F4, s32, handle_set_pitch_bend)(s32 handle, u16 value)
{
    return set_wide(handle, controller::PitchBend, value);
}

GAME_ROUTINE(0x8001B4A4, s32, handle_set_pitch_factor)(s32 handle, u16 value)
{
    return set_wide(handle, controller::PitchFactor, value);
}

}

namespace game {

using namespace synth;

GAME_ROUTINE(0x80020174, s32, sound_start_fx)(u16 effect, u8 volume, u8 pan)
{
    return when_running(start_sound_effect, effect, volume, pan);
}

GAME_ROUTINE(0x800201D0, s32, sound_check_handle)(s32 handle)
{
    // The lookup is only a test. The caller gets back the handle it gave, not the one of the voice
    // that was found.
    return lookup_handle_voice(handle) == no_handle ? no_handle : handle;
}

GAME_ROUTINE(0x8001FE58, s32, sound_key_off)(s32 handle) { return when_running(handle_key_off, handle); }
GAME_ROUTINE(0x8001FEA4, s32, sound_set_volume)(s32 handle, u8 value) { return when_running(handle_set_volume, handle, value); }
GAME_ROUTINE(0x8001FFF4, s32, sound_set_pan)(s32 handle, u8 value) { return when_running(handle_set_pan, handle, value); }
GAME_ROUTINE(0x8001FF4C, s32, sound_set_span)(s32 handle, u8 value) { return when_running(handle_set_span, handle, value); }

GAME_ROUTINE(0x80020048, s32, sound_set_hold)(s32 handle, u8 value)
{
    return when_running(set, handle, controller::Hold, value);
}

GAME_ROUTINE(0x8001FEF8, s32, sound_set_pitch_bend)(s32 handle, u16 value)
{
    return when_running(handle_set_pitch_bend, handle, value);
}

GAME_ROUTINE(0x8001FFA0, s32, sound_set_pitch_factor)(s32 handle, u16 value)
{
    return when_running(handle_set_pitch_factor, handle, value);
}

// Nobody knows where the cartridge has these, so mods get them by name.
MOD_EXPORT(s32, sound_set_modulation, s32 handle, u16 value)
{
    return when_running(set_wide, handle, controller::Modulation, value);
}
MOD_EXPORT(s32, sound_set_reverb_send, s32 handle, u8 value) { return when_running(set, handle, controller::Reverb, value); }

GAME_ROUTINE(0x8001B968, u16, sound_get_volume)(s32 handle)
{
    const Voice* const first = find_voice(lookup_handle_voice(handle));
    // A voice that is still starting counts as silent, so 0 doesn't prove that the sound is over.
    return first && !first->is_starting ? first->output_volume : 0;
}

MOD_EXPORT(void, stop_all_voices, u8 spares_effects)
{
    const LibraryLock lock;
    // With spares_effects set, a voice survives only if it has a place and is of the Effect class.
    // One without a place is stopped either way.
    for (Voice& voice : voices())
        if (!spares_effects || !voice.place || voice.note.voice_class != VoiceClass::Effect) stop_voice(voice);
}

GAME_ROUTINE(0x80020274, void, sound_stop_all)()
{
    when_running([] {
        // Songs and emitters end before the sweep over the voices, so what they had sounding is
        // swept up too.
        stop_all_songs();
        sound3d_remove_all();
        stop_all_voices(0);
    });
}

GAME_ROUTINE(0x800202C4, s32, sound_all_voices_idle)()
{
    // A library that isn't running counts as idle, so a loop that waits for silence ends then as
    // well.
    return !sound_library_running || std::ranges::none_of(voices(), &HardwareVoice::is_active, &Voice::hardware);
}

GAME_ROUTINE(0x8002043C, void, sound_fade_group)(u8 volume, u16 milliseconds, u8 group)
{
    when_running(start_group_fade, volume, milliseconds, group, FadeEnd::Nothing, no_handle);
}

GAME_ROUTINE(0x800203EC, void, sound_fade_group_second)(u8 volume, u16 milliseconds, u8 group)
{
    when_running(start_group_fade2, volume, milliseconds, group);
}

GAME_ROUTINE(0x80020494, void, sound_fade_groups_21_22)(u8 volume, u16 milliseconds, u8 music, u8 effects)
{
    // Held across both calls, so no other holder of the lock gets in between the two fades.
    const LibraryLock lock;
    if (music) sound_fade_group(volume, milliseconds, music_master);
    if (effects) sound_fade_group(volume, milliseconds, effect_master);
}

GAME_ROUTINE(0x80020370, void, sound_set_fx_group)(u16 effect, u8 group)
{
    when_running([&] {
        // The return to the usual group comes before the checks. After it, the effect moves to the
        // given group only if that is a volume group and the effect is found.
        if (group == AllEffectGroups) set_effect_group(effect, usual_effect_group);
        if (!is_volume_group(group) || !lookup_sfx(effect)) return;
        set_effect_group(effect, group);
        set_group_class(group, GroupClass::ChosenEffects);
    });
}

GAME_ROUTINE(0x80020518, void, sound_set_mono_output)(u8 mono) { mono_output = mono; }

// The index wraps round the array, so any u32 picks a variable: an index equal to the size is
// variable 0 again.
GAME_ROUTINE(0x80020200, s16, sound_get_macro_var)(u32 index) { return macro_global_vars[index % macro_global_vars.size()]; }

GAME_ROUTINE(0x8002021C, s16, sound_set_macro_var)(u32 index, s16 value)
{
    return std::exchange<s16>(macro_global_vars[index % macro_global_vars.size()], value);
}

}
