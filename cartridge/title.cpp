// The picture with which the game greets: a road into the sunset.

#include "cartridge/letters.h"
#include "cartridge/models/model_file.h"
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

static bool is_in_name(s32 x, s32 y)
{
    const s32 column = (x - name_x) / name_scale, line = (y - name_y) / name_scale;
    if (x < name_x || y < name_y || column >= s32(name.size()) * letter_width || line >= letter_height) return false;
    return letter_has(name[std::size_t(column / letter_width)], column % letter_width, line);
}

static Colour sky(f32 x, f32 y)
{
    const f32 from_sun = std::hypot(x - width / 2, 1.3f * (y - horizon + 12));
    if (from_sun < 34) return rgb(0xFFED99);
    const Colour plain = mix(rgb(0x14144C), rgb(0xFF7333), std::pow(y / horizon, 1.6f));
    return mix(rgb(0xFFBF59), plain, (from_sun - 34) / 60);
}

static Colour land(f32 x, f32 y)
{
    const f32 distance = 40 / (y - horizon + 1), from_middle = std::abs(x - width / 2) * distance / 40;
    const bool odd = s32(std::floor(distance * 6)) % 2;
    if (from_middle > 1.15f) return rgb(odd ? 0x1A381F : 0x214524);
    if (from_middle > 1) return rgb(odd ? 0xD93326 : 0xF2F2F2);
    return rgb(from_middle < 0.03f && odd ? 0xF2E699 : 0x383640);
}

static Colour picture(f32 place_x, f32 place_y)
{
    const s32 x = s32(place_x), y = s32(place_y);
    if (is_in_name(x, y)) return mix(rgb(0xFFFFFF), rgb(0xFFCC4C), f32(y - name_y) / (letter_height * name_scale));
    if (is_in_name(x - 3, y - 3)) return rgb(0x0D0A26);
    return y < horizon ? sky(f32(x), f32(y)) : land(f32(x), f32(y));
}

// Every state of the front end has a file.
static const Subject pictures("title", [] {
    put_resource(54, ModelFile{.images = {{"title", paint(width, height, PixelFormat::Colour, PixelSize::Bits16, picture)}}});
    for (const u32 file : {55, 56, 57, 58, 59, 60}) put_resource(file, ModelFile());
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
