// What stands behind a menu: a moving picture in each view, and a frame.
#pragma once

#include "game/scene/quads.h"
#include "game/text/elements.h"

namespace game {

inline constexpr Global<Ptr<SpriteQuad>[4]> view_pictures{0x80114628};
inline constexpr Global<ElementGroup> backdrop_frame{0x80114624};

// How the picture behind a view lies and moves, and where its image stood last.
struct MovingPicture {
    f32 left, right, top, bottom;  // at a depth of 1
    f32 speed_s, speed_t;
    f32 corners_s[4], corners_t[4];
};
static_assert(sizeof(MovingPicture) == 56);

inline constexpr Global<MovingPicture[4][4]> moving_pictures{0x80114264};  // by the number of views, from 1
inline constexpr Global<Ptr<TextureHeader>> view_image{0x80114638};
inline constexpr Global<s32[4]> corners_kept{0x8011463C};  // by the number of views, from 1

extern Routine<void()> create_view_overlays, close_message_boxes;

}
