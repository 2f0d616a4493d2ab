/*
 * Enlarges a picture fourfold each way. Colours are multiplied by their alpha, interpolated
 * between the coarse texels, and then the blurred contours are straightened in many small steps.
 * For pictures with details, each round ends by shrinking the result, comparing it with the coarse
 * picture and adding back what is missing. Last, texels are pushed towards the ends of their
 * coarse neighbours' range, which narrows the edges again.
 */
#include "enhancements/hires/upscaler.h"

#include <algorithm>
#include <cmath>

namespace dravik {

using Vantor::TexelColor;

// Three columns from column 6 of a picture 8 wide are 6, 7 and 7. The picture must not be empty,
// or width - 1 wraps round.
Picture Picture::cut(u32 left, u32 top, u32 wide, u32 high) const
{
    Picture part(wide, high);
    for (u32 y = 0; y < high; ++y)
        for (u32 x = 0; x < wide; ++x) part.at(x, y) = at(std::min(left + x, width - 1), std::min(top + y, height - 1));
    return part;
}

void Picture::paste(const Picture& part, u32 left, u32 top)
{
    for (u32 y = 0; y < part.height && top + y < height; ++y)
        for (u32 x = 0; x < part.width && left + x < width; ++x) at(left + x, top + y) = part.at(x, y);
}

// What a texel adds to the picture: its colour multiplied by its alpha, and the alpha.
using Light [[gnu::vector_size(16)]] = f32;

// One number for all channels, so that they share one contour direction.
static f32 sum(const Light& light) { return light[0] + light[1] + light[2] + light[3]; }

namespace {

struct Lights {
    static constexpr s32 factor = upscale_factor;

    s32 width, height;
    std::vector<Light> texels = std::vector<Light>(std::size_t(width) * std::size_t(height));

    // What lies outside is like the nearest edge.
    const Light& at(s32 x, s32 y) const
    {
        return texels[std::size_t(std::clamp(y, 0, height - 1) * width + std::clamp(x, 0, width - 1))];
    }

    void for_each(const auto& action)
    {
        for (s32 y = 0; y < height; ++y)
            for (s32 x = 0; x < width; ++x) action(texels[std::size_t(y * width + x)], x, y);
    }
};

// Of the four coarse texels around a fine one.
struct Neighbours {
    Light upper_left, upper_right, lower_left, lower_right;
    f32 right, down;  // how far from the first to the others

    Neighbours(const Lights& coarse, s32 x, s32 y)
    {
        // Centres of texels are matched, not corners: fine column 0 lies at coarse -0.375, so left
        // is -1, which at() clamps to 0, and right is 0.625. A cast without floor would make left
        // 0.
        const f32 column = (f32(x) + 0.5f) / Lights::factor - 0.5f, row = (f32(y) + 0.5f) / Lights::factor - 0.5f;
        const s32 left = s32(std::floor(column)), top = s32(std::floor(row));
        upper_left = coarse.at(left, top), upper_right = coarse.at(left + 1, top);
        lower_left = coarse.at(left, top + 1), lower_right = coarse.at(left + 1, top + 1);
        right = column - f32(left), down = row - f32(top);
    }

