// The sounds of a race, from what the cars' physics has left. The cartridge's own code also reads the rest of the engines'
// table, and keeps up the slots of the players' cabins.

#include "game/vehicle/stand_in/car_sounds.h"

#include "game/core/devices/controllers.h"
#include "game/core/race_rules.h"
#include "game/sound/listeners.h"
#include "game/sound/positions.h"
#include "game/vehicle/car_sounds.h"
#include "game/vehicle/car_update.h"

#include <algorithm>
#include <cmath>

namespace game {

static f32 share(f32 value, f32 from, f32 to) { return std::clamp((value - from) / (to - from), 0.0f, 1.0f); }

// Whoever shares the screen hears his car on his side.
static f32 side_of(const CarRecord& car)
{
    constexpr f32 aside = 0.5f;
    return view_count < 2 ? 0 : car.index % 2 == 0 ? -aside : aside;
}

// Volume and pitch glide: a step would be heard as one.
static void play(CarSoundSlot& slot, const CarRecord& car, f32 volume, f32 pitch)
{
    constexpr f32 largest_step = 0.06f;
    SoundLevels& levels = slot.levels;
    if (levels.volume == unchanged) levels = {.volume = 0, .pan = 0, .span = 0, .pitch = pitch};
    levels.volume = std::clamp(volume, levels.volume - largest_step, levels.volume + largest_step);
    levels.pitch = std::clamp(pitch, levels.pitch - largest_step, levels.pitch + largest_step);
    if (car.driver != Driver::Player)
        return update_sound_locked(slot.handle, car.world_position, car.world_velocity, levels.volume, levels.pitch);

    const Lock lock(sound_command_lock);
    set_sound_params(slot.handle, levels.volume / std::sqrt(f32(std::max<s16>(view_count, 1))), side_of(car), unchanged,
                     levels.pitch);
}

// A loop of a player's car, which has a voice only while it is heard.
static void play_while_heard(CarSoundSlot& slot, const CarRecord& car, s32 sound, f32 volume, f32 pitch)
{
    if (slot.handle == no_sound) {
        if (volume == 0) return;
        slot.handle = start_race_sound_locked(sound, car.index, sound_adds, 1, 0, 0, 0);
    }
    play(slot, car, volume, pitch);
    if (slot.levels.volume == 0) stop_car_sound_slot(slot, false);
}

// In revolutions a minute. The clutch of the physics grips at once, but the ear expects it to slip while a car gets going.
static f32 heard_engine_speed(const CarRecord& car)
{
    const f32 slip = share(car.throttle, 0, 1) * share(car.speed, 70, 40);
    return std::max(std::abs(f32(car.shown_engine_speed)), slip * (3800 + 25 * car.speed));
}

// Heavy cars have deep voices. No two cars have the same note, or side by side they would sound like one; nor are any two
// pairs equally far apart, or they would all beat together.
static f32 voice_of(const CarRecord& car)
{
    constexpr f32 usual_mass = 93, notes[most_cars] = {1, 0.93f, 1.08f, 0.87f, 1.035f, 0.96f};
    return usual_mass / car.mass * notes[car.index];
}

static void play_engine(CarSounds& sounds, const CarRecord& car)
{
    constexpr f32 highest_speed = 10000, limit = 9000, cuts_per_second = 9;
    const f32 speed = heard_engine_speed(car), turns = share(speed, 0, highest_speed);
    const f32 cuts = cuts_per_second * car.time + 0.37f * f32(car.index);
    const bool is_cut = speed > limit && cuts - std::floor(cuts) < 0.5f;  // the limiter stutters
    const f32 load = is_cut ? 0 : share(car.clutch_torque, 0, 400);

    const f32 pitch = (0.3f + 1.7f * turns) * (is_cut ? 0.8f : 1) * voice_of(car);
    const bool is_near = car.driver == Driver::Player, runs = !car.wrecked;
    play(sounds.engine[0], car, runs ? (is_near ? 0.65f : 0.25f) + 0.25f * load + 0.1f * turns : 0, pitch);
    play(sounds.engine[1], car, runs && is_near ? 0.1f + load * (0.4f + 0.5f * turns) : 0, pitch);
}

static void play_tyres(CarSounds& sounds, const CarRecord& car)
{
    const auto wheels_on = [&](s16 ground) { return f32(std::ranges::count(car.ground_look, ground)) / 4; };
    const f32 pace = share(std::abs(car.speed), 2, 120);
    const f32 skid = share(std::ranges::max(car.skid), 0.35f, 0.85f);

    // A tyre begins to sing slowly, or every touch of the keys would make it squeal.
    const f32 singing = std::max(sounds.tyres.levels.volume, 0.0f) + 0.015f;
    play_while_heard(sounds.tyres, car, tyre_sound, std::min(skid * wheels_on(ground_plain), singing),
                     0.9f + 0.15f * skid + 0.1f * pace);

    const bool scrapes = std::ranges::any_of(car_scrapes, [&](u32 flag) { return car.state & flag; });
    const f32 roughness = scrapes ? 1 : wheels_on(ground_rough) + wheels_on(ground_dusty);
    play_while_heard(car_body_sounds[car.index], car, ground_sound, roughness * std::sqrt(pace),
                     (scrapes ? 1.3f : 0.6f) + 0.5f * pace);
}

static void play_knock(const CarRecord& car)
{
    constexpr f32 felt = 2, hardest = 30;  // times the car's weight
    f32 force = vec3_length(car.last_external_force);
    for (const Vec3& corner : car.collision_force) force += vec3_length(corner);
    const f32 strength = std::max(share(force, felt * car.weight, hardest * car.weight), share(car.impact, 1, 4));
    if (strength == 0) return;

    const f32 volume = 0.3f + 0.7f * strength;
    if (car.driver == Driver::Player)
        start_race_sound_locked(knock_sound, car.index, sound_gives_way, 1, volume, side_of(car), 0);
    else
        sound3d_start_at_position(car.world_position, zero_vector, usual_falloff, 0, volume / 2, 0, knock_sound, car.index,
                                  sound_gives_way, distant_priority);
}

void sound_lap(const CarRecord& car)
{
    if (!race_sounds_enabled || car.driver != Driver::Player || !is_heard(car)) return;
    const s32 laps_to_go = race_laps - car.laps_done;
    const s32 sound = laps_to_go == 0 ? finish_sound : laps_to_go == 1 ? last_lap_sound : lap_sound;
    start_race_sound_locked(sound, car.index, sound_replaces, 1, 1, side_of(car), 0);
}

GAME_STAND_IN(0x800E05F0, void, update_car_sounds)(CarRecord& car)
{
    if (!car_sounds_started[car.index]) return;
    play_engine(car_sounds[car.index], car);
    if (car.driver == Driver::Player) play_tyres(car_sounds[car.index], car);
    play_knock(car);
}

GAME_STAND_IN(0x800DEC8C, void, update_player_views)()
{
    for (s32 player = 0; player < player_count; ++player) {
        const PlayerInputRecord& input = player_inputs[player];
        if (input.listener == no_listener || input.listener == 0 || !sound_listeners.records) continue;
        const CarRecord& car = cars[input.car];
        PlayerListener& listener = *Ptr<PlayerListener>(u32(input.listener));
        listener.position = car.world_position;
        listener.velocity = car.world_velocity;

        // What lies along a listener's forward is given to the rear, so he is turned over backwards, which keeps his sides.
        listener.forward = car.orientation.forward * -1;
        listener.up = car.orientation.up * (track_mirror_flag ? 1 : -1);
    }
}

}
