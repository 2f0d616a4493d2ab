/*
 * Builds the meshes of a car from its style: the body at three distances, the bonnet seen by the
 * driver, the painted skin and the wreck. Most parts are made as a right half and mirrored. Light
 * is multiplied into the corners' colours, so a mesh may pass through in_daylight once, before or
 * after being moved as its user needs. The faces of nose and stern are built flat, looking towards
 * -z, and set on the ends without that light, which keeps their lamps bright.
 */
#include "cartridge/cars/bodies.h"

#include "cartridge/cars/frame.h"

#include <cmath>

namespace cartridge {

constexpr f32 layer = 1.0f / 16;  // the least by which one face can lie before another

// Parts that cross the middle start at x = 0, so that the two halves meet without a gap.
static Mesh both_sides(Mesh half) { return half.add(half, {}, mirrored); }

static Mesh block(const Vec3& low, const Vec3& high, const Finish& finish)
{
    return finished(Mesh().box(low, high, {}), finish);
}

// A car turns, so its light comes from straight above. Near the road it gets less.
static Mesh in_daylight(Mesh mesh)
{
    // One normal for each corner, in the order of the triangles; the loops below must visit the
    // corners in that same order, as the iterator simply advances.
    const std::vector<Vec3> normals = mesh.normals(0.75f);
    auto normal = normals.begin();
    for (Mesh::Triangle& corners : mesh.triangles) {
        for (Corner& corner : corners) {
            // A face looking up gets 1, an upright one 0.74 and one looking down 0.48. Below a
            // height of 0.875 the second factor drops too, to 0.7 at -1.
            const f32 sky = 0.74f + 0.26f * normal++->y, open = std::clamp(0.86f + 0.16f * corner.position.y, 0.0f, 1.0f);
            corner.colour = corner.colour * (sky * open);
        }
    }
    return mesh;
}

// Flat things on an end of the car, as who stands before it sees them.
static Mesh plate(f32 left, f32 right, f32 bottom, f32 top, const Finish& finish, f32 layers = 1)
{
    // A layer is a step outwards, towards -z. Two-layer chrome therefore shows in front of
    // one-layer soot.
    const auto at = [&](f32 x, f32 y) { return corner({x, y, -layers * layer}, finish); };
    return Mesh().quad(at(left, bottom), at(right, bottom), at(right, top), at(left, top));
}

// Its corners are the rounder the nearer the squareness is to 0.
static Mesh lamp(f32 x, f32 y, f32 half_width, f32 half_height, f32 squareness, Ramp ramp, Distance distance)
{
    const s32 sides = distance == Distance::Near ? 12 : distance == Distance::Middle ? 8 : 4;
    const auto rim = [&](s32 i) {
        // The half step puts corners on the diagonals, so that with four sides the lamp is an
        // upright rectangle instead of a standing diamond.
        const f32 angle = 2 * pi * (f32(i) + 0.5f) / f32(sides);
        // At a squareness of 0 this is the plain cosine or sine and the lamp an ellipse. At 0.8
        // the power is 0.2, which lifts 0.71 to 0.93, close to a box. The sign is put back
        // afterwards, since a fractional power of a negative number is not a number.
        const auto bulge = [&](f32 part) { return std::copysign(std::pow(std::abs(part), 1 - squareness), part); };
        return corner({x + half_width * bulge(std::cos(angle)), y + half_height * bulge(std::sin(angle)), -2 * layer},
                      {ramp, 0.9f});
    };
    Mesh mesh;
    // A fan around the middle. The last rim point is a full turn on from the first and closes it.
    for (s32 i = 0; i < sides; ++i) mesh.triangle(corner({x, y, -2 * layer}, {ramp}), rim(i), rim(i + 1));
    return mesh;
}

// Of the right side, from its outer edge inwards.
static Mesh lamps(Lamps kind, f32 edge, f32 y, Ramp ramp, Distance distance)
{
    // The middle lies half a width inside the edge, so the lamps of all kinds end exactly at it.
    // The twins leave a gap of 0.1 between them.
    switch (kind) {
    case Lamps::Slits: return lamp(edge - 0.75f, y, 0.75f, 0.15f, 0.8f, ramp, distance);
    case Lamps::Round: return lamp(edge - 0.42f, y, 0.42f, 0.33f, 0.1f, ramp, distance);
    case Lamps::TwinRound:
        return lamp(edge - 0.3f, y, 0.3f, 0.3f, 0, ramp, distance).add(lamp(edge - 1, y, 0.3f, 0.3f, 0, ramp, distance));
    case Lamps::Blocks: return lamp(edge - 0.55f, y, 0.55f, 0.27f, 0.75f, ramp, distance);
    }
    return {};
}

static Mesh half_face(const Style& style, Distance distance)
{
    const f32 edge = style.body.nose_width - 0.25f, y = style.body.nose - (style.lamps == Lamps::Slits ? 0.3f : 0.5f);
    Mesh face = lamps(style.lamps, edge, y, Ramp::Headlight, distance);
    // The dark intake ends 0.3 below the lamps' middle, or just under 0 if that is lower.
    face.add(plate(0, edge - 0.2f, nose_floor, std::min(y - 0.3f, -0.0625f), soot));
    if (style.lamps == Lamps::Slits) return face;

    // Behind twin lamps the grille runs on past their outer edge. Otherwise it stops at 1.25 from
    // the edge, short of round lamps, which reach 0.84 inwards, and of blocks, which reach 1.1.
    const f32 grille = style.lamps == Lamps::TwinRound ? edge + layer : edge - 1.25f;
    face.add(plate(0, grille, y - 0.32f, y + 0.32f, soot));
    if (distance == Distance::Far) return face;
    // The bars share the lamps' layer, so they end at 1.4 from the edge, where even the inner
    // twin, reaching 1.3, does not touch them.
    for (const f32 bar : {-0.16f, 0.09f})
        face.add(plate(0, std::min(grille, edge - 1.4f), y + bar, y + bar + layer, chrome, 2));
    return face;
}

static Mesh half_stern(const Style& style, Distance distance)
{
    constexpr f32 edge = 2.5f;
    // The bumper's top stays at least 0.45 below the lamps' middle, clear of the dark panel, which
    // reaches down 0.35 at most.
    const f32 y = style.body.tail - 0.58f, bumper = std::min(y - 0.45f, 0.25f);
    Mesh stern = lamps(style.lamps, edge, y, Ramp::TailLight, distance);
    const f32 panel = style.lamps == Lamps::Slits ? 0.25f : 0.35f;
    stern.add(plate(0, edge + 0.125f, y - panel, y + panel, soot));
    stern.add(plate(0, edge + 0.125f, tail_floor, bumper, plastic));
    stern.add(plate(0, 0.6f, bumper - 0.19f, bumper + 0.19f, {Ramp::Trim, 0.2f}, 2));
    if (distance != Distance::Near) return stern;

    const auto pipe = [&](f32 width, f32 height) {
        return lamp(1.75f, tail_floor + 0.125f, width, height, 0, Ramp::Trim, distance);
    };
    // The sooty disc is smaller and lies one layer further out than the rim, so the pipe looks
    // hollow.
    return stern.add(pipe(0.22f, 0.16f)).add(finished(pipe(0.14f, 0.1f), soot), {0, 0, -layer});
}

// A slab that rises towards the rear.
static Mesh half_blade(f32 half_span, const Vec3& front, f32 chord, f32 rise, const Finish& finish)
{
    Mesh blade;
    // A shear, not a turn: height grows by rise / chord for each unit backwards, so the rear edge
    // ends exactly rise higher and the length along z stays the chord.
    return blade.add(block({0, 0, -chord}, {half_span, 0.125f, 0}, finish), front,
                     {{1, 0, 0}, {0, 1, 0}, {0, -rise / chord, 1}});
}

static Mesh half_lip(const Style& style)
{
    // The lip starts a little inside the body, and its front edge comes out level with the tail.
    // The outermost rib has no height, which lets the lip run out flat.
    const f32 deck = style.body.tail - 0.125f;
    const auto rib = [&](f32 x, f32 height) {
        return std::vector<Corner>{{{x, deck, -6.75f}}, {{x, deck + height, -7}}, {{x, deck + 0.125f, -6}}};
    };
    return finished(Mesh().loft({rib(2.5f, 0), rib(2.3f, 0.55f), rib(0, 0.6f)}), third_paint);
}

static Mesh half_spoiler(const Style& style, Distance distance)
{
    const f32 deck = style.body.tail, y = deck + 0.8f;
    Mesh mesh = half_blade(2.75f, {0, y, -5.75f}, 1.25f, 0.2f, third_paint);
    if (distance == Distance::Far) return mesh;
    // The struts start below the deck and end at the blade's top, so neither end shows a gap.
    mesh.add(block({1.5f, deck - 0.1f, -6.5f}, {1.625f, y + 0.125f, -6}, plastic));
    return mesh.add(block({2.75f, y - 0.25f, -7.06f}, {2.84f, y + 0.5f, -5.69f}, first_paint));
}

static Mesh fin(const Style& style)
{
    // The foot is sunk 0.25 under the shoulder, whose height changes along the car. The first row
    // has no height, so it closes the fin's rear as a slope.
    const auto row = [&](f32 z, f32 height) {
        const f32 foot = shoulder_height(style, z) - 0.25f;
        return std::vector<Corner>{{{2.1f, foot, z}}, {{2.6f, foot + height, z}}, {{2.8f, foot, z}}};
    };
    return finished(Mesh().loft({row(-6.75f, 0), row(-7, 1.25f), row(-3.2f, 0.2f)}),
                    style.extras & PaintedRoof ? second_paint : third_paint);
}

static Mesh half_scoop(const Style& style)
{
    const f32 mouth = style.cabin.front + 2.5f, top = deck_height(style, mouth - 1) + 0.25f;
    // The negative rise tips the blade the other way: its front edge is the highest and opens the
    // mouth, which the dark block fills from a layer behind.
    Mesh scoop = half_blade(0.75f, {0, top - 0.125f, mouth}, 1.75f, -0.2f, first_paint);
    return scoop.add(block({0, top - 0.5f, mouth - 0.75f}, {0.69f, top - 0.125f, mouth - layer}, soot));
}

static Mesh half_roof_lamps(const Style& style, Distance distance)
{
    const f32 y = style.cabin.height, z = style.cabin.roof_front - 0.4f;
    Mesh bar = block({0, y - 0.1f, z - 0.3f}, {1.6f, y + 0.45f, z}, plastic);
    // The half turn swaps the sign of x as well as the direction, so lamps given at -0.4 and -1.15
    // land at 0.4 and 1.15 on the right half, looking forwards.
    for (const f32 x : {-0.4f, -1.15f})
        bar.add(lamp(x, y + 0.2f, 0.26f, 0.2f, 0.3f, Ramp::Headlight, distance), {0, 0, z}, turned(pi));
    return bar;
}

static Mesh seat(const Style& style)
{
    const Vec3 place{1.05f, style.body.belt, -0.7f};
    Mesh helmet;
    helmet.ball(place + Vec3{0, 0.6f, 0}, 0.48f, 8, {});
    return finished(helmet, second_paint).add(block({-0.55f, 0, -0.85f}, {0.55f, 0.7f, -0.55f}, plastic), place);
}

static Mesh mirror(const Style& style)
{
    const f32 z = style.cabin.front - 0.9f;
    const Vec3 place{std::min(style.cabin.half_width + 0.6f, 2.5f), shoulder_height(style, z) + 0.125f, z};
    // The glass lies a layer behind the housing and looks to the rear, towards the driver.
    return Mesh().add(
        block({0, 0, 0}, {0.69f, 0.31f, 0.19f}, first_paint).add(plate(0.125f, 0.63f, layer, 0.25f, {Ramp::Glass})), place);
}

// Who turns over in the air shows it: an engine, a tank, an exhaust and the axles.
static Mesh half_underside()
{
    // The parts reach 0.1 up into the floor, so that they do not seem to hover under it.
    const f32 top = floor_height + 0.1f;
    Mesh mesh = block({0, top - 0.4f, 2.2f}, {1.1f, top, 5.6f}, plastic);
    mesh.add(block({0, top - 0.35f, -3.6f}, {1.6f, top, -1.8f}, plastic));
    mesh.add(block({1.8f, top - 0.3f, -5.8f}, {2.05f, top, 2.6f}, chrome));
    for (const f32 z : {-half_wheelbase, half_wheelbase})
        mesh.add(block({0, top - 0.5f, z - 0.15f}, {half_track - 0.4f, top - 0.2f, z + 0.15f}, chrome));
    return mesh;
}

static Mesh half_fittings(const Style& style, Distance distance)
{
    // What alters the outline stays at every distance. Scoop, roof lamps and seats go when the car
    // is far, mirrors and underside as soon as it is not near.
    const auto& cabin = style.cabin;
    Mesh mesh;
    if (style.extras & Lip) mesh.add(half_lip(style));
    if (style.extras & Spoiler) mesh.add(half_spoiler(style, distance));
    if (style.extras & RoofSpoiler)
        mesh.add(
            half_blade(cabin.half_width - 0.1f, {0, cabin.height - 0.2f, cabin.roof_rear + 0.3f}, 0.9f, 0.25f, third_paint));
    if (style.extras & Fins) mesh.add(fin(style));
    if (distance == Distance::Far) return mesh;
    if (style.extras & Scoop) mesh.add(half_scoop(style));
    if (style.extras & RoofLamps) mesh.add(half_roof_lamps(style, distance));
    if (style.extras & OpenSeats) mesh.add(seat(style));
    if (distance == Distance::Near) mesh.add(mirror(style)).add(half_underside());
    return mesh;
}

static Mesh shell(const Style& style, Distance distance)
{
    // The stretch along z where the hull is left open, for seats or a load. A style with both
    // extras gets the seats' opening.
    const Stretch well = style.extras & OpenSeats ? Stretch{-1.5f, 1.5f}
                         : style.extras & LoadBed ? Stretch{-6.4f, -1.5f}
                                                  : Stretch{};
    return both_sides(half_hull(style, distance, whole_car, well).add(half_cabin(style, distance)));
}

Mesh car_body(const Style& style, Distance distance)
{
    // Shell and fittings are lit apart, so the normals of one have no part in those of the other.
    Mesh body = in_daylight(shell(style, distance)).add(in_daylight(both_sides(half_fittings(style, distance))));
    body.add(both_sides(half_face(style, distance)), {0, 0, nose_end}, turned(pi));
    return body.add(both_sides(half_stern(style, distance)), {0, 0, tail_end});
}

// The driver's eyes are at the same height in every car, so the bonnet comes to them.
Mesh car_bonnet(const Style& style)
{
    constexpr f32 dashboard = 1.5f, dashboard_height = 1.1f;
    Mesh half = half_hull(style, Distance::Near, {dashboard, nose_end}, {});
    if (style.extras & Scoop) half.add(half_scoop(style));
    // The bonnet is moved until the higher of two points on the deck, at 1.5 and at 4, stands at
    // the dashboard's height. A scoop does not count and rises above it.
    const f32 highest = std::max(deck_height(style, dashboard), deck_height(style, 4));
    // Daylight comes before the move, because it depends on the height above the road. The shade
    // added below grows forwards and inwards: 0.7 at z = 1.5 in the middle, full from z - x = 4.5.
    // It needs the right half alone, where x is the distance from the middle.
    half = in_daylight(half);

    // Seen from so near and so flat it needs more than daylight to look round.
    for (Mesh::Triangle& corners : half.triangles)
        for (Corner& corner : corners)
            corner.colour = corner.colour * (std::min(0.55f + 0.1f * (corner.position.z - corner.position.x), 1.0f));
    return Mesh().add(both_sides(half), {0, dashboard_height - highest, 0});
}

Mesh car_skin(const Style& style)
{
    constexpr f32 half_width = 3.2f, half_length = 7;
    Mesh skin;
    for (Mesh::Triangle corners : shell(style, Distance::Near).triangles) {
        // With the corners in this order the product points out of the car; the reverse order
        // would pick the undersides.
        const Vec3 outwards = unit(cross(corners[2].position - corners[0].position, corners[1].position - corners[0].position));
        // Keeps paint that faces the sky, up to about 72 degrees from level. The first corner
        // decides for the whole triangle.
        if (!is_painted(corners[0]) || outwards.y < 0.3f) continue;
        for (Corner& corner : corners) {
            // The skin is laid on from straight above. The half texel makes the image's edges, not
            // the centres of its outer texels, fall on x = -3.2 and 3.2 and on z = 7 and -7.
            corner.s = (corner.position.x / half_width + 1) * skin_width / 2 - 0.5f;
            corner.t = (1 - corner.position.z / half_length) * skin_length / 2 - 0.5f;
        }
        skin.triangles.push_back(corners);
    }
    return skin;
}

// It keeps a trace of its paint, and more of its floor. Having no wheels, it lies lower.
Mesh car_wreck()
{
    Mesh wreck = shell(styles[0], Distance::Middle);
    for (Mesh::Triangle& corners : wreck.triangles) {
        for (Corner& corner : corners) {
            auto& [x, y, z] = corner.position;
            // A wave between -1 and 1 that differs between left and right, so the wreck is not
            // symmetrical although its shell is.
            const f32 dent = std::sin(2.3f * x + 1.7f * z) * std::cos(1.1f * z - 1.9f * y);
            // The colour must come before the position, since y refers to the corner itself and
            // would already be lowered. Paint keeps 0.1 to 0.5 of its brightness, the floor 0.6 to
            // 1.
            corner.colour = corner.colour * ((y < floor_height + 0.1f ? 0.8f : 0.3f) + 0.2f * dent);
            // Heights shrink to between 0.65 and 0.91 measured from the floor, which itself comes
            // to lie at -1.1.
            corner.position = {x * (1 - 0.07f * dent), (y - floor_height) * (0.78f + 0.13f * dent) - 1.1f, z * 0.93f};
        }
    }
    // Lit last, so that the normals follow the dents and the lower position darkens the wreck.
    return in_daylight(wreck);
}

}