    Light between() const
    {
        return (upper_left * (1 - right) + upper_right * right) * (1 - down) +
               (lower_left * (1 - right) + lower_right * right) * down;
    }
    // Compares and chooses lane by lane, so the result may mix channels of both.
    static Light min(Light a, Light b) { return a < b ? a : b; }
    static Light max(Light a, Light b) { return a > b ? a : b; }
    Light lowest() const { return min(min(upper_left, upper_right), min(lower_left, lower_right)); }
    Light highest() const { return max(max(upper_left, upper_right), max(lower_left, lower_right)); }
};

}

static Light shrink(const Lights& fine, s32 x, s32 y)
{
    constexpr s32 factor = Lights::factor;
    Light total{};
    for (s32 i = 0; i < factor * factor; ++i) total += fine.at(x * factor + i % factor, y * factor + i / factor);
    return total / (factor * factor);
}

// Where a contour is bent, it moves towards the inside of the bend. So steps become slopes.
static void smooth_contours(Lights& fine)
{
    constexpr f32 speed = 0.25f, flat = 1e-5f;
    // Neighbours are read from this copy, or texels already moved would influence those after
    // them.
    const Lights before = fine;
    fine.for_each([&](Light& texel, s32 x, s32 y) {
        const auto near = [&](s32 right, s32 down) { return before.at(x + right, y + down); };
        const f32 dx = sum(near(1, 0) - near(-1, 0)), dy = sum(near(0, 1) - near(0, -1)), slope = dx * dx + dy * dy;
        // Flat places have no contour direction, and dividing by their slope would blow up.
        if (slope < flat) return;
        const Light xx = near(1, 0) + near(-1, 0) - 2 * texel, yy = near(0, 1) + near(0, -1) - 2 * texel;
        const Light twice_xy = (near(1, 1) + near(-1, -1) - near(1, -1) - near(-1, 1)) / 2;
        // The second derivative along the contour. At a straight upright edge dy and yy are 0, so
        // nothing moves. That dx and dy are twice the true slopes cancels out in the division.
        texel += (xx * (dy * dy) - twice_xy * (dx * dy) + yy * (dx * dx)) * (speed / slope);
    });
}

// Made small again, it is to be the coarse picture: thin lines keep their strength, and corners their place.
static void restore_details(Lights& fine, const Lights& coarse)
{
    // Taken for the whole picture before any fine texel changes.
    Lights lost = coarse;
    lost.for_each([&](Light& texel, s32 x, s32 y) { texel -= shrink(fine, x, y); });
    fine.for_each([&](Light& texel, s32 x, s32 y) {
        const Neighbours around(coarse, x, y);
        const Light restored = texel + Neighbours(lost, x, y).between();
        // The added difference can overshoot and leave halos, so the four coarse neighbours bound
        // it.
        texel = Neighbours::min(Neighbours::max(restored, around.lowest()), around.highest());
    });
}

static void sharpen_edges(Lights& fine, const Lights& coarse)
{
    // Keeps the division finite where all four neighbours are equal; step is then 0 and the texel
    // becomes low.
    constexpr Light no_step = {1e-6f, 1e-6f, 1e-6f, 1e-6f};
    fine.for_each([&](Light& texel, s32 x, s32 y) {
        const Neighbours around(coarse, x, y);
        const Light low = around.lowest(), step = around.highest() - low;
        const Light part = (texel - low) / Neighbours::max(step, no_step);
        // An S-shaped curve that keeps 0, 0.5 and 1 in place: a part of 0.25 becomes 0.0625 * 2.5,
        // about 0.156.
        texel = low + step * part * part * (3 - 2 * part);
    });
}

static Lights lights_of(const Picture& picture)
{
    Lights lights{s32(picture.width), s32(picture.height)};
    lights.for_each([&](Light& texel, s32 x, s32 y) {
        const TexelColor& color = picture.at(u32(x), u32(y));
        const f32 alpha = f32(color[3]) / 255;
        // The last lane becomes the alpha itself. Red 200 with alpha 128 gives 200 * 0.502 / 255,
        // about 0.394, and a clear texel lends its neighbours no colour.
        texel = Light{f32(color[0]), f32(color[1]), f32(color[2]), 255} * (alpha / 255);
    });
    return lights;
}

static Picture picture_of(Lights lights)
{
    Picture picture(u32(lights.width), u32(lights.height));
    lights.for_each([&](const Light& texel, s32 x, s32 y) {
        const auto byte = [](f32 value) { return u8(std::lround(std::clamp(value, 0.0f, 1.0f) * 255)); };
        // For a clear texel all lanes are 0, and this makes it come out as zeros instead of
        // dividing by zero.
        const f32 alpha = std::max(texel[3], 1e-6f);
        picture.at(u32(x), u32(y)) = {byte(texel[0] / alpha), byte(texel[1] / alpha), byte(texel[2] / alpha), byte(texel[3])};
    });
    return picture;
}

Picture upscale(const Picture& picture, Steps steps_are)
{
    // The details hold contours back, so without them one round is enough.
    const bool has_details = steps_are == Steps::Details;
    const int rounds = has_details ? 5 : 1, steps = has_details ? 6 : 60;
    const Lights coarse = lights_of(picture);
    Lights fine{coarse.width * Lights::factor, coarse.height * Lights::factor};
    fine.for_each([&](Light& texel, s32 x, s32 y) { texel = Neighbours(coarse, x, y).between(); });
    for (int round = 0; round < rounds; ++round) {
        for (int step = 0; step < steps; ++step) smooth_contours(fine);
        if (has_details) restore_details(fine, coarse);
    }
    sharpen_edges(fine, coarse);
    return picture_of(std::move(fine));
}

}
