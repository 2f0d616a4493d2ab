/*
 * Receives messages in an endless loop and acts on them. A command is carried out under
 * sound_command_lock and then marked free; a retrace runs voice_tick, which updates positions and
 * sequences, hands out slots and applies slot changes. Start makes a voice Waiting, and GiveSlot
 * makes it Playing once a slot is found. Levels are kept in the voice, so they can be changed
 * before it has a slot.
 */
#include "game/sound/thread.h"

#include "game/core/devices/scheduler.h"
#include "game/hooks.h"
#include "game/sound/clock.h"
#include "game/sound/groups.h"
#include "game/sound/library/sounds.h"
#include "game/sound/positions.h"
#include "game/sound/sequences.h"
#include "game/sound/slots/ranking.h"
#include "game/sound/slots/slots.h"

namespace game {

constexpr Global<Message[128]> sound_thread_messages{0x80142B70};

extern Routine<void()> voice_tick;
extern Routine<void(f32 volume, u32 milliseconds, u8 music, u8 effects)> fade_volume_groups;

static void stop(SoundVoice& voice)
{
    if (voice.state == VoiceState::Playing) slot_stop(voice.slot_id);
    release_sound_voice(voice);
}

static Ptr<SoundVoice> find_twin(const SoundVoice& voice, const List& list, VoiceState state)
{
    for (Ptr<SoundVoice> other = list.first.as<SoundVoice>(); other; other = other->next)
        if (&*other != &voice && other->state == state && other->sound_id == voice.sound_id && other->source == voice.source &&
            other->kind == voice.kind)
            return other;
    return nullptr;
}

static void start(SoundVoice& voice, const SoundCommand::Start& start)
{
    // unchanged is a marker and no real span. Stored here, it would be sent to the slot by
    // give_slot, so it becomes 0.
    voice.levels = {start.volume, start.pan, start.span == unchanged ? 0 : start.span, 1};
    voice.state = VoiceState::Waiting;
    if (start.mode == sound_adds) return;

    // As the game does: a twin that waits for its slot is not found.
    Ptr<SoundVoice> twin = find_twin(voice, playing_voices, VoiceState::Playing);
    if (!twin) twin = find_twin(voice, pending_voices, VoiceState::Posted);
    if (!twin) return;
    // The mode decides which of the two survives: either the twin is stopped and the new voice
    // waits for a slot, or the new one is released and the twin goes on.
    if (start.mode != sound_gives_way) return stop(*twin);
    if (twin->state == VoiceState::Posted) twin->start_time = waiting_begins;
    release_sound_voice(voice);
}

static void give_slot(SoundVoice& voice)
{
    if (voice.state == VoiceState::Playing) return;  // two ticks have asked before the first was heard
    const SoundLevels& levels = voice.levels;
    voice.slot_id = slot_request_start(voice.sound_id, levels.volume, levels.pan);
    // Without a slot the voice keeps its state and list, so a later GiveSlot can try again.
    if (voice.slot_id == no_slot) return;
    move_voice(voice, playing_voices);
    if (levels.span != 0) slot_set_span(voice.slot_id, levels.span);
    if (levels.pitch != 1) slot_set_pitch(voice.slot_id, levels.pitch);
    voice.state = VoiceState::Playing;
    voice.start_time = sound_clock;
}

static void change_levels(SoundVoice& voice, const SoundLevels& changes)
{
    const auto change = [&](f32 SoundLevels::* level, const auto& set_in_slot, bool is_heard) {
        if (changes.*level == unchanged) return;
        if (is_heard) set_in_slot(voice.slot_id, changes.*level);
        // The new level is stored even when no slot hears it; give_slot uses it later.
        voice.levels.*level = changes.*level;
    };
    const bool plays = voice.state == VoiceState::Playing;
    change(&SoundLevels::volume, slot_set_volume, plays);
    change(&SoundLevels::pan, slot_set_pan, plays);
    change(&SoundLevels::span, slot_set_span, plays);
    // A paused slot stands at pitch 0. A change to 1.5 is only stored then, and resuming sends
    // 1.5.
    change(&SoundLevels::pitch, slot_set_pitch, plays && !voice.paused);
}

static void interrupt(SoundVoice& voice)
{
    slot_stop(voice.slot_id);
    if (voice.restartable) requeue_sound_voice(voice);
    else release_sound_voice(voice);
}

static void for_each_voice(const auto& work)
{
    if (!sound_system_started) return;
    for_each_in<SoundVoice>(playing_voices, work);
    for_each_in<SoundVoice>(pending_voices, work);
}

static void stop_all()
{
    for_each_in<SoundSequence>(sound_sequences.active, [](SoundSequence& sequence) { sequence.stop_request = 1; });
    mark_all_slots_for_stop();
    // The slots were marked as a whole above, so the voices are released without a slot_stop each.
    for_each_voice(release_sound_voice);
}

// A sound stands still at the pitch 0.
static void set_paused(bool paused)
{
    for_each_voice([&](SoundVoice& voice) {
        if (voice.state == VoiceState::Playing && (paused || voice.paused))
            slot_set_pitch(voice.slot_id, paused ? 0 : voice.levels.pitch);
        voice.paused = paused;
    });
}

static void load_group(s32 group)
{
    // A group isn't replaced by another: after a request for 3, one for 5 is dropped until
    // UnloadGroup sets no_group. The second test drops a request for no_group itself.
    if (requested_sound_group >= 0 || requested_sound_group == group) return;
    requested_sound_group = group;
    sound_group_load(group);
}

static void unload_group()
{
    if (requested_sound_group < 0) return;
    sound_group_unload();
    requested_sound_group = no_group;
}

GAME_ROUTINE(0x80095528, void, fade_volume_groups)(f32 volume, u32 milliseconds, u8 music, u8 effects)
{
    // At volume 0.5 the effects go to half of full_volume, the music to that half times
    // music_volume_scale.
    if (music) sound_fade_groups_21_22(to_library(music_volume_scale * (volume * synth::full_volume)), milliseconds, 1, 0);
    if (effects) sound_fade_groups_21_22(to_library(volume * synth::full_volume), milliseconds, 0, 1);
}

static void fade(const SoundCommand::Fade& fade)
{
    fade_volume_groups(fade.volume, to_library(fade.seconds * 1000), fade.music, fade.effects);
}

static void carry_out(SoundCommand& command)
{
    const Ptr<SoundVoice> voice = command.voice();
    if (voice) {
        // pending counts the commands under way for a voice. One that went Idle in the meantime
        // gets no more orders; its release is called again with the lower count.
        voice->pending -= 1;
        if (voice->state == VoiceState::Idle) return release_sound_voice(*voice);
    }
    // Start, GiveSlot, ChangeLevels, Interrupt and Stop need a command that names a voice.
    switch (command.order) {
    case SoundOrder::LoadGroup: return load_group(command.as<SoundCommand::Group>().id);
    case SoundOrder::UnloadGroup: return unload_group();
    case SoundOrder::Start: return start(*voice, command.as<SoundCommand::Start>());
    case SoundOrder::GiveSlot: return give_slot(*voice);
    case SoundOrder::ChangeLevels: return change_levels(*voice, command.as<SoundLevels>());
    case SoundOrder::Interrupt: return interrupt(*voice);
    case SoundOrder::Stop: return stop(*voice);
    case SoundOrder::StopAll: return stop_all();
    case SoundOrder::PauseAll: return set_paused(true);
    case SoundOrder::ResumeAll: return set_paused(false);
    case SoundOrder::FadeVolume: return fade(command.as<SoundCommand::Fade>());
    case SoundOrder::SetMono: return queue_mono_change(command.as<s8>());
    }
}

GAME_ROUTINE(0x80098FB8, void, voice_tick)()
{
    // When the hook returns true, the whole tick is left out.
    if (dravik::music_tick_hook()) return;
    if (sound_system_started) {
        update_positional_sounds();
        update_sound_sequences();
        hand_out_slots();
    }
    const Lock lock(sound_command_lock);
    // Also done while the system is stopped, unlike the updates above.
    apply_slot_changes();
}

GAME_ROUTINE(0x800992AC, void, sound_thread)(u32)
{
    create_queue(sound_thread_queue, sound_thread_messages, sound_thread_messages.size());
    const Local<SchedulerClient> client;
    scheduler_add_client(scheduler, *client, sound_thread_queue);
    for (;;) {
        const Message message = receive(sound_thread_queue);
        // The same pointer is viewed as either kind; type decides which, so nothing else is read
        // before.
        SoundCommand& command = *message.as<SoundCommand>();
        if (message.as<GameMessage>()->type == MessageType::Retrace) {
            voice_tick();
        } else if (command.type == SoundCommand::own_type) {
            const Lock lock(sound_command_lock);
            carry_out(command);
            // stop_sound_system waits for this, so it follows the work.
            command.in_use = 0;
        }
    }
}

}
