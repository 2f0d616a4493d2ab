// The picture with which the game greets: a road into the sunset.

#include "cartridge/images.h"
#include "cartridge/letters.h"
#include "game/frontend/screens.h"
#include "game/menus/help_texts.h"
#include "game/text/elements.h"

#include <algorithm>
#include <cmath>
#include <string_view>

namespace cartridge {

using namespace game;

constexpr s32 width = 320, height = 220, horizon = 130;
constexpr std::string_view name = "DRAVIK";
constexpr s32 name_scale = 7, name_x = (width - s32(name.size()) * letter_width * name_scale) / 2, name_y = 10;

namespace {

struct Colour {
    f64 red, green, blue;  // 0 to 1
};

}

static Colour mix(const Colour& a, const Colour& b, f64 part)
{
    return {std::lerp(a.red, b.red, part), std::lerp(a.green, b.green, part), std::lerp(a.blue, b.blue, part)};
}

static bool is_in_name(s32 x, s32 y)
{
    const s32 column = (x - name_x) / name_scale, line = (y - name_y) / name_scale;
    if (x < name_x || y < name_y || column >= s32(name.size()) * letter_width || line >= letter_height) return false;
    return letter_has(name[std::size_t(column / letter_width)], column % letter_width, line);
}

static Colour sky(s32 x, s32 y)
{
    const f64 from_sun = std::hypot(x - width / 2, 1.3 * (y - horizon + 12));
    if (from_sun < 34) return {1, 0.93, 0.6};
    const Colour plain = mix({0.08, 0.08, 0.3}, {1, 0.45, 0.2}, std::pow(f64(y) / horizon, 1.6));
    return mix({1, 0.75, 0.35}, plain, std::min((from_sun - 34) / 60, 1.0));
}

static Colour land(s32 x, s32 y)
{
    const f64 distance = 40.0 / (y - horizon + 1), from_middle = std::abs(x - width / 2) * distance / 40;
    const bool odd = s32(std::floor(distance * 6)) % 2;
    if (from_middle > 1.15) return odd ? Colour{0.1, 0.22, 0.12} : Colour{0.13, 0.27, 0.14};
    if (from_middle > 1) return odd ? Colour{0.85, 0.2, 0.15} : Colour{0.95, 0.95, 0.95};
    if (from_middle < 0.03 && odd) return {0.95, 0.9, 0.6};
    return {0.22, 0.21, 0.25};
}

static Colour picture(s32 x, s32 y)
{
    if (is_in_name(x, y)) return mix({1, 1, 1}, {1, 0.8, 0.3}, f64(y - name_y) / (letter_height * name_scale));
    if (is_in_name(x - 3, y - 3)) return {0.05, 0.04, 0.15};
    return y < horizon ? sky(x, y) : land(x, y);
}

static Image paint()
{
    File pixels;
    const auto part = [](f64 value) { return u32(std::clamp(value, 0.0, 1.0) * 31 + 0.5); };
    for (s32 y = 0; y < height; ++y)
        for (s32 x = 0; x < width; ++x) {
            const Colour colour = picture(x, y);
            pixels.add<u16>(part(colour.red) << 11 | part(colour.green) << 6 | part(colour.blue) << 1 | 1);
        }
    return {width, height, PixelFormat::Colour, PixelSize::Bits16, pixels.bytes};
}

// Every state of the front end has a file.
static const Subject pictures("title", [] {
    put_resource(54, image_file({{"title", paint()}}), Bank::Models);
    for (const u32 file : {55, 56, 57, 58, 59, 60}) put_resource(file, image_file({}), Bank::Models);
});

static void describe(ElementDescriptor& descriptor, Ptr<u8> image, Ptr<UpdateElement> callback)
{
    descriptor.image_name = image;
    descriptor.width = descriptor.height = -1;
    descriptor.top = descriptor.bottom = descriptor.left = descriptor.right = -1;
    descriptor.alpha = 255;
    descriptor.callback = callback;
}

static const Subject screens("title screens", Section::FrontEnd, [] {
    const Ptr<u8> image = free_text("title");
    const Ptr<ElementDescriptor> boot_screen = room<ElementDescriptor>(0x803B4284, 2);
    const Ptr<ElementDescriptor> start_screen = room<ElementDescriptor>(0x803B6A78, 3);
    for (const Ptr<ElementDescriptor> first : {boot_screen, start_screen}) {
        describe(first[0], image, nullptr);
        describe(first[1], drawn_by_itself, draw_controls_menu_help);
    }
    describe(start_screen[2], box_element, nullptr);
});

}
