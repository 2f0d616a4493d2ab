// What the port changes inside the game. It fills these when it starts; on their own they leave the game as it was.
#pragma once

#include "os/devices.h"

namespace dravik {

using namespace guest;

// Pictures a second. From 60 on there is one for each retrace, below for every second. Asked at each retrace.
inline u32 (*frame_rate_hook)() = [] { return 30u; };

// Whether a picture may be drawn before the one ahead of it is shown.
inline bool (*reduced_input_lag_hook)() = [] { return false; };

// Around the drawing of each scene, with true before it. What is changed there must be put back after it.
inline void (*scene_hook)(bool begins) = [](bool) {};

// Up to which distance the pieces of track around a camera tell what is seen from it. 0 leaves that to the piece below it,
// and a negative one shows all there is.
inline f32 (*culling_radius_hook)() = [] { return 0.0f; };

// For diagnostics: each task as it starts, and each message that reaches the scheduler.
inline void (*rsp_task_dump_hook)(const miravon::OSTask& task) = [](const miravon::OSTask&) {};
inline void (*scheduler_message_hook)(u32 message) = [](u32) {};

// Once a frame, when the controllers have been read and before anything is done about them.
inline void (*frame_start_hook)() = [] {};

// Asked first in each tick of the sound thread: whether to leave this one out.
inline bool (*music_tick_hook)() = [] { return false; };

inline bool (*rumble_pak_query_hook)(bool present) = [](bool present) { return present; };

// Whether the ghost of a race is offered for saving, which takes a driver whose profile is on a pak.
inline bool (*ghost_save_eligible_hook)(bool offered, bool driver_has_note) = [](bool offered, bool) { return offered; };

// Whether a ghost's note is named after the driver's. The game only compares how they begin, which fails for short names.
inline bool (*ghost_save_hook)(bool begins_alike, bool has_whole_name) = [](bool begins_alike, bool) { return begins_alike; };

// Rewinding a race: between the ticks of its cars, and once a frame, when it may put the game's memory back.
inline void (*pause_rewind_hook)(bool paused) = [](bool) {};
inline void (*reset_rewind_hook)() = [] {};
inline void (*rewind_frame_hook)() = [] {};

// Whether a mode is offered to as many players as there are.
inline s32 (*race_players_select_hook)(s32 mode, s32 offered) = [](s32, s32 offered) { return offered; };

// How many of the computer's cars the player wishes for can drive against more than two players.
inline s32 (*race_players_setup_hook)(s32 wished) = [](s32) { return 0; };

// Where on the screen what floats before a view's camera must be for the window to show it beside its label.
inline s32 (*hud_x_hook)(s32 view, s32 x) = [](s32, s32 x) { return x; };

inline void (*split_screen_state_hook)() = [] {};
inline u32 (*split_screen_map_hook)(u32 image_name) = [](u32 image_name) { return image_name; };  // of the map for four views
inline bool (*race_position_hook)(bool shown) = [](bool shown) { return shown; };

}
