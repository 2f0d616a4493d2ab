#include "cartridge/menus/track_views.h"

#include "cartridge/tracks/scenery/palette.h"

#include <cmath>

namespace cartridge {

constexpr u16 width = 112, height = 56, empty_lines = 10;
constexpr f32 horizon = 28;

static Colour sky(const Track& track, f32 x, f32 y)
{
    const Daylight& daylight = daylight_of(track);
    const f32 from_sun = std::hypot(x - 88, y - horizon + 6 + 16 * daylight.sun_height);
    if (from_sun < 4) return rgb(0xFFF5C4);
    return mix(daylight.glow, mix(daylight.zenith, daylight.horizon, y / horizon), from_sun / 20);
}

// How far towers, firs or hills reach above the horizon.
static f32 skyline(const Track& track, f32 x)
{
    switch (track.region) {
    case Region::City: return 8 + 7 * std::sin(std::floor(x / 7) * 2.4f);
    case Region::Forest: return 13 + 2 * std::sin(x / 9) - 3 * std::abs(std::remainder(x, 6.0f));
    case Region::Sea: return 0;
    default: return 5 + 3 * std::sin(x / 11) + 2 * std::sin(x / 4.7f);
    }
}

static Colour ground(const Track& track, f32 x, f32 y)
{
    const Country& country = country_of(track);
    const f32 nearness = (y - horizon) / (height - horizon);
    const bool odd = s32(4 / (nearness + 0.15f)) % 2;
    if (track.layout == Layout::Square) {
        if (nearness < 0.12f) return country.paint;
        return concrete * (odd == bool(s32(std::floor((x - width / 2) / (6 + 22 * nearness))) & 1) ? 1 : 0.8f);
    }
    const f32 aside = std::abs(x - width / 2 - 24 * (1 - nearness) * (1 - nearness)) / (1 + 36 * nearness);
    if (aside > 1.15f && track.region == Region::Sea) return rgb(odd ? 0x1868B8 : 0x2070C4);
    if (aside > 1.15f) return odd ? country.meadow : mix(country.meadow, country.field, 0.4f);
    if (aside > 1) return odd ? signal_red : chalk;
    return aside < 0.04f && odd ? chalk : asphalt;
}

static Colour view(const Track& track, f32 x, f32 y)
{
    if (y < horizon - skyline(track, x)) return sky(track, x, y);
    const Daylight& daylight = daylight_of(track);
    if (y >= horizon) return daylight.on(ground(track, x, y));
    const Country& country = country_of(track);
    const Colour far = track.region == Region::City ? steel : track.region == Region::Forest ? country.leaves : country.heights;
    return mix(daylight.on(far), daylight.horizon, 0.2f);
}

static Image framed(const Painter& inside, const Colour& frame)
{
    const auto colour_at = [&](f32 x, f32 line) {
        const f32 y = line - empty_lines;
        if (y < 0) return Colour{.alpha = 0};
        return x < 1 || y < 1 || x > width - 1 || y > height - 1 ? frame : inside(x, y);
    };
    return paint(width, empty_lines + height, PixelFormat::Colour, PixelSize::Bits16, colour_at, 2);
}

Image picture_of(const Track& track)
{
    return framed([&](f32 x, f32 y) { return view(track, x, y); }, rgb(0xC8C0E0));
}

Image fog_over_picture()
{
    return framed([](f32, f32) { return Colour(); }, Colour{.alpha = 0});
}

Mesh model_of_square(const Track& track)
{
    constexpr f32 half = 45, steepness = 3;
    const f32 scale = half / track.half_side;
    Mesh mesh;
    mesh.box({-half, -4, -half}, {half, 0, half}, concrete);
    for (const Mound& mound : track.mounds) {
        const Vec3 corner = Vec3{mound.width / 2, steepness * mound.right_height, mound.length / 2} * scale;
        mesh.add(Mesh().box({-corner.x, 0, -corner.z}, corner, country_of(track).paint), Vec3{mound.x, 0, mound.z} * scale,
                 turned(mound.heading));
    }
    return mesh.bake_light(unit({1, 3, -1}), 0.4f);
}

}
