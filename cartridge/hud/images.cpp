/*
 * Paints the race screen's images and coins and puts them into the cartridge, with the names and
 * numbers that go with them. What has slanting or round edges comes mostly from one list, painted
 * twice: at one texel to a pixel for the cartridge, and finer for the texture packs, cut into the
 * parts that the game loads. One set of contents serves as both race screen files. The map's
 * palettes need their room before the contents are painted, since the empty maps point to them.
 */
#include "cartridge/hud/images.h"

#include "cartridge/finer.h"
#include "cartridge/lettering/logo.h"
#include "cartridge/lettering/shapes.h"
#include "cartridge/menus/controls.h"
#include "cartridge/models/model_file.h"
#include "game/core/data/files.h"
#include "game/hud/countdown.h"
#include "game/hud/instruments.h"
#include "game/hud/map.h"
#include "game/hud/radar.h"
#include "game/hud/view_icons.h"
#include "game/scene/views.h"

#include <cmath>
#include <numbers>

namespace cartridge {

using namespace game;

constexpr Colour night = rgb(0x0A0A20), clear = rgb(0x0A0A20, 0), white = rgb(0xFFFFFF), amber = rgb(0xFFB030);
constexpr const char* coins[] = {"gold icon", "silver icon"};
constexpr f32 coin_radius = 16;
constexpr s32 odometer_cell = 8, flag_size = 10;

// A row of lamps that grow to the right: above as they are dark, below as they shine.
static Image gauge(s32 lamps, s32 height)
{
    // Three columns of lamp and one without, and one more at the right end: 13 lamps are 53 pixels
    // wide.
    constexpr s32 step = 4;
    const s32 width = lamps * step + 1;
    return smooth(width, 2 * height, 1, [=](f32 x, f32 y) {
        const s32 lamp = std::min(s32(x) / step, lamps - 1), above_foot = height - 1 - s32(y) % height;
        // The tops rise from 2 to height - 2, so from 2 to 8 for a height of 10. There must be at
        // least two lamps, or this divides by zero.
        const s32 top = 2 + (height - 4) * lamp / (lamps - 1);
        const bool shines = y >= f32(height), in_lamp = s32(x) % step && above_foot > 0 && above_foot <= top;
        const f32 part = f32(lamp) / f32(lamps - 1);
        const Colour colour = part > 0.8f ? rgb(0xFF4838) : part > 0.55f ? amber : rgb(0x70E878);
        if (in_lamp) return shines ? colour : mix(night, colour, 0.25f);
        // The dark half has a ground that reaches one row above each lamp. The shining half is
        // clear around its lamps, so the dark one shows there when it lies beneath.
        return shines || above_foot > top + 1 ? clear : rgb(0x0A0A20, 0.7f);
    });
}

// Two drums with the digits from 0 to 9, and 0 again.
static Image odometer(s32 texels)
{
    const s32 cell = odometer_cell * texels;
    std::vector<Shape> digits;
    for (char digit = '0'; digit <= '9'; ++digit)
        digits.push_back(display_shape(digit, {4 * texels, cell - 2 * texels, texels, texels}));
    // Eleven cells for ten digits, so that a drum which turns from 9 to 0 finds a 0 right below
    // the 9.
    return paint(u16(2 * cell), u16(11 * cell), PixelFormat::Colour, PixelSize::Bits32, [&](f32 x, f32 y) {
        const s32 column = s32(x) % cell;
        const f32 ink = digits[std::size_t(s32(y) / cell % 10)].at(column - texels, s32(y) % cell - cell + texels);
        if (x < f32(cell)) return mix(rgb(0x0A0A20, 0.8f), white, ink);
        return column < texels ? night : mix(amber, night, ink);
    });
}

// Its rings lie around the view's own car.
static Image radar(s32 size, f32 alpha, s32 texels)
{
    const f32 half = f32(size) / 2;
    return smooth(size, size, texels, [=](f32 x, f32 y) {
        constexpr f32 corner = 6;
        // How far a place lies within the rounded edge. In the middle of a side it is 6 - 6 = 0;
        // at the very corner it is 6 - 8.5, which is outside.
        const f32 inside = corner - std::hypot(std::max(std::abs(x - half) - half + corner, 0.0f),
                                               std::max(std::abs(y - half) - half + corner, 0.0f));
        const f32 from_car = std::hypot(x - half, y - own_blip_row);
        if (inside < 0) return clear;
        if (inside < 1) return rgb(0xC8C8F0, std::min(1.5f * alpha, 1.0f));
        return from_car > 2 && std::fmod(from_car, 11.0f) > 10.2f ? rgb(0x6868B0, alpha) : rgb(0x0A0A20, alpha);
    });
}

// The players have the first cells; the others are smaller and white.
static Image markers(s32 size, f32 rim, s32 texels)
{
    const f32 half = f32(size) / 2;
    return smooth(blip_cells * size, size, texels, [=](f32 x, f32 y) {
        const std::size_t cell = std::size_t(x) / std::size_t(size);
        const bool of_player = cell < std::size(player_colours);
        const f32 inside = half - (of_player ? 0 : 0.6f) - std::hypot(std::fmod(x, f32(size)) - half, y - half);
        return inside < 0 ? clear : inside < rim ? night : of_player ? player_colours[cell] : white;
    });
}

static Ptr<u16> map_palette(const Colour& ground)
{
    const Ptr<u16> palette = free_room<u16>(16);
    // The empty map's pixels are all 0, so this colour fills it until the game paints.
    palette[0] = ground.pixel();
    palette[map_road_colour] = rgb(0xD8D8E8).pixel();
    palette[map_edge_colour] = night.pixel();
    return palette;
}

// The game paints it.
static Image empty_map(u16 size, Ptr<u16> palette)
{
    return {size, size, PixelFormat::Palette, PixelSize::Bits4, std::vector<u8>(size * size / 2u), 0, true, palette};
}

static Image waving_flag(s32 size, s32 texels)
{
    return smooth(size, finish_flag_cells * size, texels, [=](f32 x, f32 y) {
        const f32 phase = 2 * std::numbers::pi_v<f32> * std::floor(y / f32(size)) / finish_flag_cells;
        // The upper edge stays 0.2 to 1.8 pixels below the cell's top. The flag is 8 high in a
        // cell of 10, so it ends by 9.8 and keeps out of the next cell.
        const f32 down = std::fmod(y, f32(size)) - 1 - 0.8f * std::sin(0.7f * x - phase);
        if (down < 0 || down >= f32(size - 2)) return clear;
        return (s32(x / 2) + s32(down / 2)) % 2 ? white : night;
    });
}

static Image warning_sign(s32 texels)
{
    return smooth(14, 12, texels, [](f32 x, f32 y) {
        if (!is_within({{7, -0.5f}, {14, 12}, {0, 12}}, x, y)) return clear;
        const bool in_mark = std::abs(x - 7) < 1 && ((y > 4 && y < 8) || (y > 9 && y < 10.5f));
        return in_mark || !is_within({{7, 1.4f}, {12.3f, 11}, {1.7f, 11}}, x, y) ? night : amber;
    });
}

// Fills what the views leave of the screen.
static Image board(s32 width, s32 height, Spot logo, f32 logo_width, s32 texels)
{
    // The logo is measured in units of which 580 make its width in pixels: at a width of 70, a
    // pixel is about 8.3 units.
    const f32 scale = 580 / logo_width;
    return smooth(width, height, texels, [=](f32 x, f32 y) {
        const f32 down = y / f32(height);
        const Colour dusk = mix(mix(rgb(0x060A22), rgb(0x23195C), down * 1.5f), rgb(0x5A2064), down * 3 - 2);
        return with_logo(dusk, (x - logo.x) * scale, (y - logo.y) * scale);
    });
}

static Image countdown_number(char digit)
{
    Image image = word_shape({&digit, 1}, {72, 900, true}).centred(64, 64, 3);
    image.flags = image_ends_in_s | image_ends_in_t;
    return image;
}

static Model coin(const Colour& colour)
{
    // The discs are built around the y axis, and this lays it along z, so that their faces look
    // forwards and back. The narrower one is longer by 1 at either end, and so stands out from
    // both faces.
    constexpr Mat3 on_edge{{1, 0, 0}, {0, 0, 1}, {0, -1, 0}};
    constexpr f32 face = 0.72f * coin_radius;
    Mesh disc;
    disc.cone({0, -2, 0}, coin_radius, coin_radius, 4, 14, colour * 0.7f).cone({0, -3, 0}, face, face, 6, 14, colour);
    return {{Mesh().add(disc, {}, on_edge)}};
}

namespace {

struct Picture {
    const char* name;
    Image image;
    // No lines means the whole image at once. With lines alone the step is the same, as for the
    // flag's cells. The odometer's step of 1 lets its window of 8 lines begin anywhere, so digits
    // can roll.
    s32 lines = 0, step = lines;  // where the game loads only so many, which begin at a multiple of the step
};

}

// All that has edges which aren't straight.
static std::vector<Picture> pictures(s32 texels)
{
    return {
        {image::radar, radar(radar_size, 0.5f, texels)},
        {image::small_radar, radar(small_radar_size, 1, texels)},  // the game makes it faint
        {image::blips, markers(5, 0.3f, texels)},
        {image::dots, markers(7, 0.9f, texels)},
        {image::flag, waving_flag(flag_size, texels), flag_size},
        {image::odometer, odometer(texels), odometer_cell, 1},
        {image::warning, warning_sign(texels)},
        {image::side_board, board(80, 220, {40, 12}, 70, texels)},
        {image::corner_board, board(160, 110, {116, 22}, 72, texels)},
    };
}

static Image lines_of(const Image& image, s32 first, s32 count)
{
    // Bytes in a line. The palette isn't taken along, so this suits images that hold their colours
    // themselves.
    const auto size = s64(image.pixels.size()) / image.height;
    Image part{image.width, u16(count), image.format, image.pixel_size, {}, image.flags};
    part.pixels = {image.pixels.begin() + first * size, image.pixels.begin() + (first + count) * size};
    return part;
}

static const FinerPack finer_pictures("race screen", [] {
    std::vector<FinerImage> all;
    const std::vector<Picture> coarse = pictures(1), finer = pictures(finer_texels);
    for (std::size_t i = 0; i < coarse.size(); ++i) {
        const auto& [name, image, part, step] = coarse[i];
        const s32 lines = part ? part : image.height;
        for (s32 first = 0; first + lines <= image.height; first += step ? step : lines)
            all.push_back(
                {lines_of(image, first, lines), lines_of(finer[i].image, first * finer_texels, lines * finer_texels)});
    }
    return all;
});

static ModelFile paint_all(Ptr<u16> on_nothing, Ptr<u16> on_a_square)
{
    ModelFile file{{{coins[0], coin(rgb(0xFFD040))}, {coins[1], coin(rgb(0xE0E8F8))}}};
    for (const Picture& picture : pictures(1)) file.images[picture.name] = picture.image;
    file.images[image::gauge] = gauge(13, 10);
    file.images[image::small_gauge] = gauge(8, 7);
    file.images[image::map] = empty_map(64, on_nothing);
    file.images[image::small_map] = empty_map(32, on_a_square);
    for (const char digit : {'1', '2', '3'}) file.images[std::string("count ") + digit] = countdown_number(digit);
    add_control_pictures(file);
    return file;
}

static const Subject images("race screen images", [] {
    const Ptr<u16> on_nothing = map_palette(clear), on_a_square = map_palette(night);
    // Painted on the first call alone. The maps keep the palette addresses of that call, so later
    // calls must get the same room for them.
    static const ModelFile contents = paint_all(on_nothing, on_a_square);
    for (const u32 number : {file::race_screen, file::small_race_screen}) put_resource(number, contents);

    // These names must be those under which paint_all stores the images. The last one is a format,
    // which gives "count 2" for 2.
    const std::pair<Text, const char*> names[] = {
        {gauge_for_two_views, image::small_gauge},
        {gauge_for_more_views, image::small_gauge},
        {radar_for_more_views, image::small_radar},
        {small_map, image::small_map},
        {large_map, image::map},
        {first_countdown_image, "count 3"},
        {countdown_image_format, "count %d"},
    };
    for (const auto& [place, name] : names) put_text(place.address, name);

    put(countdown_colour, rgb(0xFFD050).word());
    put(countdown_corners, Vec3{1, -0.6f, 0}, Vec3{-1, -0.6f, 0}, Vec3{-1, 1.4f, 0}, Vec3{1, 1.4f, 0});
    put(countdown_lead, 0.01f);

    // At their depth a foot is 80 pixels wide in one view, and 40 in a quarter.
    put(icon_model_names, free_text(coins[0]), free_text(coins[1]));
    // Brings the coin's radius of 16 to 0.075 feet, which is 6 pixels in one view. The small
    // icon's 0.09 feet are 3.6 pixels in a quarter.
    put(large_icon_scale, 0.075f / coin_radius);
    put(small_icon_scale, 0.09f / coin_radius);
    put(icon_spin_speed, 2.5f);
    put(icon_view_bits, 1, 2, 4, 8);
    put_text(icon_count_format.address, "%d");
});

}
