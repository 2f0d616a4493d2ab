// What is solid on a track.
#pragma once

#include "cartridge/tracks/tracks.h"

namespace cartridge {

enum class Material : u8 {
    Road,
    Verge,
    Ramp,
    Wall,
    Fence,  // where a barrier stands; it reaches far above it, to keep jumping cars in, and cameras look through it
};

// Flat and convex. Its corners run counter-clockwise for whoever stands before it.
struct Face {
    Material material;
    std::vector<Vec3> corners;

    Vec3 normal() const { return unit(cross(corners[2] - corners[0], corners[1] - corners[0])); }
};

constexpr s32 road_strips = 4;  // where a road twists, wide faces would make it bumpy
constexpr f32 tile_size = 100;  // of a square's floor

std::vector<Face> faces_of(const Track& track);
std::vector<Face> faces_of(const Mound& mound);

}
