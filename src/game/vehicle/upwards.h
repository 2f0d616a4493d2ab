// What cars call on the floors above them.
#pragma once

#include "game/vehicle/player.h"

namespace game {

extern Routine<void(s32 player)> reset_trick_state;
extern Routine<void(const CarRecord& car, f32& factor)> scan_objects_ahead;  // lowers it for what moves ahead of the car
extern Routine<void(s32 object, Vec3& velocity)> moving_object_velocity;

namespace battle {
extern Routine<void(s8 player, s8 other, s8 points)> push_player_event;
extern Routine<void(s16 player)> reset_player_mode_fields;
extern Routine<void(PlayerRecord& attacker, PlayerRecord& victim, s32 damage)> apply_player_damage;
}

}
