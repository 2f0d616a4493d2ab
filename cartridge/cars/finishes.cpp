/*
 * Turns a finish, which is a ramp and a shade on it, into a place in the one image of a car.
 * corner() aims a point's texture coordinates at the rows of its ramp, finish_image() fills those
 * rows with palette numbers, and unpainted_palette() puts colours behind them. They agree only
 * while the ramps table has the order of the Ramp enum, whose values index it.
 */
#include "cartridge/cars/finishes.h"

#include "game/race/car_look/paint.h"

namespace cartridge {

using game::CarPalette;
using game::shades;

constexpr u16 rows_of_a_ramp = 4;  // so that smoothing never reaches into the next

// Where each ramp begins in the palette, and how many places it has there.
constexpr struct {
    u32 offset, places;
} ramps[] = {
    {offsetof(CarPalette, trim), shades},     {offsetof(CarPalette, paint[0]), shades},
    {offsetof(CarPalette, paint[1]), shades}, {offsetof(CarPalette, paint[2]), shades},
    {offsetof(CarPalette, details), shades},  {offsetof(CarPalette, tail_lights), 8},
    {offsetof(CarPalette, headlights), 8},
};

static u32 first_place(Ramp ramp) { return ramps[u8(ramp)].offset / sizeof(u16); }

Corner corner(const Vec3& position, const Finish& finish)
{
    // Aims at the middle of the four rows: the third paint, ramp 3, lies at 3.5 * 4 = 14, which
    // is_painted() cuts back to 3. A shade of 1 stops one and a half columns before the edge.
    return {position, {}, 0.5f + finish.shade * (shades - 2), (f32(finish.ramp) + 0.5f) * rows_of_a_ramp};
}

Mesh finished(Mesh mesh, const Finish& finish)
{
    for (Mesh::Triangle& corners : mesh.triangles)
        for (Corner& old : corners) old = corner(old.position, finish);
    return mesh;
}

bool is_painted(const Corner& corner)
{
    const Ramp ramp = Ramp(corner.t / rows_of_a_ramp);
    return ramp >= Ramp::FirstPaint && ramp <= Ramp::ThirdPaint;
}

Image finish_image()
{
    Image image{shades, rows_of_a_ramp * u8(Ramp::Count), PixelFormat::Palette, PixelSize::Bits8, {}};
    image.flags = game::image_ends_in_s | game::image_ends_in_t;
    for (u32 y = 0; y < image.height; ++y) {
        const u32 ramp = y / rows_of_a_ramp;
        // The 8 places of a lamp are stretched over the full width, so a shade means the same
        // share of a short ramp as of a long one.
        for (u32 x = 0; x < shades; ++x) image.pixels.push_back(u8(first_place(Ramp(ramp)) + x * ramps[ramp].places / shades));
    }
    return image;
}

LampColours lamp_colours(const Colour& middle, const Colour& rim)
{
    LampColours colours;
    for (u32 i = 0; i < colours.size(); ++i) colours[i] = mix(middle, rim, f32(i) / (colours.size() - 1));
    return colours;
}

// The game fills in the paints and the tail lights.
std::array<Colour, 256> unpainted_palette()
{
    std::array<Colour, 256> palette;
    palette.fill(rgb(0));
    for (u32 i = 0; i < shades; ++i) {
        const f32 shade = f32(i) / (shades - 1);
        palette[first_place(Ramp::Trim) + i] = mix(rgb(0xFFFFFF), rgb(0), shade);
        palette[first_place(Ramp::Glass) + i] = mix(rgb(0x88B0D0), rgb(0x081018), shade);
    }
    std::ranges::copy(lamp_colours(rgb(0xD02820), rgb(0x701010)), &palette[first_place(Ramp::TailLight)]);
    std::ranges::copy(lamp_colours(rgb(0xF8F8F8), rgb(0x98B0C8)), &palette[first_place(Ramp::Headlight)]);
    return palette;
}

}
