/*
 * Hands out places in the table of quads and fills in their corners, image and colour. A
 * vertex_count of 0 marks a free place, and sprite_quad_count bounds the searches.
 * sprite_quad_alloc picks the lowest free place and leaves the filling to sprite_quad_update,
 * which can later change single parts. Hiding a quad keeps its place; only freeing gives it up.
 */
#include "game/scene/quads.h"

#include "game/core/race_rules.h"
#include "game/scene/models.h"

#include <algorithm>

namespace game {

constexpr Global<s32> most_sprite_quads{0x8014269C};

GAME_ROUTINE(0x800A78BC, Ptr<SpriteQuad>, sprite_quad_alloc)
(s32 count, Ptr<Vec3> corners, u16 image, Ptr<u32> colour, u16 flags, s32 textured)
{
    s32 place = 0;
    while (place < sprite_quad_count && sprite_quads[place].vertex_count != 0) ++place;
    if (place >= s32(sprite_quads.size())) return nullptr;
    sprite_quad_count = std::max<s32>(sprite_quad_count, place + 1);
    most_sprite_quads = std::max<s32>(most_sprite_quads, sprite_quad_count);

    SpriteQuad& quad = sprite_quads[place];
    // Assigned here because the update below takes flags of 0 as no change, which would keep those
    // of the quad that had this place before.
    quad.flags = flags;
    sprite_quad_update(quad, count, corners, image, colour, 0, textured);
    return address_of(quad);
}

// An image that repeats is shown in its second round, half a texel early.
static s32 image_edge(s32 texels, bool ends, bool far) { return (far ? texels * 32 : 0) + (ends ? 0 : texels * 32 - 16); }

static void spread_image(QuadVertex& vertex, s32 corner, const TextureHeader& image, bool mirrored)
{
    // Corners 0 and 3 have the far edge in s, 0 and 1 in t. An image 32 texels wide runs from 0 to
    // 1024 if it ends, and from 1008 to 2032 if it repeats.
    vertex.s = image_edge(image.width, image.flags & image_ends_in_s, (corner == 0 || corner == 3) != mirrored);
    vertex.t = image_edge(image.height, image.flags & image_ends_in_t, corner < 2);
}

GAME_ROUTINE(0x8008C074, void, sprite_quad_update)
(SpriteQuad& quad, s32 count, Ptr<Vec3> corners, u16 image, Ptr<u32> colour, u16 flags, s32 textured)
{
    if (count) quad.vertex_count = count;
    // Replaces all flags, so it must come before quad_textured is added.
    if (flags) quad.flags = flags;
    if (textured) {
        quad.image = image;
        quad.flags |= quad_textured;
    }
    // Uses the stored image, so a later call without one still spreads it.
    const Ptr<TextureHeader> header = quad.flags & quad_textured ? image_header(quad.image) : nullptr;
    for (s32 i = 0; i < std::min<s32>(quad.vertex_count, 4); ++i) {
        QuadVertex& vertex = quad.vertices[i];
        if (header) spread_image(vertex, i, *header, track_mirror_flag && quad.flags & quad_is_lettering);
        if (corners)
            vertex.position = quad.flags & quad_flat ? Vec3{corners[i].x, corners[i].y, vertex.position.z} : corners[i] * 16;
        if (colour) vertex.colour = *colour;
    }
}

GAME_ROUTINE(0x8008D0C0, void, sprite_quad_free)(SpriteQuad& quad)
{
    // Places freed earlier are trimmed too: with five in use and place 3 already free, freeing
    // place 4 brings the count down to 3.
    quad.vertex_count = 0;
    while (sprite_quad_count > 0 && sprite_quads[sprite_quad_count - 1].vertex_count == 0) sprite_quad_count -= 1;
}

GAME_ROUTINE(0x8008C874, void, sprite_quad_hide)(SpriteQuad& quad) { quad.flags |= quad_hidden; }
GAME_ROUTINE(0x8008D0B0, void, sprite_quad_show)(SpriteQuad& quad) { quad.flags &= ~quad_hidden; }
GAME_ROUTINE(0x8008D084, void, sprite_quad_set_flags)(SpriteQuad& quad, u16 flags) { quad.flags |= flags; }
GAME_ROUTINE(0x8008D098, void, sprite_quad_clear_flags)(SpriteQuad& quad, u16 flags) { quad.flags &= ~flags; }

}
