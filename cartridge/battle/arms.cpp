/*
 * Builds the models of weapons, items and shots from simple solids and stores them by name in the
 * ModelFile that the caller hands in. The helpers at the top turn outlines into meshes: upright,
 * lying along z, or standing across z. The functions after them join such meshes into one weapon,
 * sign or shot each, and pickup, flying and tracer make whole models with beacons, flames or
 * trails. add_arms is the way in: it goes through the items, picks builder and colour by the
 * weapon's kind, and ends with add_shots.
 */
#include "cartridge/battle/arms.h"

#include "cartridge/tracks/scenery/shapes.h"
#include "game/battle/looks.h"
#include "game/race/course/objects.h"

#include <cmath>

namespace cartridge {

using namespace game;

constexpr Colour steel = rgb(0xA8B0C0), iron = rgb(0x586070), soot = rgb(0x202430), chalk = rgb(0xF4F4FF);

// Each weapon is known by its colour, also from afar.
constexpr Colour weapon_colours[weapon_models] = {rgb(0xFF8420), rgb(0xFFDC30), rgb(0xA0E030), rgb(0xF83830),
                                                  rgb(0x30D8E8), rgb(0xFFB890), rgb(0xFF58C0), rgb(0xA878FF)};
constexpr Colour repair_colour = rgb(0x30E870), shield_sign_colour = rgb(0x4890FF);

std::string weapon_model_name(s32 kind) { return "weapon " + std::to_string(kind); }
// The number counts from first_item, not from zero of the item kinds; add_arms subtracts it before
// the call.
std::string item_model_name(s32 number) { return "item " + std::to_string(number); }

// From above and behind, where their drivers see them.
static Mesh lit(Mesh mesh) { return mesh.bake_light({0.45f, 0.8f, -0.4f}, 0.58f, 0.9f); }

// A ring gives a radius and a height, then a colour. An outline that starts and ends at radius 0
// is closed at both ends.
static Mesh upright(std::initializer_list<Ring> outline, s32 sides = 8) { return lathe(outline, sides); }

// Its outline runs from behind to the front.
static Mesh barrel(std::initializer_list<Ring> outline, s32 sides = 8)
{
    // Turns the lathe's upright axis into z. The third axis becomes -y, which keeps this a
    // rotation; with +y it would be a mirror image.
    return Mesh().add(lathe(outline, sides), {}, {{1, 0, 0}, {0, 0, 1}, {0, -1, 0}});
}

// Tips the front, which is +z, upwards for a positive angle: at 0.5, about 29 degrees, a point at
// z = 1 comes to y = 0.48 and z = 0.88.
static Mat3 raised(f32 angle)
{
    return {{1, 0, 0}, {0, std::cos(angle), -std::sin(angle)}, {0, std::sin(angle), std::cos(angle)}};
}
// Turns around z, the axis along which barrels lie. A quarter turn brings up to -x.
static Mat3 rolled(f32 angle)
{
    return {{std::cos(angle), std::sin(angle), 0}, {-std::sin(angle), std::cos(angle), 0}, {0, 0, 1}};
}

// Stands across z. Its outline runs counter-clockwise around the origin; its faces bulge towards their middles.
static Mesh plate(std::initializer_list<Vec2> outline, f32 half_depth, f32 bulge, const Colour& face, const Colour& edge)
{
    Mesh half;
    // Starts from the last point, so that the first edge closes the outline. Each edge makes a
    // triangle with the middle, so the whole outline has to be visible from the origin, as it is
    // for the cross and the shield.
    for (Vec2 from = *std::rbegin(outline); const Vec2& to : outline) {
        const Vec3 start{from.x, from.y, -half_depth}, end{to.x, to.y, -half_depth};
        half.triangle({{0, 0, -half_depth - bulge}, mix(face, chalk, 0.35f)}, {start, face}, {end, face});
        half.quad({end, edge}, {start, edge}, {{from.x, from.y, 0}, edge}, {{to.x, to.y, 0}, edge});
        from = to;
    }
    // The mesh so far ends at z = 0, and its mirror image adds the other half. A half depth of 0.3
    // with a bulge of 0.5 is thus 1.6 thick in the middle.
    return half.add(half, {}, {{1, 0, 0}, {0, 1, 0}, {0, 0, -1}});
}

static Mesh foot() { return Mesh().cone({0, -0.25f, 0}, 1, 0.55f, 0.7f, 8, iron); }

static Mesh with_fins(Mesh body, f32 tail, f32 span, const Colour& colour)
{
    // One flat board goes right through the body, so two of them, rolled by 45 degrees either way,
    // make four fins. For the missile it runs from z = -2 to -1.04.
    const Mesh fin = Mesh().box({-span, -0.07f, tail}, {span, 0.07f, tail + 0.8f * span}, colour);
    return body.add(fin, {}, rolled(full_turn / 8)).add(fin, {}, rolled(-full_turn / 8));
}

static Mesh missile()
{
    const Colour colour = weapon_colours[weapon::missile];
    return with_fins(barrel({{0, -2.2f, soot},
                             {0.35f, -2.2f, iron},
                             {0.5f, -1.8f, chalk},
                             {0.5f, 0.5f, colour},
                             {0.5f, 0.8f, chalk},
                             {0.5f, 1.3f, colour},
                             {0.35f, 2, colour},
                             {0, 2.5f}}),
                     -2, 1.2f, colour);
}

static Mesh rocket()
{
    const Colour colour = weapon_colours[weapon::rocket];
    return with_fins(barrel({{0, -1.6f, soot}, {0.3f, -1.6f, chalk}, {0.3f, 1, colour}, {0, 2}}, 6), -1.6f, 0.65f, colour);
}

static Mesh mine_body()
{
    const Colour colour = weapon_colours[weapon::mine];
    return upright({{0, 0, soot}, {2.2f, 0, iron}, {2.5f, 0.35f, colour}, {2.2f, 0.7f, iron}, {1.5f, 1, soot}, {0, 1}});
}

// Starts at height 1, where mine_body ends, so it sits on top without being moved.
static Mesh mine_light(const Colour& colour) { return upright({{0.9f, 1, colour}, {0.7f, 1.5f, colour}, {0, 1.75f}}); }

static Mesh cannon(const Colour& colour)
{
    const Mesh tube = barrel({{0.5f, 0.2f, iron},
                              {0.5f, 0.9f, iron},
                              {0.3f, 1, steel},
                              {0.3f, 2.6f, iron},
                              {0.5f, 2.7f, colour},
                              {0.5f, cannon_mouth.z, iron},
                              {0.3f, cannon_mouth.z, soot},
                              {0, 3}});
    const Mesh turret =
        upright({{0, 0.3f, iron}, {1.1f, 0.3f, iron}, {1.35f, 0.6f, colour}, {1, 1.5f, colour}, {0.5f, 1.6f, iron}, {0, 1.7f}});
    // The tube is built around its own axis and then lifted, so its end lies at cannon_mouth's
    // height and distance and follows if that changes.
    return foot().add(turret, {0, 0, -0.6f}).add(tube, {0, cannon_mouth.y, 0});
}

static Mesh machine_gun(const Colour& colour)
{
    Mesh gun = barrel({{0, -1.9f, iron}, {0.45f, -1.8f, colour}, {0.65f, -1.3f, colour}, {0.65f, 0.2f, iron}, {0, 0.3f}});
    // Five barrels in a circle of radius 0.35. Neighbours are 0.41 apart, more than the 0.32 that
    // a barrel is wide, so they do not touch. The disc added after the loop has radius 0.6 and
    // encloses them all.
    for (s32 i = 0; i < 5; ++i)
        gun.add(barrel({{0.16f, 0.2f, steel}, {0.16f, gun_mouth.z, soot}, {0, gun_mouth.z}}, 4),
                rolled(f32(i) * full_turn / 5).up * 0.35f);
    gun.add(barrel({{0, 2.1f, iron}, {0.6f, 2.1f, colour}, {0.6f, 2.4f, iron}, {0, 2.4f}}));
    return foot().add(gun, {0, gun_mouth.y, 0}).box({0.55f, 0.3f, -1.3f}, {1.4f, 1.2f, -0.2f}, iron);
}

static Mesh grenade_thrower(const Colour& colour)
{
    // The last ring lies behind the one before it, at 1.6 after 2.3, which makes the mouth hollow.
    const Mesh tube = barrel({{0, -1.3f, iron},
                              {0.7f, -1.2f, colour},
                              {1, -0.8f, colour},
                              {1, 0.3f, iron},
                              {0.6f, 0.5f, steel},
                              {0.6f, 1.8f, colour},
                              {0.8f, 2.3f, iron},
                              {0.6f, 2.3f, soot},
                              {0, 1.6f}});
    return foot().add(tube, {0, 1.2f, -0.3f}, raised(0.5f));
}

static Mesh mine_rack(const Colour& colour)
{
    Mesh rack = foot().add(mine_body(), {0, 0.35f, 0}, scaled(0.6f, 0.6f));
    // The half step puts the posts at the corners, at 45 degrees and every quarter turn from
    // there. They start at 1.4, just inside the mine, whose radius of 2.5 is 1.5 at this scale.
    for (s32 i = 0; i < 4; ++i)
        rack.add(Mesh().box({1.4f, 0.2f, -0.2f}, {1.7f, 1.6f, 0.2f}, colour), {}, turned((f32(i) + 0.5f) * full_turn / 4));
    return rack;
}

// The missile brings its own colour. The parameter is there because add_arms calls all weapons
// through one type of function pointer.
static Mesh missile_rail(const Colour&)
{
    return foot().box({-0.25f, 0.3f, -1.4f}, {0.25f, 0.7f, 1.4f}, iron).add(missile(), {0, 1.15f, 0});
}

// A plough with teeth, as wide as a car.
static Mesh ram(const Colour& colour)
{
    constexpr s32 teeth = 7;
    constexpr f32 width = 0.8f;
    Mesh plough = Mesh().box({-1.6f, 0.3f, -1.6f}, {1.6f, 0.8f, -0.7f}, iron);
    for (s32 i = 0; i < teeth; ++i) {
        // The number of teeth has to be odd for the middle one to be at x = 0. Here x goes from
        // -2.4 to 2.4, and z falls from 0.3 in the middle to -0.54 at the ends, which gives the
        // plough its wedge.
        const f32 x = f32(i - teeth / 2) * width, z = 0.3f - 0.35f * std::abs(x);
        plough.add(Mesh().box({-width / 2, 0, -0.6f}, {width / 2, 1.6f, 0}, i % 2 ? soot : colour), {x, 0, z}, raised(0.3f));
        if (i % 2 == 0) plough.add(barrel({{0.35f, -0.3f, chalk}, {0, 1.4f}}, 4), {x, 0.6f, z});
    }
    return plough;
}

static Mesh rocket_pod(const Colour& colour)
{
    Mesh pod =
        foot().box({-1.4f, 0.4f, -0.7f}, {1.4f, 1.3f, 0.5f}, iron).box({-1.45f, 0.35f, -0.3f}, {1.45f, 1.35f, 0.1f}, colour);
    // The rockets lie at half the height of the box, which goes from 0.4 to 1.3, and stick out at
    // both its ends.
    for (const f32 x : {-0.95f, 0.0f, 0.95f}) pod.add(rocket(), {x, 0.85f, 0});
    return pod;
}

static Mesh coil(const Colour& colour)
{
    Mesh mast = foot().cone({}, 0.3f, 0.2f, 2, 6, steel).ball({0, 2.1f, 0}, 0.55f, 8, chalk);
    // The first pair names its type because the compiler cannot deduce one from the bare braces of
    // the second. The wider disc is the lower one.
    for (const auto& [radius, height] : {std::pair(1.7f, 0.6f), {1.15f, 1.25f}})
        mast.add(
            upright(
                {{0, -0.1f, iron}, {radius - 0.3f, -0.2f, colour}, {radius, 0, colour}, {radius - 0.3f, 0.2f, iron}, {0, 0.1f}},
                10),
            {0, height, 0});
    return mast;
}

static Mesh repair_sign()
{
    constexpr f32 arm = 2.2f, half = 0.75f;
    return plate({{half, half},
                  {half, arm},
                  {-half, arm},
                  {-half, half},
                  {-arm, half},
                  {-arm, -half},
                  {-half, -half},
                  {-half, -arm},
                  {half, -arm},
                  {half, -half},
                  {arm, -half},
                  {arm, half}},
                 0.5f, 0, repair_colour, chalk);
}

static Mesh shield_sign()
{
    return plate(
        {{0, 2.3f}, {-1.9f, 1.7f}, {-1.9f, -0.2f}, {-1.2f, -1.5f}, {0, -2.4f}, {1.2f, -1.5f}, {1.9f, -0.2f}, {1.9f, 1.7f}},
        0.3f, 0.5f, shield_sign_colour, chalk);
}

// It has eyes on both sides, since it spins.
static Mesh ghost_sign()
{
    Mesh ghost = upright(
        {{0, -1.5f, steel}, {2, -2.1f, chalk}, {1.6f, -0.8f, chalk}, {1.55f, 0.8f, chalk}, {1.05f, 1.8f, chalk}, {0, 2.2f}},
        10);
    // The eyes' centres are about 1.41 from the axis, inside the body, and their radius of 0.35
    // lets them show through its surface.
    for (const f32 x : {-0.55f, 0.55f})
        for (const f32 z : {-1.3f, 1.3f}) ghost.add(Mesh().ball({}, 0.35f, 6, soot), {x, 0.65f, z}, scaled(1, 1.4f));
    return ghost;
}

// Over a ring and under a gem, both of which shine in its colour. From afar only those are seen.
static Model pickup(const Mesh& thing, const Colour& colour)
{
    constexpr f32 near_distance = 200;
    const Colour bright = mix(colour, chalk, 0.55f);
    Mesh beacon = upright({{4.8f, -3.4f, colour}, {4.6f, -2.8f, bright}, {4, -2.8f, colour}, {3.8f, -3.4f}}, 12);
    // Only the gem gets light, from the side, so that its faces differ; the ring keeps its plain
    // colours.
    beacon.add(upright({{0, 4.2f, colour}, {1.3f, 6.2f, bright}, {0, 7.4f}}, 4).bake_light({1, 0, 0}, 0.8f));
    // Up to near_distance the thing itself is drawn, and beyond it a plain cone of four sides in
    // its place. A braced list is evaluated from left to right, so the near mesh takes the beacon
    // before the cone joins it.
    return {{lit(thing).add(beacon), "", near_distance}, {beacon.cone({0, -1.5f, 0}, 2.2f, 1.6f, 3, 4, colour)}};
}

// Its flame is no part of what waits on a car.
static Model flying(const Mesh& body, f32 tail, f32 radius)
{
    // Its length and width follow from the radius: for the missile, with 0.5, it reaches from -5.7
    // to the tail at -2.2 and is widest, 0.65, at -3.2. It is added after the baking of light and
    // so stays bright.
    const Mesh flame = barrel(
        {{0, tail - 7 * radius, rgb(0xFF7018)}, {1.3f * radius, tail - 2 * radius, rgb(0xFFF0A0)}, {0.6f * radius, tail}}, 6);
    return {{lit(body).add(flame)}};
}

// It is behind its place, so that it never shows beyond what it hits.
static Model tracer(f32 radius, f32 length, const Colour& tail)
{
    // The rings have to advance towards the front, so a third of the length must exceed twice the
    // radius: 6.7 against 0.5 for the bullet, 4.7 against 1.2 for the shell.
    return {
        {barrel({{0, -length, tail}, {0.7f * radius, -length / 3, rgb(0xFFF0A0)}, {radius, -2 * radius, chalk}, {0, 0}}, 6)}};
}

static void add_shots(ModelFile& file)
{
    using namespace battle;
    const Colour green = weapon_colours[weapon::grenade];
    const auto add = [&](ShotModel number, const Model& model) { file.models[shot_names[number]] = model; };
    add(casing_model, {{lit(Mesh().box({-0.1f, -0.1f, -0.25f}, {0.1f, 0.1f, 0.25f}, rgb(0xFFC850)))}});
    add(bullet_model, tracer(0.25f, 20, rgb(0xFFC030)));
    add(shell_model, tracer(0.6f, 14, rgb(0xFF6010)));
    add(grenade_model, {{lit(barrel({{0, -1.1f, iron},
                                     {0.7f, -0.7f, green},
                                     {0.9f, -0.15f, soot},
                                     {0.9f, 0.15f, green},
                                     {0.7f, 0.7f, iron},
                                     {0, 1.1f}}))}});
    add(mine_model, {{lit(mine_body())}});
    add(mine_light_model, {{mine_light(chalk)}});
    // The tail given here has to be where the body's outline begins, -2.2 for the missile and -1.6
    // for the rocket, or the flame would come loose from it.
    add(missile_model, flying(missile(), -2.2f, 0.5f));
    add(rocket_model, flying(rocket(), -1.6f, 0.4f));
    // Body and light in one model, whereas the two models above keep them apart.
    file.models[planted_mine] = {{lit(mine_body()).add(mine_light(rgb(0xFFE0A0)))}};
}

void add_arms(ModelFile& file)
{
    // Indexed by the weapon's kind, as weapon_colours is, so both lists must keep the same order.
    constexpr Mesh (*weapons[weapon_models])(const Colour&) = {cannon,       machine_gun, grenade_thrower, mine_rack,
                                                               missile_rail, ram,         rocket_pod,      coil};
    const auto add_item = [&](s32 item, const Model& model) { file.models[item_model_name(item - first_item)] = model; };
    for (s32 item = first_item; item <= last_item; ++item) {
        // The items that are no weapons get their signs after the loop.
        if (!is_weapon(item)) continue;
        const s32 kind = weapon_of(item);
        const Mesh mesh = weapons[kind](weapon_colours[kind]);
        file.models[weapon_model_name(kind)] = {{lit(mesh)}};
        // The same mesh as on the car, but half as large again and lowered by 1.2, so that it
        // hovers between the ring and the gem: the cannon then reaches from about -1.6 to 1.35,
        // the ring ends at -2.8 and the gem begins at 4.2.
        add_item(item, pickup(Mesh().add(mesh, {0, -1.2f, 0}, scaled(1.5f, 1.5f)), weapon_colours[kind]));
    }
    add_item(item_repair, pickup(repair_sign(), repair_colour));
    add_item(item_shield, pickup(shield_sign(), shield_sign_colour));
    add_item(item_translucency, pickup(ghost_sign(), chalk));
    // The icons are the bare signs, without the ring and gem of the items.
    file.models[shield_icon] = {{lit(shield_sign())}};
    file.models[translucency_icon] = {{lit(ghost_sign())}};
    add_shots(file);
}

}
