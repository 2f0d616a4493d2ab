// What the players do with their controllers, frame by frame.
#pragma once

#include "game/core/vector.h"

namespace game {

// Buttons are the game's own, one bit each.
struct Input {
    u32 pressed;  // since the last frame
    u32 held;
    u32 repeated;  // when pressed, then at intervals while held
    Vec2 stick;    // -1 to 1
};

struct PlayerInputRecord {
    Small<u8> car;
    Small<u8> port;  // no_port without a controller
    Small<u8> profile;
    GAP(0x03, 0x04)
    Input input;
    GAP(0x18, 0x48)
    Ptr<void> save_profile;
};
static_assert(sizeof(PlayerInputRecord) == 76);

constexpr u8 no_port = 5;
inline constexpr Global<PlayerInputRecord[5]> player_inputs{0x8014A118};
inline constexpr Global<s16> player_count{0x8014A108};

// Of all controllers that may use the menus.
inline constexpr Global<u32> menu_input_pressed{0x8015694C};
inline constexpr Global<u32> menu_input_held{0x80156944};
inline constexpr Global<u32> menu_input_repeat{0x80149784};

inline constexpr Global<u32> last_input_tick{0x80111958};

extern Routine<void()> update_player_inputs, update_controller_records;

// value * limit / divisor, at most the limit in either direction.
extern Routine<f32(s32 value, f32 limit, f32 divisor)> scale_and_clamp;

}
