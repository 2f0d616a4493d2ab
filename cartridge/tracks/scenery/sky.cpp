/*
 * Builds one mesh around the viewer, from the back to the front: dome, sun, clouds, far ridge,
 * near ridge. Directions are angles in radians, with bearings counted from the sun's, and towards
 * turns them into vectors that are then stretched to the radius of a layer. The layers take colour
 * from air for their own direction, which lets their edges melt into the dome behind them. A new
 * layer needs both a radius and a place in the order of adding that fit its depth.
 */
#include "cartridge/tracks/scenery/sky.h"

#include "cartridge/tracks/scenery/palette.h"
#include "cartridge/tracks/scenery/shapes.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace cartridge {

using Rows = std::vector<std::vector<Corner>>;

// The sky doesn't rise with the camera, so it is as large as a model can be. Each layer lies before the last and is drawn
// after it, which is right with and without depth.
constexpr f32 dome_radius = 2040, sun_radius = 1980, cloud_radius = 1950, mountain_radius = 1880, layer = 4;

static Vec3 towards(f32 bearing, f32 height)
{
    return turned(bearing).forward * std::cos(height) + Vec3{0, std::sin(height), 0};
}

// The direction must have length 1, since its dot product with the sun's serves as a cosine. The
// high power keeps the glow narrow: 20 degrees from the sun its share is 0.5 * 0.94^14, about
// 0.21, and at 60 degrees next to nothing. Below the horizon the colour stays that of the horizon.
static Colour air(const Daylight& light, const Vec3& direction)
{
    const f32 near_sun = std::max(dot(direction, towards(light.sun_bearing, light.sun_height)), 0.0f);
    const Colour clear = mix(light.zenith, light.horizon, std::exp(-3.6f * std::max(direction.y, 0.0f)));
    return mix(clear, light.glow, 0.5f * std::pow(near_sun, 14.0f));
}

static Mesh dome(const Daylight& light)
{
    constexpr s32 sides = 16;
    constexpr f32 crowding = 0.55f;  // of the sides towards the sun, since only its glow changes the colour along a row
    Rows rows;
    // From straight down to straight up. The rows lie closest just above the horizon, where the
    // colour of the air changes fastest.
    for (const f32 height : {-full_turn / 4, 0.0f, 0.08f, 0.17f, 0.3f, 0.45f, 0.62f, 0.85f, full_turn / 4}) {
        std::vector<Corner>& row = rows.emplace_back();
        for (s32 side = 0; side <= sides; ++side) {
            const f32 angle = full_turn * f32(side % sides) / sides;
            // The first side spans about 10 degrees instead of 22.5, and those opposite the sun
            // about 35. A crowding of 1 or more would stop the bearings from growing steadily near
            // the sun.
            const Vec3 direction = towards(light.sun_bearing + angle - crowding * std::sin(angle), height);
            row.push_back({direction * dome_radius, air(light, direction)});
        }
    }
    return Mesh().loft(rows);
}

static Mesh sun(const Daylight& light)
{
    constexpr s32 sides = 16;
    const Vec3 middle = towards(light.sun_bearing, light.sun_height), right = turned(light.sun_bearing).right;
    const Vec3 up = cross(middle, right);
    Rows rows;
    // From the rim inwards, with sizes that are tangents of the angle from the middle. The rim has
    // no glow of its own, so it can't be told from the dome. A glow above 1 marks the disc itself,
    // and the narrow ring from 0.052 to 0.046 softens its edge.
    for (const auto& [size, glow] : {std::pair(0.17f, 0.0f), {0.09f, 0.3f}, {0.052f, 0.8f}, {0.046f, 2}, {0, 2}}) {
        std::vector<Corner>& row = rows.emplace_back();
        for (s32 side = 0; side <= sides; ++side) {
            const f32 angle = full_turn * f32(side % sides) / sides;
            const Vec3 direction = unit(middle + (right * std::cos(angle) + up * std::sin(angle)) * size);
            row.push_back({direction * sun_radius, glow > 1 ? rgb(0xFFFFF0) : mix(air(light, direction), light.glow, glow)});
        }
    }
    return Mesh().loft(rows);
}

