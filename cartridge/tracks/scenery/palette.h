// The colours of a track: those of its country, and those of its time of day.
#pragma once

#include "cartridge/tracks/tracks.h"

namespace cartridge {

constexpr Colour chalk = rgb(0xF8F8F0), signal_red = rgb(0xE03428), signal_yellow = rgb(0xFFC828);
constexpr Colour concrete = rgb(0xC8C6BC), asphalt = rgb(0x6A6A73), steel = rgb(0x8890A0), earth = rgb(0xC8A878),
                 soot = rgb(0x202028);

struct Daylight {
    Colour zenith, horizon;
    Colour glow;  // around the sun
    Colour cloud;
    f32 sun_bearing, sun_height;  // in radians
    Colour sun, shade;            // what the sun adds to the light that is everywhere
    f32 brightness;               // of cars

    Colour on(const Colour& colour, const Vec3& normal = {0, 1, 0}) const;
    Mesh on(Mesh mesh) const;
};
const Daylight& daylight_of(const Track& track);

struct Country {
    Colour meadow, field, heights;  // the ground
    Colour verge;
    Colour leaves, other_leaves;
    Colour paint;  // of barriers, roofs and arches
    f32 hill_height;
    f32 mountain_height;  // in the sky, in radians
    f32 firs;             // their share of the trees
    s32 groves, far_trees, towers, balloons;
};
const Country& country_of(const Track& track);

}
