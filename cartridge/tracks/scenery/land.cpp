/*
 * Plans the ground around a track as heights on a grid. The constructor fills them once, with
 * hills that fade out towards the track, and nothing changes them afterwards. mesh draws the grid
 * with its colours, light and haze, while under finds the height of a place on the same triangles,
 * so that things stand on the ground that is seen. Heights below ground_level stay stored as the
 * depth of the sea, though its surface is drawn flat.
 */
#include "cartridge/tracks/scenery/land.h"

#include "cartridge/tracks/scenery/palette.h"
#include "cartridge/tracks/scenery/shapes.h"

#include <algorithm>
#include <cmath>

namespace cartridge {

// Must be even, so that the crossings with even numbers include both borders and each one left out
// has a neighbour on either side.
constexpr s32 cells = 40;
constexpr f32 reach = 2040;

// Lines lie close in the middle and wide at the rim: the first step from 0 is 65, the last goes
// from 1809 to 2040.
static const std::array<f32, cells + 1> grid = [] {
    std::array<f32, cells + 1> lines;
    for (s32 i = 0; f32 & line : lines) {
        const f32 part = 2 * f32(i++) / cells - 1;
        line = std::round(reach * part * (0.64f + 0.36f * part * part * part * part));
    }
    return lines;
}();

static f32 level_distance(const Vec3& a, const Vec3& b)
{
    return std::sqrt((a.x - b.x) * (a.x - b.x) + (a.z - b.z) * (a.z - b.z));
}

// A crossing that is left out gets the mean of its even neighbours: (3, 4) lies between (2, 4) and
// (4, 4), and (3, 3) between (2, 2) and (4, 4), on the diagonal that splits a cell. Even crossings
// keep their height, so the order of the loop doesn't matter.
Land::Land(const Track& track) : track(track)
{
    for (const f32 z : grid)
        for (const f32 x : grid) heights.push_back(planned_height({x, 0, z}));

    // So that what stands on a crossing that isn't drawn still stands on the ground.
    for (s32 row = 0; row <= cells; ++row)
        for (s32 column = 0; column <= cells; ++column)
            if (is_coarse(column, row))
                heights[std::size_t(row * (cells + 1) + column)] =
                    (height(column - column % 2, row - row % 2) + height(column + column % 2, row + row % 2)) / 2;
}

// Away from the track only every second line of the grid is drawn. Islands are too small for that.
bool Land::is_coarse(s32 column, s32 row) const
{
    constexpr f32 reach_of_details = 200;
    return track.region != Region::Sea &&
           distance_from_track({grid[std::size_t(column)], 0, grid[std::size_t(row)]}) > reach_of_details;
}

f32 Land::height(s32 column, s32 row) const
{
    return heights[std::size_t(std::clamp(row, 0, cells) * (cells + 1) + std::clamp(column, 0, cells))];
}

f32 Land::distance_from_track(const Vec3& place) const
{
    if (track.layout == Layout::Square) return std::max(std::abs(place.x), std::abs(place.z)) - track.half_side;
    // Each cut counts as a circle with its outer edge as radius, so the result is below 0 on the
    // track and never above reach.
    f32 distance = reach;
    for (const Cut& cut : track.course.cuts)
        distance = std::min(distance, level_distance(place, cut.centre) - cut.outer_edge());
    return distance;
}

f32 Land::planned_height(const Vec3& place) const
{
    constexpr f32 level_strip = 65;  // a cell wide, so that no slope reaches over the road
    constexpr f32 steepest = 0.4f, sea_depth = 45;
    const f32 hills = 0.75f * noise(place.x / 330 + 40, place.z / 330 + 40) + 0.25f * noise(place.x / 130, place.z / 130);
    const f32 away = distance_from_track(place), rise = country_of(track).hill_height * ease(level_strip, 480, away);
    if (track.region == Region::Sea) {
        const f32 open_sea = ease(1200, 1700, level_distance(place, {}));
        return ground_level - sea_depth + 1.6f * rise * ease(0.45f, 0.95f, hills) * (1 - open_sea);
    }
    if (track.layout == Layout::Square) return ground_level + rise * ease(0.25f, 0.8f, hills);

    // The land follows the road up and down, and stays below its lower edge.
    f32 weights = 0, sum = 0, highest = reach;
    for (const Cut& cut : track.course.cuts) {
        // The weight falls with the cube of the distance, so the nearest cuts decide. The added 1
        // prevents a division by 0 at a cut's own centre.
        const f32 distance = level_distance(place, cut.centre), weight = 1 / (1 + distance * distance * distance);
        const f32 below = cut.centre.y - cut.lift - std::abs(cut.right.y) * cut.outer_edge() + ground_level / 2;
        weights += weight, sum += weight * below;
        // A single cut is enough to hold the land down. With below at 22 and an outer edge of 40,
        // a place 165 away is 60 beyond the level strip and may rise to 46.
        highest = std::min(highest, below + steepest * std::max(distance - cut.outer_edge() - level_strip, 0.0f));
    }
    return std::min(sum / weights + rise * hills * hills * 1.5f, highest);
}

Vec3 Land::under(const Vec3& place) const
{
    const auto locate = [](f32 value) {
        // The search leaves out both borders, so a place beyond the grid still gets an outermost
        // cell, and line[1] exists.
        const auto line = std::upper_bound(grid.begin() + 1, grid.end() - 1, value) - 1;
        return std::pair(s32(line - grid.begin()), (value - line[0]) / (line[1] - line[0]));
    };
    const auto [column, across] = locate(place.x);
    const auto [row, along] = locate(place.z);
    const auto at = [&](s32 right, s32 ahead) { return std::max(height(column + right, row + ahead), ground_level); };
    const f32 side = across > along ? at(1, 0) : at(0, 1);  // a cell is two triangles
    // With 0.75 across, 0.25 along and heights of 10, 20 and 40 at (0, 0), (1, 0) and (1, 1), this
    // gives 10 + 7.5 + 5 = 22.5.
    const f32 y = at(0, 0) + std::max(across, along) * (side - at(0, 0)) + std::min(across, along) * (at(1, 1) - side);
    return {place.x, y, place.z};
}

Colour Land::colour_at(const Vec3& ground) const
{
    const Country& country = country_of(track);
    const Colour low = mix(country.meadow, country.field, ease(0.45f, 0.65f, noise(ground.x / 170 + 9, ground.z / 170)));
    const Colour dry = mix(low, country.heights, ease(0.3f, 0.9f, ground.y / country.hill_height));
    if (track.region != Region::Sea) return dry;
    if (ground.y > ground_level) return mix(rgb(0xF0DCA0), dry, ease(0, 16, ground.y));
    const Colour deep = mix(rgb(0x1868B8), rgb(0x2888D0), noise(ground.x / 150, ground.z / 150));
    return mix(deep, rgb(0x58D8D0), ease(-42, ground_level, ground.y));
}

// All tracks lie around the middle, so what is far from there is far from every camera.
Colour Land::in_haze(const Colour& colour, const Vec3& place) const
{
    const Daylight& light = daylight_of(track);
    return mix(colour, mix(light.horizon, light.zenith, 0.15f), 0.6f * ease(700, reach, level_distance(place, {})));
}

Mesh Land::mesh() const
{
    std::vector<std::vector<Corner>> rows(cells + 1);
    for (s32 row = 0; row <= cells; ++row)
        for (s32 column = 0; column <= cells; ++column) {
            constexpr f32 relief = 70;  // less than two cells, which makes slopes look steeper than they are
            const Vec3 ground{grid[std::size_t(column)], height(column, row), grid[std::size_t(row)]};
            const Vec3 slope{height(column - 1, row) - height(column + 1, row), relief,
                             height(column, row - 1) - height(column, row + 1)};
            // Below ground level the colour still comes from the true depth, but the light falls
            // as on a level surface.
            const Colour lit = daylight_of(track).on(colour_at(ground), ground.y > ground_level ? unit(slope) : Vec3{0, 1, 0});
            rows[std::size_t(row)].push_back({{ground.x, std::max(ground.y, ground_level), ground.z}, in_haze(lit, ground)});
        }

    // A crossing that is left out joins its neighbour, so the triangles between them vanish and leave no crack.
    for (u32 row = 0; row <= cells; ++row)
        for (u32 column = 0; column <= cells; ++column)
            if (is_coarse(s32(column), s32(row))) rows[row][column] = rows[row - row % 2][column - column % 2];
    return draped(Mesh().loft(rows), grass_texels_in_foot);
}

}
