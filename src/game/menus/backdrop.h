// What stands behind a menu: a moving picture in each view, and a frame.
#pragma once

#include "game/scene/quads.h"
#include "game/text/elements.h"

namespace game {

inline constexpr Global<Ptr<SpriteQuad>[4]> view_pictures { 0x80114628 };
inline constexpr Global<ElementGroup> backdrop_frame{0x80114624};

extern Routine<void()> close_message_boxes;

}
