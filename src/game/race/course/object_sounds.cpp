/*
 * Moves an object through three sound states. While a car holds it, trigger_object_sound keeps it
 * in Trigger; the first update_object_sound afterwards starts the release sound, and when that has
 * ended the loop begins. change_sound makes each change and stops the old sound first, before its
 * handle is overwritten.
 */
#include "game/race/course/object_sounds.h"

#include "game/sound/effects.h"
#include "game/sound/positions.h"

#include <cmath>

namespace game {

namespace {

// The data of an object that runs on a motor.
struct Motor {
    GAP(0x00, 0x10)
    f32 speed, full_speed;
};

}

constexpr s32 motor_sound = 1, quiet_loop = 18, deep_loop = 97;

static void change_sound(SceneObject& object, ObjectSound state, s32 sound)
{
    constexpr u8 priority = 128;
    const ObjectType& type = object.type();
    stop_sound_if_valid(object.sound);
    object.sound = sound3d_start_if_enabled(object.transform.position, zero_vector, type.sound_distance, 0, 1, 0, sound, 0,
                                            type.sound_mode, priority);
    object.sound_state = state;
}

GAME_ROUTINE(0x800BF1C8, void, trigger_object_sound, s0)(SceneObject& object)
{
    if (object.sound_state == ObjectSound::Trigger) return;
    // A release sound plays to its end before a new touch can start the trigger sound.
    if (object.sound_state == ObjectSound::Release && sound_handle_playing(object.sound)) return;
    change_sound(object, ObjectSound::Trigger, object.type().trigger_sound);
}

GAME_ROUTINE(0x800BF394, void, play_object_release_sound, s0)(SceneObject& object)
{
    change_sound(object, ObjectSound::Release, object.type().release_sound);
}

static void set_loop(const SceneObject& object, f32 volume, f32 pitch)
{
    update_sound_locked(object.sound, object.transform.position, zero_vector, volume, pitch);
}

static void update_loop(const SceneObject& object)
{
    const s32 sound = object.type().loop_sound;
    if (sound != motor_sound) return set_loop(object, sound == quiet_loop ? 0.8f : 1, sound == deep_loop ? 0.75f : 1);
    const Motor& motor = *object.data.as<Motor>();
    const f32 speed = std::abs(f32(truncate(motor.speed))), top = std::abs(f32(truncate(motor.full_speed)));
    // At speed 5 of 10 effort is 0.75, which gives volume 0.8125 and pitch 0.75; at rest it is
    // 0.5. Without a full speed the divisor is the speed itself, but at least 1, so nothing is
    // divided by zero.
    const f32 effort = std::min(speed / (top != 0 ? top : std::max(speed, 1.0f)) * 0.5f + 0.5f, 1.0f);
    set_loop(object, 0.75f * effort + 0.25f, effort);
}

GAME_ROUTINE(0x800BF45C, void, update_object_sound, s0)(SceneObject& object)
{
    if (object.sound_state == ObjectSound::Trigger) {
        play_object_release_sound(object);
    } else if (object.sound_state == ObjectSound::Loop) {
        // A loop that got no sound stays silent; it isn't tried again in this state.
        if (object.sound != no_sound) update_loop(object);
    } else if (!sound_handle_playing(object.sound)) {
        change_sound(object, ObjectSound::Loop, object.type().loop_sound);
        // A motor starts silent, and the next update sets its volume by its speed.
        if (object.type().loop_sound == motor_sound) set_loop(object, 0, 1);
    }
}

}
