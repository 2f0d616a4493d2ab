#include "game/vehicle/car_sounds.h"

#include "game/core/devices/controllers.h"
#include "game/sound/positions.h"

namespace game {

namespace {

struct SoundTrigger {
    f32 _00;
    GAP(0x04, 0x10)
    f32 _10;
    u32 _14;
};

}

const Live<u8[most_cars]> car_sound_turns{0x8010FFCC};  // every second car begins with 1

// Only the first four cars, which players may drive, have these. The cartridge's code keeps them up.
const Live<CarSoundSlot[port_count][3]> cabin_sounds{0x801406C0};
const Live<s32[port_count]> first_cabin_handles{0x801407C0}, second_cabin_handles{0x801407E0};
const Live<SoundTrigger[port_count][5]> sound_triggers{0x80140808};
const Live<s32[port_count]> triggered_handles{0x80140AE0};
const Live<s16[port_count]> triggered_states{0x80140A08};
const Live<f32[port_count]> triggered_levels{0x80140B10}, first_trigger_levels{0x80140BE0}, second_trigger_levels{0x80142518};

extern Routine<void(CarSoundSlot& slot)> reset_car_sound_slot;
extern Routine<void(s16 car)> reset_car_sound_state;

GAME_ROUTINE(0x800D54BC, void, reset_car_sound_slot)(CarSoundSlot& slot) { slot = {no_sound, no_changes}; }

GAME_ROUTINE(0x800D54E0, void, stop_car_sound_slot)(CarSoundSlot& slot, bool positional)
{
    if (positional) stop_sound_if_valid(slot.handle);
    else stop_sound(slot.handle);
    reset_car_sound_slot(slot);
}

static void stop_triggered_sound(s32 car)
{
    stop_sound(std::exchange(triggered_handles[car], no_sound));
    triggered_states[car] = 0;
    triggered_levels[car] = 0;
}

static void reset_triggers(s32 car)
{
    for (SoundTrigger& trigger : sound_triggers[car]) {
        trigger._00 = trigger._10 = 0;
        trigger._14 = 0;
    }
    stop_triggered_sound(car);
    first_trigger_levels[car] = second_trigger_levels[car] = 0;
}

// Only the cartridge's code calls it, and counts on the zero that it leaves in a register.
GAME_ROUTINE(0x800D5BB0, void, reset_car_sound_state, s2)(s16 car)
{
    reset_triggers(car);
    write(*cpu, reg::f20, 0.0f);
}

static s32 start_engine(const CarRecord& car, s32 sound)
{
    if (sound == no_sound) return no_sound;
    if (car.driver == Driver::Player) return start_race_sound_locked(sound, car.index, sound_adds, 0, 0, 0, 0);
    return sound3d_start_at_position(zero_vector, zero_vector, usual_falloff, 0, 1, 0, sound, car.index, sound_adds,
                                     distant_priority);
}

GAME_ROUTINE(0x800D5E64, void, start_car_sounds)(CarRecord& car)
{
    if (!race_sounds_enabled || car.wrecked) return;
    stop_car_sounds(car);  // loops that lost their handles would never end
    const s16 index = car.index;
    CarSounds& sounds = car_sounds[index];
    sounds.table = address_of(car_engine_sounds[car.engine]);
    for (u32 i = 0; i < std::size(sounds.engine); ++i) {
        reset_car_sound_slot(sounds.engine[i]);
        sounds.engine[i].handle = start_engine(car, sounds.table[i].sound);
    }
    reset_car_sound_slot(sounds.tyres);
    reset_car_sound_slot(car_body_sounds[index]);

    if (index < port_count) {
        for (CarSoundSlot& slot : cabin_sounds[index]) reset_car_sound_slot(slot);
        triggered_handles[index] = first_cabin_handles[index] = second_cabin_handles[index] = no_sound;
        reset_triggers(index);
    }
    car_sounds_started[index] = 1;
}

GAME_ROUTINE(0x800D5524, void, stop_car_sounds)(CarRecord& car)
{
    const s16 index = car.index;
    if (!car_sounds_started[index]) return;
    car_sounds_started[index] = 0;
    car_sound_turns[index] = index % 2 == 0;

    const bool positional = car.driver != Driver::Player;
    CarSounds& sounds = car_sounds[index];
    for (CarSoundSlot* const slot : {&sounds.engine[0], &sounds.engine[1], &sounds.tyres, &car_body_sounds[index]})
        if (slot->handle != no_sound) stop_car_sound_slot(*slot, positional);
    if (positional || index >= port_count) return;

    for (CarSoundSlot& slot : cabin_sounds[index]) stop_car_sound_slot(slot, false);
    stop_triggered_sound(index);
    stop_sound(std::exchange(second_cabin_handles[index], no_sound));
    stop_sound(std::exchange(first_cabin_handles[index], no_sound));
}

GAME_ROUTINE(0x800D5828, void, reset_car_feedback_state)(s16 index)
{
    CarRecord& car = cars[index];
    car.moves = 0;
    stop_car_sounds(car);
    std::ranges::fill(car.skid, 0);
}

}
