#include "game/menus/backdrop.h"

namespace game {

GAME_ROUTINE(0x800B557C, void, close_message_boxes)()
{
    close_group(backdrop_frame);
    for (Ptr<SpriteQuad>& picture : view_pictures)
        if (picture) sprite_quad_free(*std::exchange(picture, nullptr));
}

}
