// The ground around a track. No car touches it.
#pragma once

#include "cartridge/tracks/tracks.h"

namespace cartridge {

constexpr f32 ground_level = -4;  // also that of the sea
constexpr f32 grass_texels_in_foot = 1;

class Land {
    const Track& track;
    std::vector<f32> heights;  // at the crossings of a grid that is finest in the middle; below the sea too

    f32 height(s32 column, s32 row) const;
    bool is_coarse(s32 column, s32 row) const;
    f32 planned_height(const Vec3& place) const;

public:
    explicit Land(const Track& track);

    f32 distance_from_track(const Vec3& place) const;
    Vec3 under(const Vec3& place) const;
    Colour colour_at(const Vec3& ground) const;  // before any light falls on it
    Colour in_haze(const Colour& colour, const Vec3& place) const;
    Mesh mesh() const;
};

}
