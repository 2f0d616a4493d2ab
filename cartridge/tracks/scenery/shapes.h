// What all parts of the scenery are made with.
#pragma once

#include "cartridge/models/mesh.h"

#include <numbers>
#include <span>

namespace cartridge {

constexpr f32 full_turn = 2 * std::numbers::pi_v<f32>;
constexpr s32 grain_side = 64;  // of the images that are draped over meshes

// From 0 to 1, and always the same for the same numbers, so that every build makes the same cartridge.
f32 chance(s32 a, s32 b = 0);

// Rolls between 0 and 1, with a hill or a hollow for each unit. It repeats after the period.
f32 noise(f32 x, f32 y, s32 period = 1 << 16);

// From 0 to 1 while the value goes from one end to the other, without a kink at either.
f32 ease(f32 from, f32 to, f32 value);

// A place on the outline of something round, and its colour from there to the next.
struct Ring {
    f32 radius, height;
    Colour colour{};
};
Mesh lathe(std::span<const Ring> outline, s32 sides);

// Lays an image over the mesh as if from above. Meshes that meet in the world continue each other's pattern.
Mesh draped(Mesh mesh, f32 texels_in_foot);

// Level tiles from the corner -half to +half, in two colours.
Mesh chequers(const Vec3& half, f32 tile, const Colour& one, const Colour& other);

// Stands on its lower edge and shows so many texels of its image.
Mesh panel(const Vec3& left, const Vec3& right, const Vec3& up, f32 texels_across, f32 texels_up, const Colour& colour = {});

Mat3 scaled(f32 width, f32 height);

}
