#include "game/scene/stand_in/billboards.h"

#include "game/library/maths.h"

#include <algorithm>

namespace game {

// It grows and drifts fast at first, and hangs in the air at its end.
static f32 eased(f32 age) { return age * (2 - age); }

Vec3 drifted_place(const Particle& particle) { return particle.start + particle.way * eased(particle.age); }

// A camera that drives through one must not see its edges, and in the distance there is a haze that quads don't take part in.
static f32 clearness(f32 depth, f32 radius, f32 range)
{
    constexpr f32 least_depth = 2, farthest = 500;
    const f32 near = (depth - least_depth) / radius, far = 2 - 2 * depth / std::min(range, farthest);
    return std::clamp(std::min(near, far), 0.0f, 1.0f);
}

bool face_camera(const Particle& particle, const NodeTransform& camera, f32 range, SpriteQuad& quad)
{
    const f32 full_radius = particle.radius + particle.growth * eased(particle.age);
    const Vec3 sight = drifted_place(particle) - camera.position;
    const f32 depth = dot(sight, camera.rotation.forward), left = 1 - particle.thinness;
    const u32 alpha = u32(f32(particle.colour & 0xFF) * left * clearness(depth, full_radius, range));
    if (alpha == 0) return false;

    // It is round, so its front lies before what its middle stands in: the ground and walls must not cut it off.
    const f32 nearness = 1 - std::min(0.5f * full_radius / depth, 0.5f), radius = full_radius * nearness;
    const Vec3 centre = camera.position + sight * nearness;

    const f32 across = radius * game_cosf(particle.angle), upwards = radius * game_sinf(particle.angle);
    const auto& [right, up, forward] = camera.rotation;
    const Vec3 one = right * across + up * upwards, other = up * across - right * upwards;
    const Local<Vec3> corners(4);
    corners[0] = centre - one - other, corners[1] = centre + one - other;
    corners[2] = centre + one + other, corners[3] = centre - one + other;
    const Local<u32> colour;
    *colour = (particle.colour & ~0xFFu) | alpha;
    sprite_quad_update(quad, 4, corners, particle.image, colour, 0, true);
    return true;
}

}
