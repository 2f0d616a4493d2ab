// Drives a car along the track's point lists, with the controls that a player has.
#pragma once

#include "game/vehicle/car.h"

namespace game {

extern Routine<void(CarRecord& car)> computer_driver_step;

// Builds the sections of a track that was loaded, and lets the drivers forget the last one.
extern Routine<void()> setup_track_sections;

}
