/*
 * Sets how far a view sees in fog, from tables chosen by player count and fog level and then from
 * the fog zone around the camera. update_view_ranges writes the plain values first; zone_around
 * picks the zone with the nearest centre, and blend draws the values towards that zone's own as
 * the camera nears it. With a fog level of 0 nothing is changed.
 */
#include "game/race/course/fog.h"

#include "game/core/race_rules.h"
#include "game/scene/viewports.h"

#include <cmath>

namespace game {

static s32 distance_to(const FogZone& zone, const Vec3& camera)
{
    const f32 x = camera.x - f32(zone.x), z = camera.z - f32(zone.z);
    return s16(truncate(std::sqrt(x * x + z * z)));
}

static Ptr<FogZone> zone_around(const Vec3& camera)
{
    Ptr<FogZone> nearest;
    for (Ptr<FogZone> zone = fog_zones[selected_track]; zone && zone->radius; ++zone) {
        const s32 distance = distance_to(*zone, camera);
        if (distance < zone->radius && (!nearest || distance < distance_to(*nearest, camera))) nearest = zone;
    }
    return nearest;
}

// `outside` runs from 0 at the zone's centre to 1 where it no longer counts.
static void blend(Viewport& viewport, const FogZone& zone, f32 outside)
{
    constexpr s32 thinnest = 4;
    const auto depth = [&](s32 base, s32 own) {
        // With a base of 1000, an own value of 900 and outside at 0.25 this gives 0.25 * 100 + 900
        // = 925.
        const s32 value = truncate(outside * f32(base - own) + f32(own));
        return value < 0 ? 0xFFFF : u16(value);
    };
    const s32 far = depth(viewport.fog_far, zone.far);
    viewport.fog_near = std::min(depth(viewport.fog_near, zone.near), far - thinnest);
    viewport.fog_far = far;
    viewport.range = (viewport.range - f32(zone.range)) * outside + f32(zone.range);
    object_range = (object_range - f32(zone.range)) * outside + f32(zone.range);
}

GAME_ROUTINE(0x800AB18C, void, update_view_ranges)(s32 view, const Vec3& camera)
{
    constexpr s32 full_depth = 1000;
    if (fog_level == 0) return;
    const s32 row = std::clamp(players_at_screen() - 1, 0, 3), level = std::clamp<s32>(fog_level, 0, 3);
    Viewport& viewport = viewports[view];
    viewport.fog_far = full_depth;
    viewport.fog_near = fog_starts[row][level];
    viewport.range = f32(fog_ranges[row][level]);
    object_range = fog_object_ranges[row][level];

    const Ptr<FogZone> zone = zone_around(camera);
    if (!zone) return;
    const f32 distance = f32(distance_to(*zone, camera));
    // A zone wider than the view's range counts only within the difference of the two ranges: a
    // radius of 3000, a view range of 2000 and a zone range of 800 give a reach of 1200.
    const f32 reach = f32(zone->radius) <= viewport.range ? f32(zone->radius) : viewport.range - f32(zone->range);
    if (distance < reach) blend(viewport, *zone, distance / reach);
}

}
