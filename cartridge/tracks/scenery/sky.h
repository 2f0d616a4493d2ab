// The sky with its sun, clouds and mountains, seen from within.
#pragma once

#include "cartridge/tracks/tracks.h"

namespace cartridge {

Mesh sky_of(const Track& track);

}
