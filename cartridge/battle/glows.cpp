/*
 * Computes the see-through images and models of a battle from formulas and enters them in a model
 * file. A picture here is a function from a place to a colour, which square() samples into an
 * image; the two round things come from an outline that wrapped() turns about an axis. Models
 * refer to images by name, so the strings in the models and in add_glows must agree. The smoke
 * sheet names no image, since its pictures form a series.
 */
#include "cartridge/battle/glows.h"

#include "cartridge/battle/arms.h"
#include "cartridge/hud/images.h"
#include "cartridge/tracks/scenery/shapes.h"
#include "game/battle/looks.h"

#include <cmath>

namespace cartridge {

using namespace game;
using namespace battle;

constexpr u16 side = 32;  // of all their images
// The place of the last texel: a sheet reaching from 0 to 31 shows its image once, while steps of
// a whole side repeat it.
constexpr f32 last = side - 1;

std::string smoke_image_name(s32 step) { return "smoke " + std::to_string(step); }
std::string team_light_name(s32 team) { return "team light " + std::to_string(team); }

// The painter's places run from -1 to 1.
static Image square(const Painter& colour_at, u32 flags = image_ends_in_s | image_ends_in_t)
{
    Image image = paint(
        side, side, PixelFormat::Colour, PixelSize::Bits32,
        [&](f32 x, f32 y) { return colour_at(2 * x / side - 1, 2 * y / side - 1); }, 3);
    image.flags = flags;
    return image;
}

// Nothing at 0, white at 1.
static Colour fire(f32 heat)
{
    // The inner share reaches 1 at a heat of 0.5, giving yellow; the white sets in at 0.44 and is
    // complete at 0.84.
    Colour colour = mix(mix(rgb(0xFF5010), rgb(0xFFD040), 2 * heat), rgb(0xFFFFF0), 2.5f * heat - 1.1f);
    colour.alpha = ease(0, 0.3f, heat);
    return colour;
}

static Colour glare_at(f32 x, f32 y)
{
    // The absolute cosine of 3.5 angles has seven peaks in a turn and is 0 on both sides of the
    // jump from pi to -pi, so no seam shows. The cube narrows the peaks. The glow reaches 0.5
    // between rays and at most 0.95 along them, inside the image's edge.
    const f32 angle = std::atan2(y, x), rays = std::pow(std::abs(std::cos(3.5f * angle)), 3.0f);
    return fire(1 - std::hypot(x, y) / (0.5f + rays * (0.33f + 0.12f * std::sin(3 * angle))));
}

// It starts at the left edge.
static Colour flame_at(f32 x, f32 y)
{
    const f32 along = (x + 1) / 2;
    // The 0.05 keeps the divisor above 0 at the left edge, where the root is 0. The flame is
    // widest a little before its middle, and the first factor cools it to nothing at the right
    // edge.
    return fire((1 - along) * (1.2f - std::abs(y) / (0.05f + 0.75f * std::sqrt(along) * (1.4f - along))));
}

static Colour smoke_at(f32 x, f32 y, s32 step)
{
    // A step moves the noise by only 0.4, so successive pictures resemble each other and the smoke
    // seems to churn. Thin places count as lying further out, which makes the rim ragged.
    const f32 puffs = noise(2.5f * x + 8, 2.5f * y + 8 + 0.4f * f32(step));
    return rgb(0xC8C8D0, 0.5f * (0.4f + 0.6f * puffs) * ease(0.95f, 0.3f, std::hypot(x, y) + 0.25f * (1 - puffs)));
}

// A net of diamonds.
static Colour lattice_at(f32 x, f32 y)
{
    // The wire lies where |x| + |y| is 1, a diamond touching the middles of the image's edges.
    // Opposite edges match, so repeated images join into a net.
    const f32 wire = ease(0.3f, 0.03f, std::abs(std::abs(x) + std::abs(y) - 1));
    return mix(rgb(0x4890FF, 0.14f), rgb(0xC0E8FF, 0.5f), wire);
}

static Colour wave_at(f32, f32 y)
{
    const f32 crest = ease(0.95f, 0, std::abs(y));
    return mix(rgb(0x8850FF, 0), rgb(0xF0E0FF, 0.9f), crest * crest);
}

static Mesh sheet(const Vec3& middle, const Vec3& aside, const Vec3& up)
{
    return panel(middle - aside - up, middle + aside - up, up * 2, last, last);
}

// It leans away from the barrel's line.
static Model tongue(f32 angle)
{
    // The sheet's middle is also half its length, so its left edge, where the flame starts, lies
    // at the origin. The tip is 2.2 out and 3.8 ahead.
    const Vec3 outwards{std::cos(angle), std::sin(angle), 0}, across{-outwards.y, outwards.x, 0};
    const Vec3 half_length = outwards * 1.1f + Vec3{0, 0, 1.9f};
    return {{.mesh = sheet(half_length, half_length, across * 0.9f), .image = "flame", .see_through = true}};
}

// Turns an outline about y. Each sector shows the whole image across, and each row its part of it downwards.
static Mesh wrapped(const std::vector<Corner>& outline, s32 sectors)
{
    // A row has one corner more than there are sectors: the last lies on the first but carries on
    // counting in s, so the image does not run backwards across the final sector.
    std::vector<std::vector<Corner>> rows;
    for (const Corner& place : outline) {
        rows.emplace_back();
        for (s32 i = 0; i <= sectors; ++i) {
            const Vec3 spoke = turned(full_turn * f32(i) / f32(sectors)).right * place.position.x;
            rows.back().push_back({spoke + Vec3{0, place.position.y, 0}, {}, f32(i * side), place.t});
        }
    }
    return Mesh().loft(rows);
}

// Its poles lie on the axis about which it rolls.
static Model shield()
{
    constexpr f32 radius = 8.25f;
    constexpr s32 rows = 8;
    std::vector<Corner> outline;
    for (s32 row = 0; row <= rows; ++row) {
        const f32 angle = full_turn / 2 * f32(row) / rows;
        outline.push_back({{radius * std::sin(angle), 0.8f * radius * std::cos(angle), 0}, {}, 0, f32(row * side)});
    }
    // The matrix sends y to -x. The shield thus reaches 6.6 to the sides, but 8.25 upwards and
    // lengthwise.
    return {{Mesh().add(wrapped(outline, 2 * rows), {}, {{0, 1, 0}, {-1, 0, 0}, {0, 0, 1}}), "lattice"}};
}

// The game makes it up to thirty times as large, and as high.
static Model shock_wave()
{
    // The image's middle row, its brightest, falls on the outer foot of the ring at radius 4;
    // inwards and upwards the wave fades.
    return {
        {wrapped({{{2.5f, 0, 0}, {}, 0, 0}, {{4, 0.06f, 0}, {}, 0, last / 2}, {{3.9f, 0.45f, 0}, {}, 0, last}}, 28), "wave"}};
}

void add_glows(ModelFile& file)
{
    file.images[glare_image] = square(glare_at);
    file.images["flame"] = square(flame_at);
    // Without the flags for ending, the lattice repeats around the shield; the wave below repeats
    // in s alone.
    file.images["lattice"] = square(lattice_at, 0);
    file.images["wave"] = square(wave_at, image_ends_in_t);
    for (s32 step = 0; step < smoke_steps; ++step)
        file.images[smoke_image_name(step)] = square([=](f32 x, f32 y) { return smoke_at(x, y, step); });
    for (s32 team = 0; team < most_fighters; ++team)
        file.images[team_light_name(team)] =
            paint(4, 4, PixelFormat::Colour, PixelSize::Bits16, [=](f32, f32) { return player_colours[team]; });

    file.models[effect_names[0]] = {
        {.mesh = sheet({0, 0, 0.3f}, {1.7f, 0, 0}, {0, 1.7f, 0}), .image = glare_image, .see_through = true}};
    // The half puts the tongues on the diagonals: part 1 leans at 135 degrees, part 2 at 225.
    for (s32 part = 1; part < flash_parts; ++part) file.models[effect_names[part]] = tongue(full_turn * (f32(part) + 0.5f) / 4);
    file.models[effect_names[shield_model]] = shield();
    file.models[effect_names[smoke_model]] = {{.mesh = sheet({0, 0.2f, 0.9f}, {1, 0, 0}, {0, 1, 0}), .see_through = true}};
    file.models[shot_names[shock_wave_model]] = shock_wave();
}

}
