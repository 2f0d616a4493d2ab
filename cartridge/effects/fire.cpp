#include "cartridge/effects/fire.h"

#include "game/race/car_look/stand_in/bursts.h"

#include <cmath>
#include <random>

namespace cartridge {

constexpr u16 sparks_size = 32;

// From 0 to 1, and the same with every compiler.
static f32 draw(std::minstd_rand& random) { return f32(random() % 1024) / 1024; }

// Fans that cross each other and open backwards, so that some face every camera.
Model sparks_model()
{
    constexpr f32 length = 8, half_width = 2.5f;
    Mesh mesh;
    for (const f32 angle : {0.0f, pi / 3, 2 * pi / 3}) {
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

// Its balls fly apart and rise. They swell as fire, and shrink as smoke.
Model burst_model(s32 step)
{
    constexpr u32 heats[] = {0xFFFFE0, 0xFFF070, 0xFFC028, 0xFF8818, 0xE04810,
                             0x803020, 0x484040, 0x585858, 0x707070, 0x808080};
    constexpr f32 sizes[game::burst_steps] = {0.5f, 0.8f, 1, 1.05f, 1, 0.85f, 0.6f, 0.3f};
    const f32 age = f32(step + 1) / game::burst_steps;

    std::minstd_rand random(1);
    Mesh mesh;
    for (s32 i = 0; i < 12; ++i) {
        const f32 angle = 2.4f * f32(i), rise = draw(random), radius = sizes[step] * (1.8f + 1.6f * draw(random));
        const Vec3 direction = unit({std::cos(angle), 1.6f * rise, std::sin(angle)});
        const Vec3 centre = direction * (6.5f * std::sqrt(age) * (0.5f + 0.5f * draw(random))) + Vec3{0, 5 * age * age, 0};
        Mesh ball = Mesh().ball({}, radius, 10, {});
        for (Mesh::Triangle& corners : ball.triangles)
            for (Corner& corner : corners)
                corner.colour = mix(rgb(heats[step + i % 2]), rgb(heats[step + i % 2 + 1]), 0.5f - corner.position.y / radius);
        mesh.add(ball, centre);
    }
    return {{mesh}};
}

Model flash_model() { return {{.mesh = Mesh().ball({}, 9, 20, {}), .see_through = true}}; }

}
