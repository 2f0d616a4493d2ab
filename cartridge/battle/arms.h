// The weapons, what they fire, and what lies in an arena to be picked up.
#pragma once

#include "cartridge/models/model_file.h"

namespace cartridge {

// The game looks for these by number in every race: the weapons on the cars, and the items from the first on.
constexpr s32 weapon_models = 8, item_models = 11;
std::string weapon_model_name(s32 kind);
std::string item_model_name(s32 number);

constexpr const char* planted_mine = "MINE";
constexpr const char* shot_names[] = {"casing",     "bullet",  "shell",   "grenade", "loose mine",
                                      "mine light", "nothing", "missile", "rocket",  "shock wave"};
constexpr const char *translucency_icon = "ghost icon", *shield_icon = "shield icon";

// From a weapon's foot to the mouth of its barrel.
constexpr Vec3 cannon_mouth{0, 0.9f, 3.3f}, gun_mouth{0, 0.9f, 3};

void add_arms(ModelFile& file);

}
