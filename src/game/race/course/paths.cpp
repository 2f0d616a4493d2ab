#include "game/race/course/paths.h"

#include "game/core/race_rules.h"
#include "game/library/memory.h"
#include "game/race/course/objects.h"
#include "game/track/geometry.h"

namespace game {

extern Routine<void(u16 id)> mark_path_variant, apply_path_variant;

static std::span<PathVariant> variants() { return {&path_variants[0], u16(path_variant_count)}; }

GAME_ROUTINE(0x800B2CB4, void, mark_path_variant)(u16 id)
{
    for (const PathVariant& variant : variants())
        if (variant.id == id) track_polygons[variant.polygon].flags = u16(Surface::Absent);
}

// Puts the polygons back where they were before their object moved them.
GAME_ROUTINE(0x800B2D20, void, apply_path_variant)(u16 id)
{
    for (PathVariant& variant : variants()) {
        if (variant.id != id) continue;
        game_memcpy(track_polygons[variant.polygon].packed_frame(), address_of(variant.frame), sizeof(variant.frame));
        track_vertices[variant.vertex] = variant.origin;
    }
}

static std::span<PathPoint> points_of(const PathHeader& path)
{
    return {&*path.points.as<PathPoint>(), std::size_t(std::max<s16>(path.point_count, 0))};
}

static void build_path(s32 number, bool again)
{
    PathHeader& path = path_headers->headers[number];
    const auto is_for_ghosts = [](const PathPoint& point) { return point.flags & PathPoint::for_ghosts; };
    if (race_mode == RaceMode::Ghost && path.variant > 0 && std::ranges::none_of(points_of(path), is_for_ghosts))
        return mark_path_variant(path.variant);
    if (!(path.flags & (track_variant ? path_backwards : path_forwards))) {
        if (path.flags & path_takes_polygons) mark_path_variant(path.variant);
        return;
    }

    const Local<Vec3> origin;
    for (PathPoint& point : points_of(path)) {
        if (again) point.flags &= ~PathPoint::was_reached;
        if (point.flags & PathPoint::has_object)
            build_model_hierarchy(address_of(path.name), {}, origin, false, number, !(path.flags & path_has_no_node),
                                  !(path.flags & path_is_scenery));
    }
    if (again && path.variant > 0) apply_path_variant(path.variant);
}

void build_objects_on_paths(bool again)
{
    for (s32 number = 0; number < s32(path_headers->count); ++number) build_path(number, again);
}

}
