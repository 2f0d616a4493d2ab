// The file that tells where the models and objects of a track stand.
#pragma once

#include "cartridge/tracks/objects.h"
#include "cartridge/tracks/scenery.h"

namespace cartridge {

File world_file(std::string_view name, const Scenery& scenery, const std::vector<Pickup>& pickups);

}
