#include "cartridge/tracks/scenery/road.h"

#include "cartridge/tracks/faces.h"
#include "cartridge/tracks/scenery/palette.h"
#include "cartridge/tracks/scenery/shapes.h"
#include "cartridge/tracks/scenery/surfaces.h"

#include <cmath>

namespace cartridge {

constexpr f32 asphalt_texels_in_foot = 2.5f;

namespace {

// One of the strips that run along a road, from where the one before it ends.
struct Band {
    Vec3 edge;
    Mesh Stretch::* mesh = nullptr;
    Colour inner{}, outer = inner;
    f32 inner_s = trim::plain, outer_s = inner_s;
};

// What changes from one cut to the next, where colours don't run into each other.
struct Markings {
    bool has_kerb, is_ramp, is_mown;
};

}

static Band striped(const Vec3& edge, f32 strip) { return {edge, &Stretch::trim, {}, {}, strip}; }

// From the middle of the road to its right. Markings are part of the surface: laid on top they would flicker far away.
static std::vector<Band> bands_of(const Track& track, const Land& land, const Cut& cut, const Markings& markings)
{
    constexpr f32 barrier_height = 3.5f, barrier_width = 1, deck_thickness = 4, bank_width = 26;
    const Country& country = country_of(track);
    const f32 edge = cut.width / 2, outer = cut.outer_edge();
    const Colour worn = asphalt * 0.86f;
    std::vector<Band> bands{
        {cut.centre},
        striped(cut.at(0.45f), trim::dashes),
        {cut.at(edge / 2), &Stretch::asphalt, asphalt, worn},
        {cut.at(edge - 4.4f), &Stretch::asphalt, worn, asphalt},
        {cut.at(edge - 3.5f), &Stretch::trim, chalk},
        markings.has_kerb ? striped(cut.at(edge), trim::kerb) : Band{cut.at(edge), &Stretch::asphalt, asphalt * 1.15f},
    };
    if (markings.is_ramp)
        for (Band& band : bands) band = striped(band.edge, trim::hazard);

    if (track.layout == Layout::Causeway) {
        bands.push_back({cut.at(edge, -deck_thickness), &Stretch::trim, country.paint});
        bands.push_back({cut.at(0, -deck_thickness), &Stretch::trim, concrete});
        return bands;
    }
    const Vec3 top = cut.at(outer + barrier_width);
    const Vec3 foot = land.under(cut.at(outer + bank_width + top.y - land.under(top).y)) - Vec3{0, 1, 0};
    const Colour verge = country.verge * (markings.is_mown ? 0.92f : 1);
    bands.insert(bands.end(), {{cut.at(outer), &Stretch::grass, verge, verge * 0.9f},
                               {cut.at(outer, barrier_height), &Stretch::trim, {}, {}, trim::barrier_foot, trim::barrier_top},
                               striped(cut.at(outer + barrier_width, barrier_height), trim::barrier_top),
                               {top, &Stretch::trim, {}, {}, trim::barrier_top, trim::barrier_foot},
                               {foot, &Stretch::grass, country.verge * 0.9f, land.colour_at(foot)}});
    return bands;
}

// Each cut is lit by itself, so that the light runs smoothly along the road.
static std::array<Corner, 2> across(const Track& track, const Cut& cut, std::span<const Band> bands, std::size_t i, f32 t)
{
    const Band& band = bands[i];
    const Vec3 start = bands[i - 1].edge, normal = unit(cross(cut.ahead, band.edge - start));
    const Daylight& light = daylight_of(track);
    return {
        {{start, light.on(band.inner, normal), band.inner_s, t}, {band.edge, light.on(band.outer, normal), band.outer_s, t}}};
}

Stretch stretch_of_road(const Track& track, const Land& land, s32 first_cut, s32 last_cut, bool is_coarse)
{
    constexpr f32 bend_with_kerbs = 1.0f / 800;
    const Course &course = track.course, back = reversed(course);
    Stretch stretch;
    const auto is_ramp = [&](s32 i) { return course[i].lift != course[i + 1].lift; };
    for (s32 i = first_cut, step; i < last_cut; i += step) {
        step = is_coarse && i + 1 < last_cut && !is_ramp(i) && !is_ramp(i + 1) ? 2 : 1;
        const s32 length = step * trim::length;
        const Markings markings{track.layout == Layout::Causeway || std::abs(course[i].bend) > bend_with_kerbs, is_ramp(i),
                                i % 2 == 1};
        // The left half is the right one of whoever comes the other way.
        for (const auto& [near, far, near_t] :
             {std::tuple(course[i], course[i + step], 0), {back[-i - step], back[-i], length}}) {
            const auto from = bands_of(track, land, near, markings), to = bands_of(track, land, far, markings);
            for (std::size_t band = 1; band < from.size(); ++band) {
                const auto [a, b] = across(track, near, from, band, f32(near_t));
                const auto [d, c] = across(track, far, to, band, f32(length - near_t));
                (stretch.*from[band].mesh).quad(a, b, c, d);
            }
        }
    }
    return {draped(stretch.asphalt, asphalt_texels_in_foot), stretch.trim, draped(stretch.grass, grass_texels_in_foot)};
}

// Each side of a square has a colour, by which players know where they are.
static Colour colour_of_side(s32 side)
{
    static constexpr Colour colours[] = {rgb(0xF05040), rgb(0x3890F0), rgb(0xFFC838), rgb(0x48C868)};
    return colours[side % 4];
}

// The tiles along a wall take on its colour.
static void tint_towards_wall(Mesh::Triangle& corners, f32 edge)
{
    const Vec3 tile = (corners[0].position + corners[1].position + corners[2].position) * (1.0f / 3);
    const bool along_x = std::abs(tile.z) > std::abs(tile.x);
    if (std::abs(along_x ? tile.z : tile.x) < edge - tile_size / 2) return;
    const s32 side = along_x ? (tile.z > 0 ? 0 : 2) : (tile.x > 0 ? 1 : 3);
    for (Corner& corner : corners) corner.colour = mix(corner.colour, colour_of_side(side), 0.45f);
}

// Ramps grow lighter towards their top, and walls darker towards their foot, so that the eye finds their edges.
static Mesh solid(const Mound& mound, const Colour& paint)
{
    Mesh mesh;
    for (const Face& face : faces_of(mound)) {
        const bool is_top = std::ranges::all_of(face.corners, [](const Vec3& corner) { return corner.y > 0; });
        const auto corner = [&](std::size_t i) {
            return Corner{face.corners[i], is_top ? mix(paint, chalk, 0.7f) : face.corners[i].y > 0 ? paint : paint * 0.62f};
        };
        for (std::size_t i = 2; i < face.corners.size(); ++i) mesh.triangle(corner(0), corner(i - 1), corner(i));
    }
    return mesh;
}

// A camera behind a car in a corner stands outside. From there floor and walls must go on, or the square seems to end in the air.
constexpr f32 beyond_wall = tile_size;

// It has no outer side and no upper one either, so that such a camera still sees the car.
static Mesh wall(f32 edge, const Colour& paint)
{
    constexpr f32 length = tile_size / 2, height = 12, top = height + 1.5f;
    const f32 end = edge + beyond_wall;
    Mesh mesh;
    for (f32 x = -end; x < end; x += length) {
        const auto rail = [&](f32 low, f32 high, const Colour& colour, f32 strip) {
            mesh.quad({{x, low, edge}, colour, strip, 0}, {{x + length, low, edge}, colour, strip, trim::length},
                      {{x + length, high, edge}, colour, strip, trim::length}, {{x, high, edge}, colour, strip, 0});
        };
        rail(0, 2.5f, {}, trim::hazard);
        rail(2.5f, height, std::fmod(x + end, 2 * length) < length ? paint : mix(paint, chalk, 0.75f), trim::plain);
        rail(height, top, chalk, trim::plain);
    }
    return mesh;
}

Stretch whole_square(const Track& track)
{
    const f32 edge = track.half_side;
    const Colour floor = mix(asphalt, rgb(0xA8B4C4), 0.4f);
    Mesh ground = chequers({edge + beyond_wall, 0, edge + beyond_wall}, tile_size / 2, floor, floor * 1.18f), walls;
    for (Mesh::Triangle& corners : ground.triangles) tint_towards_wall(corners, edge);
    ground.add(solid(track.mounds[0], country_of(track).paint));
    for (s32 side = 0; const Mound& mound : std::span(track.mounds).subspan(1))
        ground.add(solid(mound, colour_of_side(side++)));
    for (s32 side = 0; side < 4; ++side) walls.add(wall(edge, colour_of_side(side)), {}, turned(f32(side) * full_turn / 4));
    const Daylight& light = daylight_of(track);
    return {draped(light.on(ground), asphalt_texels_in_foot), light.on(walls), {}};
}

}
