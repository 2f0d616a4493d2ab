// What a camera sees of a particle.
#pragma once

#include "game/scene/nodes.h"
#include "game/scene/particles.h"
#include "game/scene/quads.h"

namespace game {

Vec3 drifted_place(const Particle& particle);

// Turns it to the camera. False when nothing is left to be seen of it, or it is too near or too far.
bool face_camera(const Particle& particle, const NodeTransform& camera, f32 range, SpriteQuad& quad);

}
