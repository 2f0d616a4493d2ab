// All of a car is drawn with one image, which has a row of shades for each finish. Its palette gives them their colours.
#pragma once

#include "cartridge/models/mesh.h"

namespace cartridge {

enum class Ramp : u8 { Trim, FirstPaint, SecondPaint, ThirdPaint, Glass, TailLight, Headlight, Count };

struct Finish {
    Ramp ramp;
    f32 shade = 0;  // 1 is its darkest
};
constexpr Finish chrome{Ramp::Trim, 0.1f}, plastic{Ramp::Trim, 0.82f}, soot{Ramp::Trim, 0.95f}, metal{Ramp::Trim, 0.4f};
constexpr Finish first_paint{Ramp::FirstPaint}, second_paint{Ramp::SecondPaint}, third_paint{Ramp::ThirdPaint};

Corner corner(const Vec3& position, const Finish& finish);
Mesh finished(Mesh mesh, const Finish& finish);
bool is_painted(const Corner& corner);

Image finish_image();
std::array<Colour, 256> unpainted_palette();

// From the brightest spot of a lamp to its rim.
using LampColours = std::array<Colour, 8>;
LampColours lamp_colours(const Colour& middle, const Colour& rim);

}
