// The sounds that a car keeps while it races. A player's car is heard from inside, the others from where they are.
#pragma once

#include "game/sound/slots/voices.h"
#include "game/vehicle/car.h"

namespace game {

struct CarSoundSlot {
    s32 handle;
    SoundLevels levels;  // as they were last sent
};

struct EngineSound {
    s32 sound;
    GAP(0x04, 0x20)
};
inline constexpr Global<EngineSound[9][2]> car_engine_sounds{0x8010FD80};  // by the engine that was chosen

struct CarSounds {
    Ptr<EngineSound> table;
    CarSoundSlot engine[2];
    GAP(0x2C, 0x40)
    CarSoundSlot tyres;
};
static_assert(sizeof(CarSounds) == 84);

inline const Live<CarSounds[most_cars]> car_sounds{0x80140420};
inline const Live<CarSoundSlot[most_cars]> car_body_sounds{0x80140640};
inline const Live<u8[most_cars]> car_sounds_started{0x8010FFC4};

extern Routine<void(CarRecord& car)> start_car_sounds, stop_car_sounds;
extern Routine<void(CarSoundSlot& slot, bool positional)> stop_car_sound_slot;

extern Routine<void(s16 car)> reset_car_feedback_state;  // stops it, with its sounds and its skids

// With each tick. The second moves the players' ears.
extern Routine<void(CarRecord& car)> update_car_sounds;
extern Routine<void()> update_player_views;

}
