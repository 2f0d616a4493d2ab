/*
 * Makes a wheel by turning an outline around the axle, and paints the rim that lies on its sides.
 * Both halves share image_radius: turn() uses it to lay the image over the wheel, rim_image() to
 * measure its rings in the wheel's own units. Changing it moves both together.
 */
#include "cartridge/cars/wheels.h"

#include "cartridge/cars/frame.h"

#include <cmath>

namespace cartridge {

using game::Vec2;

constexpr u16 image_size = 64;
constexpr f32 image_radius = 0.875f, rim_radius = 0.78f;  // beyond the image its rubber goes on

// The outline runs across the wheel: its x is the wheel's, its y the distance from the axle.
static Mesh turn(std::initializer_list<Vec2> outline, s32 sides)
{
    std::vector<std::vector<Corner>> rings;
    for (const auto& [x, radius] : outline) {
        std::vector<Corner>& ring = rings.emplace_back();
        // The last corner repeats the first to close the ring; the remainder gives both the very
        // same angle, so no crack is left.
        for (s32 i = 0; i <= sides; ++i) {
            const f32 angle = 2 * pi * f32(i % sides) / f32(sides), y = radius * std::sin(angle), z = radius * std::cos(angle);
            // The axle falls on 31.5, between the two middle texels, and image_radius on 63.5.
            const auto texel = [](f32 place) { return (place / image_radius + 1) * image_size / 2 - 0.5f; };
            ring.push_back({{x, y, z}, Colour() * (radius < wheel_radius ? 1.0f : 0.65f), texel(z), texel(y)});
        }
    }
    return Mesh().loft(rings);
}

Model wheel_model()
{
    constexpr f32 r = wheel_radius, side = 0.5f, tread = 0.375f;
    constexpr f32 lost_in_shadow = 220;
    return {
        {turn({{-tread, 0}, {-side, image_radius}, {-tread, r}, {tread, r}, {side, image_radius}, {tread, 0}}, 16), "", 48},
        {turn({{-side, 0}, {-side, r}, {side, r}, {side, 0}}, 8), "", lost_in_shadow},
    };
}

Image rim_image(s32 spokes)
{
    const auto grey_at = [=](f32 x, f32 y) {
        constexpr f32 rubber = 0.2f, gap = 0.07f, metal = 0.87f;
        const f32 radius = std::hypot(x, y) * image_radius;
        if (radius > rim_radius) return rubber;
        if (radius > rim_radius - 0.09f) return metal + 0.1f;
        if (radius < 0.2f) return radius < 0.09f ? rubber : metal;
        // Must come before the spokes' angle, which would be divided by 0.
        if (!spokes) return std::lerp(0.6f, 0.3f, radius / rim_radius);
        // The remainder is the angle to the nearest spoke, to either side; times the radius it
        // becomes a distance, so spokes keep their width all the way out.
        const f32 from_spoke = radius * std::abs(std::remainder(std::atan2(y, x), 2 * pi / f32(spokes)));
        // Many spokes are thinner than few: five are 0.084 to each side, ten 0.042. They would
        // only touch within 0.134 of the axle, which the hub covers.
        return from_spoke < 0.42f / f32(spokes) ? metal - 0.15f * radius : gap;
    };
    const auto colour_at = [&](f32 x, f32 y) { return Colour() * grey_at(2 * x / image_size - 1, 2 * y / image_size - 1); };
    Image image = paint(image_size, image_size, PixelFormat::IntensityAlpha, PixelSize::Bits8, colour_at, 3);
    image.flags = game::image_ends_in_s | game::image_ends_in_t;
    return image;
}

}
