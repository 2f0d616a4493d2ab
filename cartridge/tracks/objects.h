// What can be picked up on a track.
#pragma once

#include "cartridge/models/model_file.h"
#include "cartridge/tracks/tracks.h"

namespace cartridge {

struct Pickup {
    std::string type;
    Vec3 position;
};

// Coins come first: their numbers are their bits in a player's profile.
std::vector<Pickup> pickups_of(const Track& track);
void add_object_models(ModelFile& file);

}
