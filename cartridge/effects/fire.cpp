/*
 * Builds the fans and images of sparks, the soft puff, and the crossed quads of bursts and the
 * flash. Bursts and flash name the puff image instead of holding it, so the file that takes these
 * models needs an image of that name. A burst is one model for each step, going from fire to
 * smoke. Random numbers start from fixed seeds, so the same step gives the same result.
 */
#include "cartridge/effects/fire.h"

#include "cartridge/tracks/scenery/shapes.h"
#include "game/race/car_look/stand_in/bursts.h"

#include <cmath>
#include <random>

namespace cartridge {

constexpr u16 sparks_size = 32, puff_size = 32;

// From 0 to 1, and the same with every compiler.
static f32 draw(std::minstd_rand& random) { return f32(random() % 1024) / 1024; }

// Fans that cross each other and open backwards, so that some face every camera.
Model sparks_model()
{
    constexpr f32 length = 8, half_width = 2.5f;
    Mesh mesh;
    for (const f32 angle : {0.0f, pi / 3, 2 * pi / 3}) {
        // Each quad reaches to both sides of the axis, so three angles within half a turn cover
        // the circle. The image's left edge lies across the origin, and its right edge 8 behind
        // and 1 higher.
        const Vec3 aside = Vec3{std::cos(angle), std::sin(angle), 0} * half_width, back{0, 1, -length};
        constexpr f32 last = sparks_size - 1;
        mesh.quad({aside * -1, {}, 0, 0}, {back - aside, {}, last, 0}, {back + aside, {}, last, last}, {aside, {}, 0, last});
    }
    return {{.mesh = mesh, .see_through = true}};
}

// They start in the middle of the left edge.
Image sparks_image(s32 step)
{
    struct Streak {
        f32 slope, from, to;
    };
    std::minstd_rand random(u32(7919 * (step + 1)));
    std::vector<Streak> streaks;
    // Step 0 has 4 streaks within 10 pixels, step 1 has 6 within 20 and step 2 has 8 within 30.
    // From step 3 on there are 10 within 30, and just the seed differs.
    const f32 reach = f32(std::min(step + 1, 3)) / 3 * (sparks_size - 2);
    for (s32 i = 0; i < 4 + 2 * std::min(step, 3); ++i) {
        const f32 slope = draw(random) - 0.5f, to = reach * (0.4f + 0.6f * draw(random));
        streaks.push_back({slope, to * 0.55f, to});
    }
    const auto colour_at = [&](f32 x, f32 y) {
        y -= sparks_size / 2;
        f32 glow = 1.4f - std::hypot(x - 3, 1.6f * y) / 3;
        for (const auto& [slope, from, to] : streaks)
            if (x > from && x < to) glow = std::max(glow, 1.5f - 2.5f * std::abs(y - slope * x));
        Colour colour = mix(rgb(0xFFFFC0), rgb(0xFF9010), x / reach);
        colour.alpha = std::clamp(glow, 0.0f, 1.0f);
        return colour;
    };
    return paint(sparks_size, sparks_size, PixelFormat::Colour, PixelSize::Bits32, colour_at, 2);
}

// Soft at its edges, with folds.
static Image puff(PixelFormat format, PixelSize size, const Colour& colour)
{
    const auto colour_at = [&](f32 x, f32 y) {
        const f32 right = 2 * x / puff_size - 1, down = 2 * y / puff_size - 1;
        const f32 folds = noise(2 * right + 8, 2 * down + 8), edge = std::hypot(right, down) + 0.35f * folds;
        const f32 cover = std::clamp((1 - edge) / 0.75f, 0.0f, 1.0f);
        Colour shaded = colour * (0.75f + 0.25f * folds);
        shaded.alpha = cover * cover * (3 - 2 * cover);
        return shaded;
    };
    Image image = paint(puff_size, puff_size, format, size, colour_at, 2);
    image.flags = game::image_ends_in_s | game::image_ends_in_t;
    return image;
}

Image puff_image() { return puff(PixelFormat::IntensityAlpha, PixelSize::Bits16, {}); }
Image dust_image(const Colour& ground) { return puff(PixelFormat::Colour, PixelSize::Bits32, ground); }

// From fire to smoke, which one sees less and less of.
static Colour burning(f32 age)
{
    constexpr struct {
        f32 age;
        u32 colour;
        f32 alpha;
    } stages[] = {{0, 0xFFFFD8, 0.9f},      {0.12f, 0xFFE070, 0.9f}, {0.25f, 0xFF9828, 0.8f}, {0.4f, 0xC84818, 0.6f},
                  {0.55f, 0x584038, 0.45f}, {0.75f, 0x606060, 0.3f}, {1, 0x808080, 0}};
    // Starts at the second stage, so that next[-1] exists, and stops at the last. Age 0.3 lies
    // between 0.25 and 0.4, a third of the way from orange to dark red. Callers must keep the age
    // at 1 or less.
    const auto* next = std::begin(stages) + 1;
    while (next + 1 != std::end(stages) && next->age < age) ++next;
    const auto& [from, colour, alpha] = next[-1];
    return mix(rgb(colour, alpha), rgb(next->colour, next->alpha), (age - from) / (next->age - from));
}

// Seen from both sides.
static void add_puff(Mesh& mesh, const Vec3& middle, const Vec3& aside, const Vec3& up, const Colour& colour)
{
    constexpr f32 last = puff_size - 1;
    const Corner corners[] = {{middle - aside - up, colour, 0, last},
                              {middle + aside - up, colour, last, last},
                              {middle + aside + up, colour, last, 0},
                              {middle - aside + up, colour, 0, 0}};
    // The second quad takes the same corners backwards, so it faces the other way.
    mesh.quad(corners[0], corners[1], corners[2], corners[3]).quad(corners[3], corners[2], corners[1], corners[0]);
}

// Its puffs fly apart and rise. Each stands in three directions: a single one looks like a ribbon from its side.
Model burst_model(s32 step)
{
    constexpr s32 puffs = 9;
    // The root makes the puffs fly fast at first and then slow down. The 0.04 gives a spread of
    // 0.2 at step 0, where they would otherwise all share one middle.
    const f32 age = f32(step) / game::burst_steps, spread = std::sqrt(age + 0.04f);
    // The same seed for each step: a puff draws the same four numbers every time, and just the age
    // moves it on. A draw that depended on the step would make the puffs jump.
    std::minstd_rand random(1);
    Mesh mesh;
    for (s32 i = 0; i < puffs; ++i) {
        const f32 angle = 2.4f * f32(i), turn = pi * f32(i) / puffs, rise = draw(random);
        const f32 way = 4 * spread * (0.3f + 0.7f * draw(random)), size = 1.6f + 3.4f * spread * (0.7f + 0.6f * draw(random));
        const Vec3 middle =
            unit({std::cos(angle), 1.2f * rise, std::sin(angle)}) * way + Vec3{0, 0.6f * size + 6 * age * age, 0};
        const Vec3 aside = Vec3{std::cos(turn), 0, std::sin(turn)} * size, ahead{-aside.z, 0, aside.x}, up{0, size, 0};
        Colour colour = burning(std::min(age + 0.12f * draw(random), 1.0f));
        // The three quads of a puff show through each other, so each has less than the stage's
        // alpha: 0.54 at first instead of 0.9.
        colour.alpha *= 0.6f;
        add_puff(mesh, middle, aside, up, colour);
        add_puff(mesh, middle, ahead, up, colour);
        add_puff(mesh, middle, aside, ahead, colour);
    }
    return {{.mesh = mesh, .image = puff_image_name, .see_through = true}};
}

Model flash_model()
{
    constexpr f32 radius = 13;
    Mesh mesh;
    for (const f32 turn : {0.0f, pi / 3, 2 * pi / 3})
        add_puff(mesh, {}, Vec3{std::cos(turn), 0, std::sin(turn)} * radius, {0, radius, 0}, {});
    return {{.mesh = mesh, .image = puff_image_name, .see_through = true}};
}

}
