#include "cartridge/models/images.h"

#include <algorithm>
#include <cmath>

namespace cartridge {

static u32 level(f32 part, u32 bits) { return u32(std::clamp(part, 0.0f, 1.0f) * f32((1 << bits) - 1) + 0.5f); }

u32 Colour::word() const { return level(red, 8) << 24 | level(green, 8) << 16 | level(blue, 8) << 8 | level(alpha, 8); }
u16 Colour::pixel() const { return u16(level(red, 5) << 11 | level(green, 5) << 6 | level(blue, 5) << 1 | level(alpha, 1)); }

Colour mix(const Colour& from, const Colour& to, f32 part)
{
    const auto between = [=](f32 a, f32 b) { return std::lerp(a, b, std::clamp(part, 0.0f, 1.0f)); };
    return {between(from.red, to.red), between(from.green, to.green), between(from.blue, to.blue),
            between(from.alpha, to.alpha)};
}

static Colour average(const Painter& colour_at, s32 x, s32 y, s32 samples_across)
{
    Colour mean;
    for (s32 i = 0; i < samples_across * samples_across; ++i) {
        const auto inside = [=](s32 sample) { return (f32(sample) + 0.5f) / f32(samples_across); };
        mean = mix(mean, colour_at(f32(x) + inside(i % samples_across), f32(y) + inside(i / samples_across)), 1 / f32(i + 1));
    }
    return mean;
}

static u32 encode(const Colour& colour, PixelFormat format, u32 bits)
{
    if (format == PixelFormat::Colour) return bits == 32 ? colour.word() : colour.pixel();
    if (format == PixelFormat::IntensityAlpha) return level(colour.red, bits / 2) << bits / 2 | level(colour.alpha, bits / 2);
    return level(colour.red, bits);
}

Image paint(u16 width, u16 height, PixelFormat format, PixelSize size, const Painter& colour_at, s32 samples_across)
{
    Image image{width, height, format, size, {}};
    const u32 bits = 4u << u32(size);
    u64 waiting = 0;
    for (u32 i = 0, waiting_bits = 0; i < u32(width * height); ++i) {
        waiting = waiting << bits | encode(average(colour_at, s32(i % width), s32(i / width), samples_across), format, bits);
        for (waiting_bits += bits; waiting_bits >= 8; waiting_bits -= 8)
            image.pixels.push_back(u8(waiting >> (waiting_bits - 8)));
    }
    return image;
}

}
