// What the players do with their controllers, frame by frame.
#pragma once

#include "game/library/vector.h"
#include "os/messages.h"

namespace game {

struct Profile;
using ProfileReference = Ptr<Ptr<Profile>>;

// Buttons are the game's own, one bit each.
struct Input {
    u32 pressed;  // since the last frame
    u32 held;
    u32 repeated;  // when pressed, then at intervals while held
    Vec2 stick;    // -1 to 1
};

// Which part of the controller a pedal follows. Any other value is a mask of buttons.
enum class PedalSource : u32 { StickY = 19, AnalogLeft = 21, AnalogRight = 22, StickYToo = 25 };
enum class Steering : u32 { DeadZone = 25 };  // any other: little in the middle, more at the sides

// The game's own names for what the player presses.
constexpr u32 button_start = 0x1, button_a = 0x2, button_b = 0x4;
constexpr u32 button_up = 0x400, button_down = 0x800, button_left = 0x1000, button_right = 0x2000;

// Up and left lead back (-1), down and right lead on (1).
constexpr s32 vertical_step(u32 buttons) { return buttons & button_up ? -1 : buttons & button_down ? 1 : 0; }
constexpr s32 sideways_step(u32 buttons) { return buttons & button_left ? -1 : buttons & button_right ? 1 : 0; }

struct PlayerInputRecord {
    Small<u8> car;
    Small<u8> port;  // no_port without a controller
    Small<u8> profile;
    GAP(0x03, 0x04)
    Input input;
    PedalSource throttle, brake;
    Steering steering;
    u32 gear_up, gear_down, reverse, reset;  // buttons
    u32 change_camera;
    GAP(0x38, 0x3C)
    u32 air_steering;
    Small<u16> resets;  // of the car, in this race
    Small<s8> transmission;
    GAP(0x43, 0x44)
    s32 listener;                   // the handle of the player's ears; -1 for none
    ProfileReference save_profile;  // null without one
};
static_assert(sizeof(PlayerInputRecord) == 76);

constexpr u8 no_port = 5;
inline const Live<PlayerInputRecord[4]> player_inputs{0x8014A118};

// In the current frame, by port.
inline const Live<u32[4]> frame_pressed{0x80156998}, frame_repeated{0x80143A00};

// Of all controllers that may use the menus.
inline const Live<u32> menu_input_pressed{0x8015694C};
inline const Live<u32> menu_input_held{0x80156944};
inline const Live<u32> menu_input_repeat{0x80149784};

inline const Live<u32> last_input_tick{0x80111958};

extern Routine<void()> update_player_inputs, update_controller_records;
extern Routine<void()> reset_player_inputs, clear_controller_state;  // as if nobody pressed anything

// To the port of his number: always, or when he has none and presses Start there.
extern Routine<void(s32 player, s32 always)> bind_player_controller;

constexpr s32 port_count = 4;
constexpr s32 all_ports = -1;
inline const Live<u32[port_count]> frame_held{0x80156978};  // in the current frame, by port
extern Routine<void(s32 port, u8 on)> set_player_flag_a;    // whether a controller may use the menus
extern Routine<void(s32 port, u8 on)> set_player_flag_b;    // whether its stick acts as buttons too
extern Routine<s32(s32 port)> get_player_flag_a, get_player_flag_b;

// What the ports say. The simulation thread reads them with each tick.
struct ControllerState {
    Small<u8> connected;
    GAP(0x01, 0x04)
    u32 buttons;
    Small<s8> stick_x, stick_y;
    GAP(0x0A, 0x0C)
    Small<u8> left_pedal, right_pedal;  // no controller has them; a mod may fill them in after each read
    GAP(0x0E, 0x10)
};
inline const Live<ControllerState[port_count]> controllers{0x80156CF0};
extern Routine<void()> init_controllers;
extern Routine<bool()> read_controllers;         // false when they don't answer
extern Routine<void()> sync_controller_records;  // waits until they are initialised
bool slot_stayed_filled(s32 port);               // since the ports were asked the last time but one

// The input of the current tick.
inline const Live<u32[port_count]> tick_held{0x8013FED0};
inline const Live<u32[port_count]> tick_pressed{0x801403C0};
inline const Live<Vec2[port_count]> tick_sticks{0x80140620};

// Controllers and their paks share one line. Who uses it holds its lock, and gets its answers in this queue.
MessageQueue& controller_line();
inline constexpr Global<MessageQueue> controller_answers{0x80035458};

// value * limit / divisor, at most the limit in either direction.
extern Routine<f32(s32 value, f32 limit, f32 divisor)> scale_and_clamp;

}
