// The pictures of the race screen.
#pragma once

#include "cartridge/models/images.h"

namespace cartridge {

// As the game has them behind their results: blue, red, yellow and green.
constexpr Colour player_colours[] = {rgb(0x58B8FF), rgb(0xFF6858), rgb(0xFFD050), rgb(0x68E078)};

namespace image {
constexpr const char *gauge = "gauge", *small_gauge = "small gauge", *odometer = "odometer";
constexpr const char *radar = "radar", *small_radar = "small radar", *blips = "blips";
constexpr const char *map = "map", *small_map = "small map", *dots = "dots", *flag = "flag";
constexpr const char *warning = "warning", *side_board = "side board", *corner_board = "corner board";
}

constexpr s32 radar_size = 48, small_radar_size = 32;

}
