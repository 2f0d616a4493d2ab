/*
 * Makes a textured quad for each of the four view slots and opens a frame of elements with them,
 * then takes both down again. The quads stay in view_pictures between the two calls, and creation
 * overwrites the slots, so the old ones have to be closed before new ones are made.
 */
#include "game/menus/backdrop.h"

#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/scene/models.h"

namespace game {

constexpr Global<s32> backdrop_depth{0x801391E4};
constexpr Ptr<u8> backdrop_image_name{0x801202E8};
constexpr Global<u32[4][4]> backdrop_flags{0x801145E4};  // by the number of views, from 1
constexpr Global<u32> backdrop_colour{0x8011464C};
constexpr Global<ElementDescriptor[2]> usual_frame{0x801141D4}, race_options_frame{0x8011421C};

constexpr u16 flags_of_every_backdrop = 0x1200 | quad_at_camera;

static Ptr<SpriteQuad> create_picture(s32 view)
{
    u16 image = 0;
    view_image = find_sprite_by_name(backdrop_image_name, image, 0, resource_bank_count - 1);
    const s32 layout = view_count - 1;
    const MovingPicture& picture = moving_pictures[layout][view];
    const Local<Vec3> corners(4);
    // The rectangle is given at a depth of 1 and grows with the depth, so it fills the same part
    // of the view however far away it lies: an edge at 0.5 comes to 512.5 at a depth of 1025.
    for (s32 i = 0; i < 4; ++i)
        corners[i] = Vec3{i == 0 || i == 3 ? picture.right : picture.left, i < 2 ? picture.bottom : picture.top, 1} *
                     f32(backdrop_depth);
    const Ptr<SpriteQuad> quad = sprite_quad_alloc(4, corners, image, address_of(backdrop_colour),
                                                   backdrop_flags[layout][view] | flags_of_every_backdrop, 1);
    if (!quad) return nullptr;
    quad->flags &= ~quad_hidden;
    // It goes on from where the screen before has left it.
    for (s32 i = 0; corners_kept[layout] == 1 && i < 4; ++i) {
        quad->vertices[i].s = truncate(picture.corners_s[i]);
        quad->vertices[i].t = truncate(picture.corners_t[i]);
    }
    return quad;
}

GAME_ROUTINE(0x800B8374, void, create_view_overlays)()
{
    // create_picture scales the corners by this, so it has to be set before the loop.
    backdrop_depth = 1025;
    for (s32 view = 0; view < 4; ++view) view_pictures[view] = create_picture(view);
    open_group(backdrop_frame, state_flags & state_race_options ? race_options_frame : usual_frame);
}

GAME_ROUTINE(0x800B557C, void, close_message_boxes)()
{
    close_group(backdrop_frame);
    // A slot is null where no quad could be had. Emptying the others as they are freed lets a
    // second close pass over them too.
    for (Ptr<SpriteQuad>& picture : view_pictures)
        if (picture) sprite_quad_free(*std::exchange(picture, nullptr));
}

}
