#include "cartridge/lettering/logo.h"

#include <cmath>

namespace cartridge {

constexpr f32 name_height = 97, slant = 0.21f;
constexpr f32 line_middle = 131;  // of the second line

bool is_within(std::initializer_list<Spot> corners, f32 x, f32 y)
{
    bool within = false;
    Spot from = corners.end()[-1];
    for (const Spot& to : corners) {
        if ((from.y > y) != (to.y > y) && x < from.x + (to.x - from.x) * (y - from.y) / (to.y - from.y)) within = !within;
        from = to;
    }
    return within;
}

// The letters stand upright here.
static bool is_in_first_word(f32 slanted_x, f32 y)
{
    if (y < 0 || y > name_height) return false;
    const f32 x = slanted_x + slant * y + 270;
    const auto in = [&](f32 left, std::initializer_list<Spot> corners) { return is_within(corners, x - left, y); };
    if (x < 104)
        return in(0, {{0, 0}, {70, 0}, {97, 27}, {97, 70}, {70, 97}, {0, 97}}) &&
               !in(0, {{25, 22}, {59, 22}, {72, 36}, {72, 61}, {59, 75}, {25, 75}});
    if (x < 210)
        return in(109,
                  {{0, 0}, {77, 0}, {96, 19}, {96, 48}, {79, 64}, {99, 97}, {70, 97}, {52, 68}, {25, 68}, {25, 97}, {0, 97}}) &&
               !in(109, {{25, 22}, {65, 22}, {71, 28}, {71, 40}, {65, 46}, {25, 46}});
    return (in(214, {{0, 97}, {41, 0}, {69, 0}, {110, 97}, {82, 97}, {75, 80}, {35, 80}, {28, 97}}) &&
            !in(214, {{55, 29}, {67, 60}, {43, 60}})) ||
           in(304, {{0, 0}, {28, 0}, {55, 68}, {82, 0}, {110, 0}, {69, 97}, {41, 97}}) ||
           in(424, {{0, 0}, {25, 0}, {25, 97}, {0, 97}}) ||
           in(463, {{0, 0}, {25, 0}, {25, 37}, {64, 0}, {98, 0}, {50, 46}, {100, 97}, {66, 97}, {25, 57}, {25, 97}, {0, 97}});
}

static bool is_on_stroke(std::initializer_list<Spot> points, f32 x, f32 y)
{
    for (const Spot* from = points.begin(); from + 1 != points.end(); ++from) {
        const Spot along{from[1].x - from->x, from[1].y - from->y}, aside{x - from->x, y - from->y};
        const f32 part =
            std::clamp((aside.x * along.x + aside.y * along.y) / (along.x * along.x + along.y * along.y), 0.0f, 1.0f);
        if (std::hypot(aside.x - part * along.x, aside.y - part * along.y) < 2.3f) return true;
    }
    return false;
}

static bool is_in_second_word(f32 slanted_x, f32 line_y)
{
    constexpr f32 step = 43.4f;
    const f32 from_start = slanted_x + slant * (line_y - line_middle) + 129, y = line_y - line_middle + 11;
    const f32 x = std::fmod(from_start, step) - 11;
    const auto on = [&](std::initializer_list<Spot> points) { return is_on_stroke(points, x, y); };
    if (from_start < 0 || y < -3 || y > 25) return false;
    switch (s32(from_start / step)) {
    case 0: return on({{0, 0}, {19, 0}, {0, 22}, {19, 22}});
    case 1: return on({{0, 22}, {10, 0}, {20, 22}}) || on({{4, 15}, {16, 15}});
    case 2: return on({{0, 22}, {0, 0}, {15, 0}, {19, 4}, {19, 9}, {15, 13}, {0, 13}}) || on({{12, 13}, {19, 22}});
    case 3: return on({{0, 22}, {0, 0}, {19, 22}, {19, 0}});
    case 4: return on({{19, 0}, {0, 0}, {0, 22}, {19, 22}}) || on({{0, 11}, {15, 11}});
    case 5: return on({{0, 0}, {13, 0}, {19, 6}, {19, 16}, {13, 22}, {0, 22}, {0, 0}});
    default: return false;
    }
}

Colour with_logo(const Colour& behind, f32 x, f32 y)
{
    if (is_in_first_word(x, y)) return mix(rgb(0xFFFFFF), rgb(0xFFC94D), (y - 20) / (name_height - 20));
    if (is_in_first_word(x - 5, y - 6)) return mix(behind, rgb(0x04040E), 0.85f);
    if (is_in_second_word(x, y)) return rgb(0xFFD9A0);

    // Road markings on either side, which fade outwards.
    const f32 aside = std::abs(x);
    const f32 marking = aside > 141 && aside < 215   ? 1
                        : aside > 223 && aside < 245 ? 0.6f
                        : aside > 252 && aside < 263 ? 0.3f
                                                     : 0;
    return std::abs(y - line_middle) < 2.5f ? mix(behind, rgb(0xFFA010), marking) : behind;
}

}
