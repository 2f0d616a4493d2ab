#include "game/battle/ground_marks.h"

#include "game/battle/looks.h"
#include "game/race/car_look/shadows.h"
#include "game/race/upwards.h"
#include "game/track/queries.h"

#include <cmath>

namespace game::battle {

constexpr u32 most_marks = 25;

namespace {

struct GroundMarkRing {
    Small<s8> is_full;
    GAP(0x01, 0x02)
    Small<u16> next;
    Ptr<SpriteQuad> quads[most_marks];
    Small<u16> image;
    GAP(0x6A, 0x6C)
};

}

constexpr Global<GroundMarkRing> ground_marks{0x80399A70};

GAME_ROUTINE(0x8038A8CC, void, reset_ground_marks)()
{
    GroundMarkRing& ring = ground_marks;
    ring.is_full = ring.next = 0;
    find_image(ground_mark_image_name, ring.image);
    std::ranges::fill(ring.quads, nullptr);
}

static Vec3 on_ground(Vec3 corner)
{
    constexpr f32 lift = 0.25f;
    Vec3 ground{};
    Mat3 frame{};
    return track_ground_probe(corner, ground, frame) ? ground + Vec3{0, lift, 0} : corner;
}

// Returns false where the ground is too uneven for a flat mark.
static bool find_corners(const Vec3& place, Ptr<Vec3> corners)
{
    constexpr f32 half = 6, height = 3, most_rise = 3, most_squared_edge = 200;
    constexpr Vec3 offsets[] = {{-half, height, half}, {-half, height, -half}, {half, height, -half}, {half, height, half}};
    for (s32 i = 0; i < 4; ++i) corners[i] = on_ground(place + offsets[i]);
    for (s32 i = 0; i < 4; ++i) {
        const Vec3 edge = corners[i] - corners[(i + 1) % 4];
        if (std::abs(edge.y) > most_rise || dot(edge, edge) > most_squared_edge) return false;
    }
    return true;
}

GAME_ROUTINE(0x8038A408, void, place_ground_mark)(const Vec3& place, s32 car)
{
    constexpr f32 most_clearance = 8;
    constexpr u16 flags = shadow_options | all_views;
    const Local<Vec3> corners(4);
    if (std::ranges::max(cars[car].clearance) > most_clearance || !find_corners(place, corners)) return;

    GroundMarkRing& ring = ground_marks;
    const Ptr<u32> colours = ground_mark_colours;
    const u32 slot = ring.next;
    Ptr<SpriteQuad>& quad = ring.quads[slot];
    if (!ring.is_full) quad = sprite_quad_alloc(4, first_ground_mark_corners, ring.image, colours, flags | quad_hidden, true);
    if (!quad) return;
    ring.next = (slot + 1) % most_marks;
    if (ring.next == 0) ring.is_full = 1;

    for (u32 later = 1; later < ground_mark_colours.size(); ++later)
        if (const Ptr<SpriteQuad> old = ring.quads[(slot + later) % most_marks])
            sprite_quad_update(*old, 0, nullptr, 0, colours + later, 0, false);
    sprite_quad_update(*quad, 0, corners, 0, colours, flags | quad_textured, false);
}

}
