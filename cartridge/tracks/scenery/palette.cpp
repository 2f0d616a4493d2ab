/*
 * Holds the colours of each time of day and each region, and bakes daylight into the corners of a
 * mesh. A colour is multiplied by the shade that is everywhere plus the sun's share, so a mesh
 * must be lit only once, after its parts have been turned to their final directions.
 */
#include "cartridge/tracks/scenery/palette.h"

#include <algorithm>
#include <cmath>

namespace cartridge {

Colour Daylight::on(const Colour& colour, const Vec3& normal) const
{
    constexpr f32 lift = 0.45f;  // a sun as low as the one that is seen would leave the road dark
    const Vec3 to_sun = unit(turned(sun_bearing).forward + Vec3{0, std::tan(sun_height + lift), 0});
    // The shade weakens as a surface turns from the sky: 1 facing up, 0.88 upright, 0.76 facing
    // down. The sun adds nothing to surfaces turned away from it.
    const f32 direct = std::max(dot(normal, to_sun), 0.0f), open_sky = 0.88f + 0.12f * normal.y;
    const auto lit = [&](f32 Colour::* part) { return colour.*part * (shade.*part * open_sky + sun.*part * direct); };
    return {lit(&Colour::red), lit(&Colour::green), lit(&Colour::blue)};
}

Mesh Daylight::on(Mesh mesh) const
{
    for (auto& [a, b, c] : mesh.triangles) {
        // The order of the corners decides which side is the outer one. All three get the same
        // normal, so a triangle is lit evenly.
        const Vec3 normal = unit(cross(c.position - a.position, b.position - a.position));
        for (Corner* const corner : {&a, &b, &c}) corner->colour = on(corner->colour, normal);
    }
    return mesh;
}

const Daylight& daylight_of(const Track& track)
{
    static constexpr Daylight day{
        rgb(0x2468D8), rgb(0xC4E0F4), rgb(0xFFFCE8), rgb(0xFFFFFF), 2.2f, 0.45f, rgb(0x70684C), rgb(0xACB4C4), 1};
    static constexpr Daylight evening{rgb(0x303C90), rgb(0xFFA878), rgb(0xFFD878), rgb(0xF8A8A0), 0.5f,
                                      0.17f,         rgb(0xA87030), rgb(0x8890B4), 0.8f};
    return track.light == Light::Day ? day : evening;
}

// The rows follow the values of Region, so a new region needs its row at the same position.
const Country& country_of(const Track& track)
{
    // clang-format off
    static constexpr Country countries[] = {
        // meadow       field          heights        verge          leaves         other leaves   paint          hills  mountains  firs  groves
        {rgb(0x5CA044), rgb(0x78B04C), rgb(0x4C8848), rgb(0x74BC4C), rgb(0x48983C), rgb(0xF0A8C0), rgb(0x2868D8), 40,    0.13f,     0,    40,  160, 34, 0},
        {rgb(0x78AC40), rgb(0xD8BC54), rgb(0x6C9C48), rgb(0x94BC48), rgb(0x60A038), rgb(0xE88C28), rgb(0xD84830), 130,   0.21f,     0.2f, 60,  220, 6,  6},
        {rgb(0x447C3C), rgb(0x6C8440), rgb(0x386848), rgb(0x689C44), rgb(0x2C7848), rgb(0x4C9040), rgb(0x388850), 110,   0.34f,     0.9f, 110, 520, 4,  0},
        {rgb(0xE4C080), rgb(0xD8A060), rgb(0xC06C44), rgb(0xE4C080), rgb(0x789C48), rgb(0x98A850), rgb(0x20A8B0), 190,   0.22f,     0,    30,  0,   6,  8},
        {rgb(0x68AC48), rgb(0x88B850), rgb(0x88907C), rgb(0x68AC48), rgb(0x389848), rgb(0x60AC40), rgb(0xE85830), 150,   0.07f,     0.3f, 36,  0,   5,  5},
    };
    // clang-format on
    return countries[std::size_t(track.region)];
}

}
