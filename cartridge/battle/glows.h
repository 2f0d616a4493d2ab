// What one sees through in a battle: fire and smoke at a muzzle, impacts, shields, shock waves.
#pragma once

#include "cartridge/models/model_file.h"

namespace cartridge {

constexpr const char* effect_names[] = {"muzzle core", "tongue 1", "tongue 2", "tongue 3", "tongue 4", "shield", "smoke"};
constexpr const char* glare_image = "glare";
std::string smoke_image_name(s32 step);
std::string team_light_name(s32 team);

void add_glows(ModelFile& file);

}
