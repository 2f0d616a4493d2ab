// What stands beside a track. The light is part of a model, so those that stand in many places must not be turned.
#pragma once

#include "cartridge/models/model_file.h"
#include "cartridge/tracks/tracks.h"

namespace cartridge {

constexpr const char* windows_name = "WINDOWS";

constexpr f32 grove_radius = 24, tower_radius = 55;
Model grove(const Track& track, s32 kind);
Model tower(const Track& track, s32 kind);
Model balloon(const Track& track, s32 kind);

// These face towards -z, and are not lit yet.
Mesh pillar(f32 height);
Mesh arch(f32 half_width, const Colour& paint);
Mesh arch_sign();
Mesh poster(const Colour& paper);
Mesh floodlight();

constexpr f32 stand_length = 80;
Mesh stand(const Colour& paint);
Mesh spectators();

}
