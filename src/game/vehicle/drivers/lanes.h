// Which of the track's lanes a computer driver takes, and where on it the car is.
#pragma once

#include "game/vehicle/player.h"

namespace game {

// When it may review, and its turn has come, it first looks for a better lane.
extern Routine<void(s32 may_review, const CarRecord& car, RouteState& route)> computer_driver_route;
void restart_lane_reviews();

}
