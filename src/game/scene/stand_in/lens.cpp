// Their twins read a projection that their own layouts have left in the viewport.

#include "game/scene/stand_in/lens.h"

#include "game/core/race_rules.h"
#include "game/scene/views.h"

#include <algorithm>
#include <cmath>

namespace game {

// Turns points of the world into pixels of a view and back. Both ways build a Lens from the
// viewport's angles, so the viewport must have been placed first; Lens also gives the projection
// matrix.
constexpr f32 least_depth = 2.5;

Lens::Lens(const Viewport& viewport)
    : across((track_mirror_flag ? -1.0f : 1.0f) / std::tan(viewport.angle_across / 2)),
      upwards(1 / std::tan(viewport.angle_upwards / 2))
{}

// Made for row vectors: the 1 in the third row makes w the depth, and after the division near lies
// at -1 and far at 1.
Mat4 Lens::projection(f32 near, f32 far) const
{
    return {{{across, 0, 0, 0},
             {0, upwards, 0, 0},
             {0, 0, (far + near) / (far - near), 1},
             {0, 0, -2 * far * near / (far - near), 0}}};
}

static s32 pixel(f32 place) { return truncate(std::clamp(std::round(place), -32768.0f, 32767.0f)); }

GAME_STAND_IN(0x800A6244, void, point_to_view_space)
(s32 view, const Vec3& point, const ViewRecord& record, Ptr<Vec3> in_view, ScreenPoint& screen)
{
    const Viewport& viewport = viewports[view];
    const Lens lens(viewport);
    Vec3 seen = into_axes(point - record.camera.position, record.camera.rotation);
    // A point behind the camera is treated as 2.5 before it, so that the divisions below can't
    // meet zero or swap its sides. in_view gets this depth too.
    seen.z = std::max(seen.z, least_depth);
    screen.x = pixel(viewport.centre_x + viewport.half_width * lens.across * seen.x / seen.z);
    screen.y = pixel(viewport.centre_y - viewport.half_height * lens.upwards * seen.y / seen.z);
    if (in_view) *in_view = seen;
}

GAME_STAND_IN(0x800A6094, void, viewport_screen_to_world)
(s32 view, const ScreenPoint& screen, const ViewRecord& record, f32 depth, Vec3& point)
{
    const Viewport& viewport = viewports[view];
    const Lens lens(viewport);
    const Vec3 seen{(screen.x - viewport.centre_x) / (viewport.half_width * lens.across),
                    (viewport.centre_y - screen.y) / (viewport.half_height * lens.upwards), 1};
    // depth runs along the camera's forward axis, not along the ray, because seen has a z of 1.
    point = record.camera.position + out_of_axes(seen * depth, record.camera.rotation);
}

}
