/*
 * Starts, changes and stops sounds by handle. A start claims a voice, marks it as posted and sends
 * a command that points to it; later calls look the voice up by its handle and send further
 * commands. The sounds themselves are changed by the thread that receives these, so a call returns
 * before its effect is heard. Voices and commands are touched under the sound command lock.
 */
#include "game/sound/effects.h"

#include "game/sound/slots/slots.h"

#include <algorithm>

namespace game {

Ptr<SoundVoice> start_voice(VoiceKind kind, s32 sound, u32 source, u8 priority, const SoundCommand::Start& start)
{
    const Ptr<SoundVoice> voice = alloc_sound_handle();
    if (!voice) return nullptr;
    voice->kind = kind;
    voice->sound_id = sound;
    voice->source = source;
    voice->priority = priority;
    // This must be set before posting. A failing post() releases idle voices itself, and the voice
    // would then be released a second time below.
    voice->state = VoiceState::Posted;
    voice->paused = 0;
    // Cleared before new_command, which raises it to 1 for the start.
    voice->pending = 0;
    voice->restartable = sound_restart_flags[sound];

    if (const Ptr<SoundCommand> command = new_command(SoundOrder::Start, voice)) {
        command->as<SoundCommand::Start>() = start;
        if (post(*command)) return voice;
    }
    // Reached when no command was free as well as when the queue was full. Either way the voice
    // goes back.
    release_sound_voice(*voice);
    return nullptr;
}

static s32 start_plain(s32 sound, u32 source, u8 priority, const SoundCommand::Start& start)
{
    // Asked before the lock is taken, so a start that comes too early does nothing but return
    // no_sound.
    if (!sound_system_started) return no_sound;
    const Lock lock(sound_command_lock);
    const Ptr<SoundVoice> voice = start_voice(VoiceKind::Plain, sound, source, priority, start);
    return voice ? voice->handle : no_sound;
}

GAME_ROUTINE(0x80092360, s32, start_sound)(s32 sound, u32 source, s32 mode, u8 priority)
{
    return start_plain(sound, source, priority, {.mode = mode, .volume = 1, .pan = 0, .span = unchanged});
}

GAME_ROUTINE(0x800D5C90, s32, start_race_sound_locked)
(s32 sound, u32 source, s32 mode, u8 priority, f32 volume, f32 pan, f32 span)
{
    // Values out of range are pulled to the nearest limit: a volume of 1.4 becomes 1, a pan of -2
    // becomes -1.
    return start_plain(sound, source, priority,
                       {mode, std::clamp(volume, 0.0f, 1.0f), std::clamp(pan, -1.0f, 1.0f), std::clamp(span, -1.0f, 1.0f)});
}

GAME_ROUTINE(0x80091C04, void, stop_sound)(s32 handle)
{
    if (!sound_system_started) return;
    const Lock lock(sound_command_lock);
    const Ptr<SoundVoice> voice = lookup_sound_handle(handle);
    if (!voice) return;
    if (const Ptr<SoundCommand> command = new_command(SoundOrder::Stop, voice)) post(*command);
}

GAME_ROUTINE(0x800BF01C, void, position_noop)(Ptr<void>) {}

// The lock is given back on return, so callers can go on to functions that take it. The sound may
// end in between, which is why those look the handle up again.
static bool is_valid(s32 handle)
{
    if (!sound_system_started) return false;
    const Lock lock(sound_command_lock);
    const Ptr<SoundVoice> voice = lookup_sound_handle(handle);
    if (voice) position_noop(voice->attached_record);
    return bool(voice);
}

GAME_ROUTINE(0x800BF024, void, stop_sound_if_valid)(s32 handle)
{
    if (is_valid(handle)) stop_sound(handle);
}

// Sends just the levels that differ from those the voice holds. The voice's own record isn't
// written here.
GAME_ROUTINE(0x80091CA4, void, set_sound_params, a0, f22, f24, f26, f28)(s32 handle, f32 volume, f32 pan, f32 span, f32 pitch)
{
    const Ptr<SoundVoice> voice = lookup_sound_handle(handle);
    if (!voice) return;
    SoundLevels changes{volume, pan, span, pitch};
    // With a volume of 0.5 in place, asking for 0.5 and a pan of 0.3 leaves the volume `unchanged`
    // and sends the pan.
    for (const auto level : each_level)
        if (changes.*level == voice->levels.*level) changes.*level = unchanged;
    // Repeating the same levels with each frame thus uses up no commands.
    if (std::ranges::all_of(each_level, [&](auto level) { return changes.*level == unchanged; })) return;

    const Ptr<SoundCommand> command = new_command(SoundOrder::ChangeLevels, voice);
    if (!command) return;
    command->as<SoundLevels>() = changes;
    post(*command);
}

GAME_ROUTINE(0x80091E5C, void, set_sound_volume_locked)(s32 handle, f32 volume)
{
    const Lock lock(sound_command_lock);
    set_sound_params(handle, std::clamp(volume, 0.0f, 1.0f), unchanged, unchanged, unchanged);
}

// Unlike volume, pan and span, the pitch is passed on without limits.
GAME_ROUTINE(0x80091F34, void, set_sound_pitch_locked)(s32 handle, f32 pitch)
{
    const Lock lock(sound_command_lock);
    set_sound_params(handle, unchanged, unchanged, unchanged, pitch);
}

GAME_ROUTINE(0x800BF0A4, bool, sound_is_active)(s32 handle)
{
    const Lock lock(sound_command_lock);
    const Ptr<SoundVoice> voice = lookup_sound_handle(handle);
    if (!voice) return false;
    // A playing voice is judged by its slot, which may have fallen silent already. One that is
    // posted but not yet playing counts as active.
    return voice->state == VoiceState::Playing ? slot_is_alive(voice->slot_id) : voice->state != VoiceState::Idle;
}

GAME_ROUTINE(0x800BF148, bool, sound_handle_playing)(s32 handle) { return is_valid(handle) && sound_is_active(handle); }

GAME_ROUTINE(0x800B61A8, s32, start_sound_if_enabled)(s32 sound, u32 source, s32 mode, u8 priority)
{
    // A sound number of -1 stands for no sound and must not reach start_sound, where it would
    // index the restart flags.
    return race_sounds_enabled && sound != -1 ? start_sound(sound, source, mode, priority) : -1;
}

GAME_ROUTINE(0x800FE924, void, set_sound_second_param)(s32 handle, f32 pan)
{
    const Lock lock(sound_command_lock);
    set_sound_params(handle, unchanged, std::clamp(pan, -1.0f, 1.0f), unchanged, unchanged);
}

GAME_ROUTINE(0x800FE848, void, set_sound_third_param)(s32 handle, f32 span)
{
    const Lock lock(sound_command_lock);
    set_sound_params(handle, unchanged, unchanged, std::clamp(span, -1.0f, 1.0f), unchanged);
}

}
