// What is seen of a track.
#pragma once

#include "cartridge/models/model_file.h"
#include "cartridge/tracks/tracks.h"

namespace cartridge {

// A model in its place. A piece is drawn only from where it can be seen; there are at most 32.
struct Placed {
    std::string model;
    game::Mat3 axes = turned(0);
    Vec3 position{};
    bool is_piece = false;
    std::vector<Placed> children{};  // placed within it; those of a piece share its place
};

struct Scenery {
    ModelFile file;
    std::vector<Placed> places;  // the pieces first
};
Scenery scenery_of(const Track& track);

constexpr const char* sky_name = "SKY";
constexpr const char* sign_names[] = {"SIGN", "SIGN_DARK"};  // over the starting line they take turns

}
