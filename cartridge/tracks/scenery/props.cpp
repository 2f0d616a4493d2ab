/*
 * Builds the things that stand beside or over a track out of simple shapes. Groves, towers and
 * balloons are whole models, already lit and with coarser levels for greater distances. Pillars,
 * arches, stands and floodlights are bare meshes, which the caller places and lights. Outlines
 * given as rings of radius, height and colour become solids in lathe, while repeated parts, such
 * as the legs of an arch or the ends of a stand, are made once and then turned or mirrored.
 */
#include "cartridge/tracks/scenery/props.h"

#include "cartridge/tracks/scenery/palette.h"
#include "cartridge/tracks/scenery/shapes.h"
#include "cartridge/tracks/scenery/surfaces.h"

#include <cmath>

namespace cartridge {

constexpr f32 footing = -25;  // how far things reach into the ground, which may slope

// The coarser levels keep the outline and the colours. What they lack is first the firs' undersides, then tiers and trunks.
static Mesh tree(bool is_fir, const Colour& leaves, s32 level)
{
    const Colour bark = rgb(0x785030), dark = leaves * 0.7f, light = leaves * 1.15f;
    const Ring trunk[] = {{1.8f, footing, bark}, {1, 13}};
    const Ring fir[] = {{0, 9, dark},     {11, 7, leaves * 0.9f}, {4.5f, 20, dark}, {8.5f, 19, leaves},
                        {2.8f, 31, dark}, {5.5f, 30, light},      {0, 44}};
    const Ring crown[] = {{0, 9, dark}, {9, 12, leaves * 0.9f}, {12, 20, leaves}, {8.5f, 29, light}, {0, 33}};
    if (level == 0) return lathe(trunk, 3).add(is_fir ? lathe(fir, 6) : lathe(crown, 6));

    // The top of a fir stays at 44, and that of a crown within 1 of the 33 it has nearby, so the
    // outline barely changes with the level.
    const Ring far_fir[] = {{11, 4, leaves}, {0, 44}}, far_crown[] = {{0, 1, dark}, {14, 19, leaves}, {0, 34}};
    if (level > 1) return is_fir ? lathe(far_fir, 4) : lathe(far_crown, 5);

    // The spike runs up to 30 inside the leaves and serves as the trunk. The tiers are open cones,
    // so no triangles are spent on their undersides.
    const Ring spike[] = {{2.4f, footing, bark}, {0, 30}};
    const Ring tiers[][2] = {{{11.5f, 7, leaves * 0.9f}, {0, 29}}, {{9, 19, leaves}, {0, 37}}, {{6, 30, light}, {0, 44}}};
    Mesh mesh = lathe(spike, 3);
    if (!is_fir) return mesh.add(lathe(crown, 6));
    for (const auto& tier : tiers) mesh.add(lathe(tier, 5));
    return mesh;
}

static Mesh three_trees(const Track& track, s32 kind, s32 level)
{
    constexpr s32 trees = 3;
    const Country& country = country_of(track);
    Mesh mesh;
    for (s32 i = 0; i < trees; ++i) {
        // The number depends on kind and i, never on level, so every level shows the same three
        // trees. Kind 2 has the numbers 6, 7 and 8.
        const s32 number = kind * trees + i;
        const f32 size = 1.05f - 0.17f * f32(i);
        const bool is_fir = chance(number, 1) < country.firs;
        const Colour leaves = is_fir ? rgb(0x2C7848) : number % 4 == 1 ? country.other_leaves : country.leaves;
        const Mesh one = Mesh().add(tree(is_fir, leaves * (0.9f + 0.25f * chance(number, 2)), level), {}, turned(f32(number)));
        mesh.add(one, turned(f32(kind) + full_turn * f32(i) / trees).forward * 13, scaled(size, size));
    }
    // Light comes last, when each tree has been turned; the corners would otherwise be lit for
    // another direction.
    return daylight_of(track).on(mesh);
}

// They are so many that without the coarse ones they would have most of a picture's triangles.
Model grove(const Track& track, s32 kind)
{
    return {{three_trees(track, kind, 0), "", 150}, {three_trees(track, kind, 1), "", 430}, {three_trees(track, kind, 2)}};
}

// A storey of a high-rise. Its roof takes the colour of the walls from the corner of the image.
static Mesh storeys(f32 half, f32 low, f32 high, const Colour& colour)
{
    // Walls take window_side texels for 12 feet, and the sizes in high_rise are multiples of 12.
    // The lower part of kind 0 is 72 wide and runs from -36 to 108, which makes 6 such squares
    // across and 12 up.
    constexpr f32 texels_in_foot = window_side / 12.0f;
    Mesh mesh = chequers({half, high, half}, 2 * half, colour, colour);
    const Mesh side = panel({-half, low, -half}, {half, low, -half}, {0, high - low, 0}, 2 * half * texels_in_foot + 1,
                            (high - low) * texels_in_foot, colour);
    for (s32 i = 0; i < 4; ++i) mesh.add(side, {}, turned(f32(i) * full_turn / 4));
    return mesh;
}

static Mesh high_rise(s32 kind, bool in_detail)
{
    static constexpr Colour walls[] = {rgb(0xFFF4E0), rgb(0xC0D8F0), rgb(0xF0C0A0)};
    const Colour colour = walls[kind % 3];
    const f32 half = 36 - 6 * f32(kind), shoulder = 108 + 48 * f32(kind), top = shoulder + 36;
    Mesh mesh = storeys(half, -36, shoulder, colour).add(storeys(half - 6, shoulder, top, colour));
    if (!in_detail) return mesh;
    for (const auto& [width, y] : {std::pair(half + 1, 24.0f), {half + 1, shoulder}, {half - 5, top}})
        mesh.box({-width, y - 1, -width}, {width, y + 1.5f, width}, colour);
    return mesh.cone({0, top, 0}, 1, 0.2f, 30, 3, colour);
}

static Mesh round_tower(const Track& track, s32 sides)
{
    const Colour paint = country_of(track).paint, stone = rgb(0xD8C8A8), glass = rgb(0xFFF0A0);
    const Ring lighthouse[] = {{15, footing, chalk}, {12, 20, signal_red}, {11, 38, chalk}, {10, 56, signal_red},
                               {9, 74, soot},        {13, 77, soot},       {13, 80, steel}, {6, 80, glass},
                               {6, 90, signal_red},  {9, 90, signal_red},  {0, 100}};
    const Ring water_tower[] = {{8, footing, steel}, {4, 70, chalk},   {24, 86, paint},
                                {24, 100, chalk},    {14, 109, chalk}, {0, 112}};
    const Ring keep[] = {{17, footing, stone}, {14, 62, stone * 0.8f}, {19, 69, stone},         {19, 75, soot},
                         {19, 79, stone},      {19, 83, soot},         {23, 82, rgb(0xC85038)}, {0, 118}};
    switch (track.region) {
    case Region::Sea: return lathe(lighthouse, sides);
    case Region::Desert: return lathe(water_tower, sides);
    default: return lathe(keep, sides);
    }
}

// Both levels have the same outline and colours, so that nobody sees one take the other's place.
Model tower(const Track& track, s32 kind)
{
    constexpr f32 reach_of_details = 650;
    const bool in_city = track.region == Region::City;
    const Daylight& light = daylight_of(track);
    const auto level = [&](bool in_detail) {
        Mesh mesh = in_city ? high_rise(kind, in_detail) : round_tower(track, in_detail ? 14 : 8);
        const bool has_lit_windows = in_city && track.light == Light::Evening;
        // light.on would tint the walls with the evening's sun and shade, so towers with lit
        // windows get bake_light instead. The coarse level has the distance 0, as the last in its
        // list.
        return Detail{has_lit_windows ? mesh.bake_light(turned(light.sun_bearing).forward, 0.8f) : light.on(mesh),
                      in_city ? windows_name : "", in_detail ? reach_of_details : 0};
    };
    return {level(true), level(false)};
}

Model balloon(const Track& track, s32 kind)
{
    static constexpr Colour cloths[] = {signal_red, rgb(0x3080F0), signal_yellow};
    const Colour cloth = cloths[kind % 3], wicker = rgb(0x906030);
    const Ring basket[] = {{0, 0, wicker}, {3, 0, wicker}, {3.5f, 4, soot}, {0.5f, 4, soot}, {2, 9}};
    const Ring hull[] = {{0, 9, soot},    {4, 9, cloth},   {14, 22, chalk}, {20, 32, cloth},
                         {21, 42, chalk}, {17, 52, cloth}, {9, 58, cloth},  {0, 60}};
    const Ring far_basket[] = {{0, 0, wicker}, {4, 1, soot}, {0, 7}};
    const Daylight& light = daylight_of(track);
    // The coarse hull leaves out the first ring, which closes the underside, and has 7 sides
    // instead of 10.
    return {{light.on(lathe(basket, 4).add(lathe(hull, 10))), "", 500},
            {light.on(lathe(far_basket, 3).add(lathe(std::span(hull).subspan(1), 7)))}};
}

Mesh pillar(f32 height)
{
    // The outline rises steadily only if height is above 17, since the neck begins at 5 and ends
    // 12 below the top.
    const Ring outline[] = {
        {11, -1, concrete * 0.7f}, {11, 4, concrete}, {6, 5, concrete}, {5, height - 12, concrete}, {17, height}};
    return lathe(outline, 6);
}

constexpr f32 beam_low = 24, beam_high = 32, beam_half_depth = 2;

Mesh arch(f32 half_width, const Colour& paint)
{
    // The chequers lie flat by themselves. These axes set them upright with their face towards
    // negative z, the side from which cars reach the start.
    constexpr Mat3 upright{{1, 0, 0}, {0, 0, -1}, {0, 1, 0}};
    constexpr f32 leg = 5, tile = (beam_high - beam_low) / 2;
    // The half width is rounded up to whole tiles: 30 becomes 32 with tiles of 4, and the legs
    // then end at 37.
    const f32 half_beam = std::ceil(half_width / tile) * tile, outer = half_beam + leg;
    Mesh half = Mesh().add(chequers({half_beam, beam_half_depth, tile}, tile, chalk, soot), {0, beam_low + tile, 0}, upright);
    half.box({half_beam, -8, -3}, {outer, beam_high + 4, 3}, paint).box({half_beam - 1, -8, -4}, {outer + 1, 5, 4}, chalk);
    half.cone({half_beam + leg / 2, beam_high + 4, 0}, 0.4f, 0.3f, 14, 3, chalk);
    const Mesh pennant =
        Mesh().triangle({{0, 0, 0}, signal_yellow}, {{11, 2.5f, 0}, signal_yellow}, {{0, 6, 0}, signal_yellow});
    for (const Mat3& axes : {turned(0), Mat3{{1, 0, 0}, {0, 1, 0}, {0, 0, -1}}})
        half.add(pennant, {half_beam + leg / 2, beam_high + 12, 0}, axes);

    // A half has one leg and the chequers of one face; the half turn supplies the other leg and
    // the other face.
    Mesh mesh = Mesh(half).add(half, {}, turned(full_turn / 2));
    for (const f32 y : {beam_low - 1, beam_high}) mesh.box({-half_beam, y, -2.5f}, {half_beam, y + 1, 2.5f}, paint);
    return mesh.box({-25.5f, beam_low - 3.5f, -3}, {25.5f, beam_high + 3.5f, 3}, paint);
}

static Mesh on_both_sides(const Mesh& front) { return Mesh(front).add(front, {}, turned(full_turn / 2)); }

Mesh arch_sign()
{
    // The sign lies 0.5 in front of the arch's middle panel and 1.5 inside its edges, so the two
    // surfaces never coincide.
    constexpr f32 low = beam_low - 2;
    return on_both_sides(panel({-24, low, -3.5f}, {24, low, -3.5f}, {0, 12, 0}, sign_width, sign_height, rgb(0xFFE050)));
}

// Its posts take the colour of the paper from the corner of the image, and darken it.
Mesh poster(const Colour& paper)
{
    Mesh half = panel({-22, 7, -0.6f}, {22, 7, -0.6f}, {0, 11, 0}, sign_width, sign_height, paper);
    // Only one post is built; the half turn that makes the back of the poster also puts the second
    // post at the other end.
    return on_both_sides(half.box({22, footing, -0.6f}, {23, 18.5f, 0.6f}, steel * 0.6f));
}

Mesh floodlight()
{
    Mesh mesh = Mesh().cone({0, footing, 0}, 1.6f, 0.7f, 66 - footing, 4, steel).box({-9, 62, -1.5f}, {9, 72, 0}, steel * 0.6f);
    const Colour lamp = rgb(0xFFFCE0) * 3;  // bright in any light
    // Six lamps lie 0.5 in front of the board. Their colour is tripled because add_buildings
    // multiplies it by the daylight later.
    for (const f32 x : {-8.0f, -2.4f, 3.2f})
        for (const f32 y : {63.0f, 67.5f}) mesh.add(panel({x, y, -2}, {x + 4.8f, y, -2}, {0, 3.5f, 0}, 0, 0, lamp));
    return mesh;
}

constexpr f32 half_stand = stand_length / 2 - 2, first_row = 6, last_row = 26, stand_depth = 30;

Mesh stand(const Colour& paint)
{
    constexpr f32 eaves = 42;
    constexpr s32 awnings = 8;
    Mesh side = Mesh().box({half_stand - 1, first_row, 8}, {half_stand - 0.2f, eaves - 1, 9}, chalk);
    // The last corner repeats the first, which makes the quad a triangle: the end wall below the
    // sloping rows.
    side.quad({{half_stand, first_row, 0}, concrete}, {{half_stand, first_row, stand_depth}, concrete},
              {{half_stand, last_row, stand_depth}, concrete}, {{half_stand, first_row, 0}, concrete});
    Mesh mesh = Mesh(side).add(side, {}, mirrored);
    mesh.box({-half_stand, footing, -1}, {half_stand, first_row, stand_depth}, concrete);
    mesh.box({-half_stand, footing, stand_depth}, {half_stand, eaves - 1, stand_depth + 1}, concrete);
    Mesh roof;
    for (s32 i = 0; i < awnings; ++i) {
        const f32 width = 2 * half_stand / awnings, x = f32(i) * width - half_stand;
        roof.box({x, eaves - 2, 0}, {x + width, eaves + 1, stand_depth + 2}, i % 2 ? chalk : paint);
    }
    // A box end is known by its three corners having the same x. The two outer ends of the roof,
    // at half_stand, must stay, hence the limit.
    std::erase_if(roof.triangles, [](const Mesh::Triangle& corners) {  // those between two awnings
        const auto& [a, b, c] = corners;
        return a.position.x == b.position.x && a.position.x == c.position.x && std::abs(a.position.x) < half_stand - 1;
    });
    return mesh.add(roof);
}

// This sloping sheet is itself the rows: the stand has no surface of its own there. Both use the
// same numbers, so its edges meet the end walls and the back.
Mesh spectators()
{
    return panel({-half_stand, first_row, 0}, {half_stand, first_row, 0}, {0, last_row - first_row, stand_depth}, 128, 64);
}

}
