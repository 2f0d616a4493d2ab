/*
 * Passes orders to the sound thread through a fixed pool of commands and a queue of their
 * addresses. Under the lock, a command is claimed, filled and then posted. A voice named in a
 * command counts it as pending from its creation, and a failed post takes back both the claim and
 * the count.
 */
#include "game/sound/commands.h"

#include <algorithm>

namespace game {

// Which of its values names a command's voice.
static std::optional<u32> place_of_voice(SoundOrder order)
{
    switch (order) {
    case SoundOrder::GiveSlot:
    case SoundOrder::Interrupt:
    case SoundOrder::Stop: return 0;
    // These carry a record of four words in values 0 to 3, so the voice comes behind it.
    case SoundOrder::Start:
    case SoundOrder::ChangeLevels: return 4;
    default: return {};
    }
}

Ptr<SoundVoice> SoundCommand::voice()
{
    const auto place = place_of_voice(order);
    return place ? Ptr<SoundVoice>(values[*place]) : nullptr;
}

GAME_ROUTINE(0x80091B00, Ptr<SoundCommand>, alloc_sound_command)()
{
    // Searching and claiming are two steps. Without the lock two threads could take the same
    // command.
    const auto command = std::ranges::find_if(sound_commands, [](const SoundCommand& command) { return !command.in_use; });
    if (command == sound_commands.end()) return nullptr;
    command->in_use = 1;
    command->type = SoundCommand::own_type;
    return address_of(*command);
}

Ptr<SoundCommand> new_command(SoundOrder order, Ptr<SoundVoice> voice)
{
    const Ptr<SoundCommand> command = alloc_sound_command();
    if (!command) return nullptr;
    command->order = order;
    // For an order that names a voice the caller must pass one, since it is counted up at once.
    if (const auto place = place_of_voice(order)) {
        command->values[*place] = voice.address;
        voice->pending += 1;
    }
    return command;
}

bool post(SoundCommand& command)
{
    if (try_send(sound_thread_queue, address_of(command))) return true;
    // The command is free from here on, but the lock still keeps its order and values intact for
    // voice() below.
    command.in_use = 0;
    if (const Ptr<SoundVoice> voice = command.voice()) {
        voice->pending -= 1;
        if (voice->state == VoiceState::Idle) release_sound_voice(*voice);
    }
    return false;
}

// For orders without a voice, as none is passed on. The fillers run between claiming and posting,
// so the thread can't receive a half-filled command.
static void order(SoundOrder order, const auto&... fill)
{
    const Lock lock(sound_command_lock);
    const Ptr<SoundCommand> command = new_command(order);
    if (!command) return;
    (fill(*command), ...);
    post(*command);
}

GAME_ROUTINE(0x800C9194, void, sound_post_load_group)(s32 id, u8 flag)
{
    order(SoundOrder::LoadGroup, [&](SoundCommand& command) {
        auto& group = command.as<SoundCommand::Group>();
        group.id = id;
        group.flag = flag;
    });
}

GAME_ROUTINE(0x800C87F4, void, sound_post_unload_group)() { order(SoundOrder::UnloadGroup); }
GAME_ROUTINE(0x800C878C, void, sound_post_stop_all)() { order(SoundOrder::StopAll); }
GAME_ROUTINE(0x800D6348, void, race_resume_all_sounds)() { order(SoundOrder::ResumeAll); }

GAME_ROUTINE(0x800D6E00, void, sound_post_output_setting)(s8 mono)
{
    order(SoundOrder::SetMono, [&](SoundCommand& command) { command.as<s8>() = mono; });
}

GAME_ROUTINE(0x800C9210, void, sound_post_volume_fade, f20, f22, s1, s2)(f32 volume, f32 seconds, u8 music, u8 effects)
{
    order(SoundOrder::FadeVolume, [&](SoundCommand& command) {
        auto& fade = command.as<SoundCommand::Fade>();
        // The comparison is put this way round so that a NaN ends at 0 as well. 1.5 becomes 1, and
        // -0.2 becomes 0.
        fade.volume = volume >= 0 ? std::min(volume, 1.0f) : 0.0f;
        fade.seconds = seconds < 0 ? 0.0f : seconds;
        fade.music = music;
        fade.effects = effects;
    });
}

GAME_ROUTINE(0x800C92DC, void, sound_post_volume_fade_simple)(f32 volume, f32 seconds)
{
    sound_post_volume_fade(volume, seconds, 1, 0);
}

GAME_ROUTINE(0x800C93AC, void, sound_post_volume_fade_second)(f32 volume, f32 seconds)
{
    sound_post_volume_fade(volume, seconds, 0, 1);
}

}
