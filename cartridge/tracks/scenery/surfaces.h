// The images of the scenery. They are never made smaller for the distance, so strong contrasts are kept coarse.
#pragma once

#include "cartridge/tracks/tracks.h"

namespace cartridge {

// Grey, for draped meshes.
Image asphalt_image();
Image grass_image();

// What runs along a road lies side by side in one image, whose height is the way from one cut to the next.
namespace trim {
constexpr s32 length = 64;
constexpr f32 dashes = 1.5f, kerb = 5.5f, plain = 9.5f, hazard = 13.5f, barrier_foot = 16.5f, barrier_top = 30.5f;
}
Image trim_image(const Track& track);

constexpr s32 tree_width = 32, tree_height = 64;
Image tree_image(bool is_fir);

constexpr s32 window_side = 8;  // the corner of the image is wall
Image windows_image(Light light);
Image crowd_image();

constexpr s32 sign_width = 176, sign_height = 44;             // as fine as an image can be
Image sign_image(std::string_view text, f32 ink, f32 paper);  // in two greys

}
