/*
 * Starts sounds at a place and works out how they are heard. Each pairs a pool entry with a voice:
 * the entry keeps the voice's handle, and the voice points back to the entry. Callers may move an
 * entry, but the levels are worked out only in update_positional_sounds, which goes through the
 * active entries, weighs all active listeners and passes the result to the voice.
 */
#include "game/sound/positions.h"

#include "game/sound/listeners.h"

#include <algorithm>

namespace game {

extern Routine<Ptr<Sound3DEntry>()> sound3d_take_entry;

GAME_ROUTINE(0x800AED20, Ptr<Sound3DEntry>, sound3d_take_entry)() { return sound_positions.take(); }

GAME_ROUTINE(0x800AED64, s32, sound3d_start_at_position)
(const Vec3& position, const Vec3&, f32 falloff_distance, f32, f32 near_gain, f32 far_gain, s32 sound, u32 source, s32 mode,
 u8 priority)
{
    if (!sound_positions.records) return no_sound;
    const Lock lock(sound_command_lock);
    const Ptr<Sound3DEntry> entry = sound3d_take_entry();
    if (!entry) return no_sound;
    // Starts silent, because its levels are not known until the next update.
    const Ptr<SoundVoice> voice =
        start_voice(VoiceKind::Positional, sound, source, priority, {.mode = mode, .volume = 0, .pan = 0, .span = unchanged});
    if (!voice) {
        // The entry is not active yet, so this only puts it back on the free list; otherwise the
        // pool would lose it.
        sound_positions.give_back(*entry);
        return no_sound;
    }

    entry->position = position;
    entry->falloff_distance = falloff_distance;
    entry->near_gain = std::clamp(near_gain, 0.0f, 1.0f);
    entry->far_gain = std::clamp(far_gain, 0.0f, 1.0f);
    entry->pitch = 1;
    entry->handle = voice->handle;
    voice->attached_record = entry;
    sound_positions.activate(*entry);
    return voice->handle;
}

GAME_ROUTINE(0x800AEFE0, s32, sound3d_start_if_enabled)
(const Vec3& position, const Vec3& velocity, f32 falloff_distance, f32 unread, f32 near_gain, f32 far_gain, s32 sound,
 u32 source, s32 mode, u8 priority)
{
    if (!race_sounds_enabled || sound == no_sound) return no_sound;
    return sound3d_start_at_position(position, velocity, falloff_distance, unread, near_gain, far_gain, sound, source, mode,
                                     priority);
}

// The falloff distance and the far gain stay as they were at the start.
GAME_ROUTINE(0x800BF2B8, void, update_sound_locked)(s32 handle, const Vec3& position, const Vec3&, f32 near_gain, f32 pitch)
{
    const Lock lock(sound_command_lock);
    const Ptr<SoundVoice> voice = lookup_sound_handle(handle);
    // position_of checks the kind, since sequences keep their own records in the same field of a
    // voice.
    const Ptr<Sound3DEntry> entry = voice ? position_of(*voice) : nullptr;
    if (!entry) return;
    position_noop(entry);
    entry->position = position;
    entry->near_gain = std::clamp(near_gain, 0.0f, 1.0f);
    entry->pitch = pitch;
}

// With near gain 1, far gain 0.2 and falloff 400, the gain is 0.6 at 200, 0.2 at 400 and 0 from
// 500 on. A falloff of 0 must be caught first, as it is the divisor.
static f32 gain_at(const Sound3DEntry& entry, f32 distance)
{
    if (entry.falloff_distance <= 0) return entry.near_gain;
    return std::max(entry.near_gain - (entry.near_gain - entry.far_gain) * (distance / entry.falloff_distance), 0.0f);
}

// Each listener counts by how loud the sound is to him.
static SoundLevels as_heard(const Sound3DEntry& entry)
{
    f32 total = 0, pan = 0, span = 0;
    for_each_in<PlayerListener>(sound_listeners.active, [&](const PlayerListener& listener) {
        Vec3 direction = entry.position - listener.position;
        // Normalizing changes direction in place and gives the distance, so it has to come before
        // the products below.
        const f32 gain = gain_at(entry, normalize_vec3_default_x(direction));
        total += gain;
        // With up along y and forward along z the cross product points along x. A sound on that
        // side with gain 0.5 adds 0.25, which divided by a total of 0.5 gives pan 0.5; with gain 1
        // it would give 0.
        pan += dot(cross(listener.up, listener.forward), direction) * (1 - gain) * gain;  // what is loud moves to the middle
        span += dot(listener.forward, direction) * gain;
    });
    // Gains of 0.75 and 0.25 with spans of 1 and -1 give 0.5. With no listener, or none in reach,
    // the total is 0 and the division is skipped.
    const auto mean = [&](f32 sum) { return total != 0 ? std::clamp(sum / total, -1.0f, 1.0f) : 0; };
    return {std::clamp(total, 0.0f, 1.0f), mean(pan), mean(span), entry.pitch};
}

GAME_ROUTINE(0x80098AE4, void, update_positional_sounds)()
{
    const Lock lock(sound_command_lock);
    for_each_in<Sound3DEntry>(sound_positions.active, [](const Sound3DEntry& entry) {
        const Ptr<SoundVoice> voice = lookup_sound_handle(entry.handle);
        if (!voice) return;
        // Comes before the test for a pause, so an ended voice is released even while paused. A
        // restartable one is kept.
        if (!voice->restartable && has_ended(*voice)) return release_sound_voice(*voice);
        if (voice->paused) return;
        const auto [volume, pan, span, pitch] = as_heard(entry);
        set_sound_params(entry.handle, volume, pan, span, pitch);
    });
}

}
