// Follows each car along the routes of the track, to know how far it has come.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<void()> update_car_route_tracking;

}
