// What tracks and drivers are called, in every language.
#pragma once

#include "game/core/race_rules.h"
#include "game/text/text.h"

namespace game {

inline constexpr Global<Text[track_count]> track_names{0x8011A8D8};
inline constexpr Global<Text[car_types]> car_names{0x80110D70};
inline constexpr Global<Text[4]> pak_names{0x8011EAD0};

}
