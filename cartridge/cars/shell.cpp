/*
 * Builds half of a car's shell, from its middle out to one side, as a hull and a cabin. Each is a
 * row of cross-sections from rear to front, with the same number of points in every section, and
 * cover() lays quads between neighbours and asks a coat for their finish. Heights and widths are
 * lines through a few points of the style, which hull and cabin share so that they meet. Less
 * detail means fewer sections or points, taken from the same outlines.
 */
#include "cartridge/cars/shell.h"

#include "cartridge/cars/frame.h"

#include <cmath>
#include <numbers>
#include <numeric>

namespace cartridge {

using game::Vec2;

namespace {

// Its points run from below over the side to the middle of the top. A band lies between two of them.
using Section = std::vector<Vec3>;
using Coat = std::function<Finish(u32 section, u32 band, const Vec3& point)>;
using Kept = std::vector<u32>;  // the numbers of the sections or points that a level of detail has

// These numbers are also indices: a band begins at the point of its number in hull_section() or
// cabin_section(), and a cabin part at that section in half_cabin(). The coats compare them by
// order too, so a new point or section needs its name in the same place.
enum HullBand { Floor, InnerWall, ArchRoof, Sill, Flank, Waist, Shoulder, OuterDeck, Deck, DeckStripe, DeckMiddle };
enum CabinBand { SideWindow, Rail, Top, TopStripe, TopMiddle };
enum CabinPart { LowerRear, UpperRear, RearPillar, RearWindows, MiddlePillar, FrontWindows, UpperScreen, LowerScreen };

}

constexpr f32 hub_height = -0.1f, arch_radius = 1.35f;
constexpr f32 inner_wall = half_track - 0.6f, widest = half_track + 0.55f;
constexpr f32 stripe_outside = 0.875f, stripe_inside = 0.1875f;

// The height of a line through these points, which are sorted by x.
static f32 along(f32 x, std::initializer_list<Vec2> line)
{
    // Needs two points or more, no neighbours with the same x. Beyond either end the clamp holds
    // the height of the end point.
    const Vec2* to = line.begin() + 1;
    while (to + 1 != line.end() && to->x < x) ++to;
    return std::lerp(to[-1].y, to->y, std::clamp((x - to[-1].x) / (to->x - to[-1].x), 0.0f, 1.0f));
}

static Kept all_of(std::size_t count)
{
    Kept numbers(count);
    std::iota(numbers.begin(), numbers.end(), 0);
    return numbers;
}

// A face that spans several bands or sections has the finish of the last.
static Mesh cover(const std::vector<Section>& sections, const Kept& kept, const Kept& points, const Coat& coat)
{
    Mesh mesh;
    for (u32 band = 1; band < points.size(); ++band) {
        for (u32 i = 1; i < kept.size(); ++i) {
            const u32 low = points[band - 1], high = points[band];
            // Minus one, as band n lies between points n and n + 1. The finish is asked for at
            // each corner, so a coat may shade a face from one corner to the next.
            const auto at = [&](const Vec3& point) { return corner(point, coat(kept[i] - 1, high - 1, point)); };
            const Section &rear = sections[kept[i - 1]], &front = sections[kept[i]];
            mesh.quad(at(rear[low]), at(front[low]), at(front[high]), at(rear[high]));
        }
    }
    return mesh;
}

static f32 floor_at(f32 z)
{
    return along(
        z, {{tail_end, tail_floor}, {-5.8f, -0.45f}, {-3.2f, floor_height}, {3.2f, floor_height}, {nose_end, nose_floor}});
}

static f32 lower_edge(f32 z)
{
    const f32 from_hub = std::abs(std::abs(z) - half_wheelbase);
    // Outside the arches this is exactly floor_at(), which hull_section() relies on to tell
    // whether it is in one. The margin keeps the stations at an arch's ends, 1.35 from the hub, on
    // the floor despite rounding. Right over the hub the edge is at -0.1 + 1.35 = 1.25.
    if (from_hub > arch_radius - 0.01f) return floor_at(z);
    return hub_height + std::sqrt(arch_radius * arch_radius - from_hub * from_hub);
}

f32 shoulder_height(const Style& style, f32 z)
{
    const auto& [nose, fender, belt, tail, crown, nose_width] = style.body;
    // At least 1.55, to stay above the rear arch, whose top is at 1.25, even if belt and tail are
    // low. A fender has no such minimum.
    const f32 haunch = std::max({belt, tail, 1.55f});
    return along(z, {{tail_end, tail - 0.1f},
                     {-6.4f, tail},
                     {-5.2f, std::lerp(haunch, tail, 0.15f)},
                     {-3.8f, haunch},
                     {-1.5f, belt},
                     {1.5f, belt},
                     {3.8f, fender},
                     {4.9f, fender},
                     {5.8f, std::lerp(fender, nose, 0.3f)},
                     {6.6f, std::lerp(fender, nose, 0.7f)},
                     {nose_end, nose}});
}

f32 deck_height(const Style& style, f32 z)
{
    constexpr f32 usual_crown = 0.125f;
    const f32 front = style.cabin.front, crown = style.body.crown;
    // The crown is what the middle rises above the shoulder. It swells from the foot of the
    // windscreen to its full height 1.5 further on, then sinks to a quarter at the nose.
    return shoulder_height(style, z) + along(z, {{front, usual_crown}, {front + 1.5f, crown}, {nose_end, crown / 4}});
}

static f32 half_width(const Style& style, f32 z)
{
    const f32 nose = style.body.nose_width;
    return along(z, {{tail_end, widest - 0.35f},
                     {-6.4f, widest - 0.1f},
                     {-5.5f, widest},
                     {-3.5f, widest},
                     {-1.5f, widest - 0.15f},
                     {1.5f, widest - 0.15f},
                     {3.5f, widest},
                     {5.5f, widest},
                     {6.6f, std::lerp(widest, nose, 0.5f)},
                     {nose_end, nose}});
}

static Section hull_section(const Style& style, f32 z)
{
    const f32 side = half_width(style, z), low = lower_edge(z), high = shoulder_height(style, z), top = deck_height(style, z);
    const f32 wall = std::min(inner_wall, side - 0.25f);
    // Each height is at least the one below it, so that over a wheel the bands shrink to nothing
    // instead of folding over. With the arch at 1.25 and the shoulder at 1.55, the sill is at
    // 1.375, and waist and edge, which would be at 0.95 and 1.35, join it there.
    const f32 sill = low + (low > floor_at(z) ? 0.125f : 0.3125f), waist = std::max(sill, high - 0.6f),
              edge = std::max(waist, high - 0.2f);
    const f32 deck = std::min(inner_wall - 0.125f, side - 0.75f);
    return {
        {0, floor_at(z), z},
        {wall, floor_at(z), z},
        {wall, low, z},
        {side - (low > floor_at(z) ? 0 : 0.125f), low, z},
        {side, sill, z},
        {side, waist, z},
        {side - 0.15f, edge, z},
        {side - 0.55f, high, z},
        {deck, std::lerp(high, top, 0.4f), z},
        {stripe_outside, top, z},
        {stripe_inside, top, z},
        {0, top, z},
    };
}

static std::vector<f32> hull_stations(Distance distance)
{
    // From afar there are no wheel arches: 4.5 + 1.35 is where the front one ends, and the other
    // stations lie outside both.
    if (distance == Distance::Far) return {tail_end, -1.5f, 1.5f, half_wheelbase + arch_radius, nose_end};
    std::vector<f32> stations{tail_end, -1.5f, 1.5f, nose_end};
    if (distance == Distance::Near) stations.insert(stations.end(), {-6.4f, 6.6f});
    const s32 steps = distance == Distance::Near ? 6 : 3;
    // Equal steps of angle, not of length, make the arch an even polygon. An odd number of steps
    // has no station over the hub, so the middle distance's arch is flat on top, at about 1.07.
    for (const f32 hub : {-half_wheelbase, half_wheelbase})
        for (s32 i = 0; i <= steps; ++i)
            stations.push_back(hub + arch_radius * std::cos(std::numbers::pi_v<f32> * f32(i) / f32(steps)));
    std::ranges::sort(stations);
    return stations;
}

// Each is named after the band that begins at it.
static Kept hull_points(const Style& style, Distance distance)
{
    constexpr u32 top = DeckMiddle + 1;
    if (distance == Distance::Near) return all_of(top + 1);
    if (distance == Distance::Far) return {Floor, Sill, Waist, OuterDeck, top};
    if (style.extras & Stripes) return {Floor, Sill, Flank, Waist, OuterDeck, DeckStripe, DeckMiddle, top};
    return {Floor, Sill, Flank, Waist, OuterDeck, Deck, top};
}

Mesh half_hull(const Style& style, Distance distance, const Stretch& built, const Stretch& well)
{
    std::vector<Section> sections;
    // No section is added at the ends of the stretch: the hull ends at the last stations inside
    // it, and at least one must be there for the ends to be closed.
    for (const f32 z : hull_stations(distance))
        if (z >= built.from && z <= built.to) sections.push_back(hull_section(style, z));

    const Kept points = hull_points(style, distance);
    Mesh mesh = cover(sections, all_of(sections.size()), points, [&](u32 i, u32 band, const Vec3&) {
        // Further away one face runs from the middle of the floor to the foot of the sill and
        // counts as its last band, ArchRoof. This must come before the soot, which would claim it.
        if (band == (distance == Distance::Near ? Floor : ArchRoof)) return metal;
        if (band <= ArchRoof) return soot;
        if (band == Sill) return style.extras & PaintedSills ? third_paint : plastic;
        if (band >= Deck && well.holds((sections[i][0].z + sections[i + 1][0].z) / 2)) return plastic;
        return band == DeckStripe && style.extras & Stripes ? second_paint : first_paint;
    });

    // The ends are flat, so that lamps and grilles can lie on them.
    const auto close = [&](const Section& end, bool is_nose) {
        const Corner foot = corner(end[0], first_paint);
        const auto at = [&](u32 i) { return corner(end[points[i]], first_paint); };
        // A fan around the middle of the floor. The points below the sill are left out, as outside
        // an arch they lie on one line with it. The nose swaps two corners because it faces the
        // other way.
        for (u32 i = 0; i + 1 < points.size(); ++i)
            if (points[i] >= Sill) mesh.triangle(foot, at(i + is_nose), at(i + !is_nose));
    };
    close(sections.front(), false);
    close(sections.back(), true);
    return mesh;
}

// At a rise of 0 it lies just under the deck, at 1 it reaches the roof. The bow pushes its middle forwards.
static Section cabin_section(const Style& style, f32 z, f32 rise, f32 bow)
{
    const f32 foot = shoulder_height(style, z) - 0.1f, top = std::lerp(foot, style.cabin.height, rise);
    const f32 foot_width = std::min(style.cabin.half_width + 0.7f, widest - 0.6f);
    const f32 side = std::lerp(foot_width, style.cabin.half_width, rise);
    // At a rise of 0 the first two points coincide, so the side windows taper to nothing at both
    // ends of the cabin.
    return {
        {foot_width, foot, z},
        {side, std::max(foot, top - 0.28f), z},
        {side - 0.25f, top - 0.08f, z + bow / 4},
        {std::min(stripe_outside, side - 0.4f), top, z + bow * 0.9f},
        {stripe_inside, top, z + bow},
        {0, top, z + bow},
    };
}

Mesh half_cabin(const Style& style, Distance distance)
{
    const auto& [front, roof_front, windows_rear, roof_rear, rear, height, width] = style.cabin;
    const f32 pillar = std::lerp(windows_rear, roof_front, 0.4f), pillar_width = std::min(0.25f, (roof_front - pillar) / 4);
    // A negative bow rounds the rear backwards, by no more than an eighth of its length. With open
    // seats it curves forwards, like the windscreen.
    const f32 rear_bow = style.extras & OpenSeats ? 0.4f : -std::min(0.4f, (roof_rear - rear) / 8);
    const std::vector<Section> sections = {
        cabin_section(style, rear, 0, rear_bow),
        cabin_section(style, std::lerp(rear, roof_rear, 0.4f), 0.48f, rear_bow),
        cabin_section(style, roof_rear, 0.95f, rear_bow / 2),
        cabin_section(style, windows_rear, 0.97f, 0),
        cabin_section(style, pillar, 1, 0),
        cabin_section(style, pillar + pillar_width, 1, 0),
        cabin_section(style, roof_front, 0.95f, 0.25f),
        cabin_section(style, std::lerp(front, roof_front, 0.5f), 0.54f, 0.45f),
        cabin_section(style, front, 0, 0.6f),
    };

    const Finish roof = style.extras & PaintedRoof ? second_paint : first_paint;
    const bool is_far = distance == Distance::Far;
    // From afar the side windows become one face from section 3 to 6. It takes the finish of its
    // last part, FrontWindows, so the pillar between them vanishes under glass.
    const Kept kept =
        is_far ? Kept{LowerRear, UpperRear, RearPillar, RearWindows, UpperScreen, LowerScreen + 1} : all_of(sections.size());
    const bool is_plain = is_far || (distance == Distance::Middle && !(style.extras & Stripes));
    const Kept points = is_plain ? Kept{SideWindow, Rail, Top, TopMiddle + 1} : all_of(sections[0].size());
    return cover(sections, kept, points, [&](u32 part, u32 band, const Vec3& point) {
        // The higher, the more of the sky it mirrors.
        const Finish glass{Ramp::Glass, along(point.y, {{style.body.belt, 0.95f}, {style.cabin.height, 0.5f}})};
        if (band == SideWindow) return part <= RearPillar ? first_paint : part == MiddlePillar ? soot : glass;
        if (band == Rail) return roof;
        // Glass is decided before the stripes, which would otherwise run on over the windscreen
        // and the rear window.
        if (part == UpperRear || part >= UpperScreen || (part == LowerRear && style.extras & OpenSeats)) return glass;
        if (band == TopStripe && style.extras & Stripes) return second_paint;
        return part == LowerRear ? first_paint : roof;
    });
}

}
