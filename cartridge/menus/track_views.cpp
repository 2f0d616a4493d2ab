#include "cartridge/menus/track_views.h"

#include "cartridge/finer.h"
#include "cartridge/tracks/photograph.h"
#include "cartridge/tracks/scenery/palette.h"

#include <cmath>

namespace cartridge {

constexpr u16 width = 112, height = 56, empty_lines = 10;

// Where the road shows what is special about its track.
static Camera viewpoint(const Track& track)
{
    const auto from = [&](s32 cut, s32 cuts_ahead, f32 above) {
        const Vec3 target = track.course[cut + cuts_ahead].centre + Vec3{0, above / 2, 0};
        return Camera{track.course[cut].at(0, above), target, 1.4f};
    };
    if (track.layout == Layout::Causeway) return from(72, 8, 40);
    if (track.layout == Layout::Square) return track.region == Region::City ? from(56, 20, 60) : from(26, 24, 50);
    const bool by_day = track.light == Light::Day;  // in the evening, towards the sun
    switch (track.region) {
    case Region::City: return from(by_day ? 116 : 10, 6, 25);
    case Region::Farmland: return from(by_day ? 61 : 12, 6, 25);
    default: return from(by_day ? 80 : 12, 6, 25);
    }
}

static Image framed(const Painter& inside, const Colour& frame, u16 texels, PixelSize size)
{
    const auto colour_at = [&](f32 column, f32 line) {
        const f32 x = column / f32(texels), y = line / f32(texels) - empty_lines;
        if (y < 0) return Colour{.alpha = 0};
        return x < 1 || y < 1 || x > width - 1 || y > height - 1 ? frame : inside(x, y);
    };
    return paint(width * texels, (empty_lines + height) * texels, PixelFormat::Colour, size, colour_at, 2);
}

static Image picture(const Track& track, u16 texels, PixelSize size)
{
    const s32 pixels = 2 * texels;  // for each of the console's
    const Photograph photograph(scenery_of(track), viewpoint(track), width * pixels, height * pixels);
    const auto inside = [&](f32 x, f32 y) { return photograph.at(s32(x * f32(pixels)), s32(y * f32(pixels))); };
    return framed(inside, rgb(0xC8C0E0), texels, size);
}

Image picture_of(const Track& track) { return picture(track, 1, PixelSize::Bits16); }
Image finer_picture_of(const Track& track) { return picture(track, finer_texels, PixelSize::Bits32); }

Image fog_over_picture()
{
    return framed([](f32, f32) { return Colour(); }, Colour{.alpha = 0}, 1, PixelSize::Bits16);
}

Mesh model_of_square(const Track& track)
{
    constexpr f32 half = 45, steepness = 3;
    const f32 scale = half / track.half_side;
    Mesh mesh;
    mesh.box({-half, -4, -half}, {half, 0, half}, concrete);
    for (const Mound& mound : track.mounds) {
        const Vec3 corner = Vec3{mound.width / 2, steepness * mound.right_height, mound.length / 2} * scale;
        mesh.add(Mesh().box({-corner.x, 0, -corner.z}, corner, country_of(track).paint), Vec3{mound.x, 0, mound.z} * scale,
                 turned(mound.heading));
    }
    return mesh.bake_light(unit({1, 3, -1}), 0.4f);
}

}
