// The video mode: where the game's picture lies on the screen.
#pragma once

#include "os/video.h"

namespace game {

enum class Television : s32 { Pal, Ntsc, Mpal };
inline constexpr Global<Television> tv_type{0x80000300};

inline constexpr Global<OSViMode[29]> video_modes{0x8002B1B0};
inline constexpr Global<s32> picture_width{0x8002AFC0};
inline constexpr Global<s32> picture_height{0x8002AFC4};

// What the edges of the picture must lie between.
struct EdgeLimits {
    Small<s16> left[2], right[2], top[2], bottom[2];
};
inline constexpr Global<EdgeLimits[2]> edge_limits{0x8002AFC8};

extern Routine<u8()> vi_mode_index_for_tv_type;
extern Routine<void(bool is_60_hz, s16 mode, s16 width, s16 height)> set_video_mode;
extern Routine<void()> vi_set_current_mode;       // the mode itself, without the game's changes
extern Routine<void()> apply_pending_video_mode;  // when its time has come: called with each new picture

// How far the player moves the picture, relative to the place that the game gives it.
extern Routine<void(s16 x, s16 y)> set_screen_offset;
inline const Live<s32> dither_filter{0x80161398};
extern Routine<void(s32& x, s32& y)> get_screen_offset, get_default_screen_offset;

}