// Flat below, with three billows above.
static Mesh cloud(const Daylight& light, s32 number, f32 bearing)
{
    constexpr s32 columns = 20;
    // The base lies between 0.15 and 0.48, and higher clouds tend to be larger.
    const f32 base = 0.15f + 0.33f * chance(number, 1), size = (0.07f + 0.07f * chance(number, 2)) * (0.7f + base);
    // The last of eleven clouds lies at 1950 - 4 * 10 = 1910, still behind the mountains at 1880.
    // More than 17 clouds would reach them.
    const f32 radius = cloud_radius - layer * f32(number), lean = chance(number, 3) - 0.5f;
    Rows rows(2);
    for (s32 column = 0; column <= columns; ++column) {
        // The cosine crowds the columns at both tips, where the outline is steepest.
        const f32 x = -std::cos(full_turn / 2 * f32(column) / columns);
        f32 top = 0;
        // The outer billows end at -1 and 1, where the lower edge comes up to the base as well, so
        // the cloud closes in a point at either tip.
        for (const auto& [middle, half] : {std::pair(-0.64f, 0.36f), {0.4f * lean, 0.5f}, {0.7f, 0.3f}})
            top = std::max(top, std::sqrt(std::max(half * half - (x - middle) * (x - middle), 0.0f)));
        const Vec3 low = towards(bearing + 1.6f * size * x, base - 0.1f * size * std::sqrt(std::max(1 - x * x, 0.0f)));
        const Vec3 high = towards(bearing + 1.6f * size * x, base + size * top);
        rows[0].push_back({low * radius, mix(air(light, low), light.cloud, 0.45f)});
        rows[1].push_back({high * radius, mix(air(light, high), light.cloud, 0.45f + 1.3f * top)});
    }
    // The lower edge is so nearly straight that it needs few corners.
    const std::vector<Corner> edge = rows[0];
    // Columns 2 to 5 share corner 4, and 18 to 20 share corner 20, so the tips keep their places.
    for (u32 column = 0; column <= columns; ++column) rows[0][column] = edge[(column + 2) / 4 * 4];
    return Mesh().loft(rows);
}

namespace {

// Mountains all around. They leave a gap for the sun.
struct Ridge {
    // Must be a multiple of 3, or the noise in height would not close after a full turn.
    static constexpr s32 columns = 72;

    // Only referred to, so the daylight must outlive the ridge.
    const Daylight& light;
    s32 number;  // the first stands farthest away
    f32 tallest;
    Colour colour;

    f32 angle(s32 column) const { return full_turn * f32(column % columns) / columns; }  // from the sun's
    f32 height(s32 column) const;
    std::array<Corner, 5> slope(s32 column, f32 shade) const;
    Mesh mesh() const;
};

}

f32 Ridge::height(s32 column) const
{
    // Broad mountains three columns wide, roughened by a value for each column. Both parts wrap,
    // so column 72 is as high as column 0.
    const f32 outline = 0.65f * noise(f32(column) / 3, f32(number), columns / 3) + 0.35f * chance(column % columns, number);
    // The gap begins about 41 degrees from the sun, where the cosine passes 0.75, and leaves 0.3
    // of the height right below it.
    return tallest * (0.15f + 0.85f * outline) * (1 - 0.7f * ease(0.75f, 1, std::cos(angle(column))));
}

// From the haze up to the snow.
std::array<Corner, 5> Ridge::slope(s32 column, f32 shade) const
{
    const f32 radius = mountain_radius - 10 * layer * f32(number);
    // A top below the snow line pulls the line down to itself, so the snow shrinks to nothing
    // while the slope keeps its five corners, which mesh pairs up by index.
    const f32 top = height(column), snow_line = std::min(top, 0.19f + 0.03f * chance(column % columns, 9));
    const auto at = [&](f32 up) { return towards(light.sun_bearing + angle(column), up) * radius; };
    const Colour haze = air(light, unit(at(0))), rock = mix(colour, haze, number ? 0.25f : 0.4f) * shade;
    const Colour snow = mix(light.cloud, haze, 0.3f) * (shade - 0.05f);
    // Two corners share the snow line, one of rock and one of snow, so that the colours meet in a
    // sharp edge. The foot reaches slightly below the horizon and has the colour of the air there.
    return {{{at(-0.02f), haze}, {at(0.6f * snow_line), rock}, {at(snow_line), rock}, {at(snow_line), snow}, {at(top), snow}}};
}

// The slopes that face the sun are lighter.
Mesh Ridge::mesh() const
{
    Mesh mesh;
    for (s32 left = 0; left < columns; ++left) {
        // Ground that rises away from the sun faces it. The sine changes sign on the other side of
        // the sun, where bearings grow towards it. Both edges of a strip get the same shade, which
        // leaves a crease between strips.
        const f32 shade = 1 + std::clamp((height(left + 1) - height(left)) * std::sin(angle(left)) * 3, -0.08f, 0.08f);
        const auto low = slope(left, shade), high = slope(left + 1, shade);
        Rows rows;
        for (std::size_t i = 0; i < low.size(); ++i) rows.push_back({low[i], high[i]});
        mesh.loft(rows);
    }
    return mesh;
}

Mesh sky_of(const Track& track)
{
    constexpr s32 clouds = 11;
    const Daylight& light = daylight_of(track);
    const Country& country = country_of(track);
    Mesh sky = dome(light).add(sun(light));
    // The middles stay between 24 and 339 degrees from the sun's bearing, counted one way round,
    // so that no cloud is centred on the sun.
    for (s32 i = 0; i < clouds; ++i)
        sky.add(cloud(light, i, light.sun_bearing + full_turn * (f32(i) + 0.8f + 0.5f * chance(i)) / (clouds + 1)));
    // The far ridge is bluer with the zenith and nearly twice as tall, so that it shows above the
    // near one.
    const Ridge far{light, 0, country.mountain_height, light.on(mix(country.heights, light.zenith, 0.6f))};
    const Ridge near{light, 1, 0.55f * country.mountain_height, light.on(mix(country.heights, light.zenith, 0.3f))};
    return sky.add(far.mesh()).add(near.mesh());
}

}
