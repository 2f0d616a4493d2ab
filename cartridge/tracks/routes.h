// The file that tells where a race leads: its gates, the route between them, and the lanes of computer cars.
#pragma once

#include "cartridge/data.h"
#include "cartridge/tracks/tracks.h"

namespace cartridge {

File route_file(const Course& course, Layout layout);

}
