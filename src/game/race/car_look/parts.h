// When the parts of a car are seen.
#pragma once

#include "game/core/extras.h"
#include "game/core/race_rules.h"
#include "game/vehicle/player.h"

namespace game {

// In its own view.
inline bool is_seen_from_inside(const PlayerRecord& player) { return player.camera_mode <= CameraMode::Cockpit; }

inline bool blinks(const PlayerRecord& player) { return all_cars_blink || player.state & car_blinks; }

// The console has no time for them among many players in an arena.
inline bool cars_have_skins() { return player_count <= 2 || (race_mode != RaceMode::Tricks && race_mode != RaceMode::Battle); }

// Once a frame. A wreck has no parts, and the driver doesn't see them. Returns false when nobody does.
bool show_car_part(const GameObject& part);

// Hides it for good.
void retire_car_part(GameObject& part, SetFlags how);

}
