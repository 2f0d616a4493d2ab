/*
 * Lends listener records to the players and takes them back. Restoring gives each player who
 * should hear the race a record from the pool and keeps its address as his handle; freeing returns
 * the records and clears the handles. The two must alternate, because restoring overwrites a
 * handle without releasing what it stood for.
 */
#include "game/sound/listeners.h"

#include "game/core/devices/controllers.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/core/settings.h"
#include "game/sound/commands.h"

namespace game {

extern Routine<Ptr<PlayerListener>()> take_sound_listener;
extern Routine<void(s32 handle)> listener_noop;

GAME_ROUTINE(0x800D63B8, Ptr<PlayerListener>, take_sound_listener)() { return sound_listeners.take(); }

GAME_ROUTINE(0x800D63EC, s32, alloc_sound_listener)
(const Vec3& position, const Vec3& velocity, const Vec3& forward, const Vec3& up)
{
    if (!sound_listeners.records) return no_listener;
    // Held until the record is active, so that the update of positional sounds never reads one
    // half filled.
    const Lock lock(sound_command_lock);
    const Ptr<PlayerListener> listener = take_sound_listener();
    if (!listener) return no_listener;
    listener->position = position;
    listener->velocity = velocity;
    listener->forward = forward;
    listener->up = up;
    sound_listeners.activate(*listener);
    // An address from 0x80000000 up is negative as an s32, so compare a handle with no_listener
    // instead of testing its sign.
    return s32(listener.address);
}

GAME_ROUTINE(0x800D52CC, void, listener_noop)(s32) {}

GAME_ROUTINE(0x800D52D4, void, release_sound_listener)(s32 handle)
{
    if (handle == no_listener || !sound_listeners.records) return;
    const Lock lock(sound_command_lock);
    listener_noop(handle);
    const Ptr<PlayerListener> listener{u32(handle)};
    // The flag keeps a record from entering the free list twice.
    if (listener && !listener->is_free)
        sound_listeners.give_back(*listener);  // before the first race the players' handles are 0
}

GAME_ROUTINE(0x800D5374, void, free_player_sound_slots)()
{
    for (s32 player = 0; player < player_count; ++player) {
        release_sound_listener(player_inputs[player].listener);
        // The record may soon belong to someone else, so the old handle must not be used again.
        player_inputs[player].listener = no_listener;
    }
}

GAME_ROUTINE(0x800D6530, void, restore_player_listeners)()
{
    if (state_flags & state_demo_race) return;
    for (s32 player = 0; player < player_count; ++player) {
        PlayerInputRecord& input = player_inputs[player];
        // In a ghost race only car 0 listens.
        const bool is_ghost = race_mode == RaceMode::Ghost && input.car != 0;
        input.listener = is_ghost ? no_listener : alloc_sound_listener(zero_vector, zero_vector, Vec3{0, 0, 1}, Vec3{0, 1, 0});
    }
    // A setting of 7 gives a volume of 0.7.
    sound_post_volume_fade(f32(setting(Setting::EffectVolume)) / 10, race_effects_fade, 0, 1);
}

}
