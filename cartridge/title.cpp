// The picture with which the game greets: the launcher's road into the sunset.

#include "cartridge/elements.h"
#include "cartridge/finer.h"
#include "cartridge/lettering/logo.h"
#include "cartridge/lettering/shapes.h"
#include "cartridge/models/model_file.h"
#include "cartridge/texts.h"
#include "game/frontend/boot_screen.h"
#include "game/frontend/start_screen.h"
#include "game/text/elements.h"

#include <algorithm>
#include <cmath>

namespace cartridge {

using namespace game;

constexpr u16 width = 320, height = 220;

// Places in the landscape are those of the launcher in a window of 1280 by 720.
constexpr f32 landscape_scale = 3.5f, landscape_middle = 800, landscape_top = -22;
// Here landscape() changes from mountains to land, and the outlines of the slopes end on it.
constexpr f32 horizon = 502;
constexpr Spot sun{993, 467};

// A wide window goes on at either side with the outer sixth of the picture, to and fro. So nothing stands out there, and what
// reaches the picture's edge does so as the horizon does.
constexpr f32 calm_from = width / 2 - width / 6;
// With calm_from at 107 pixels these are 425.5 and 1174.5.
constexpr f32 first_place = landscape_middle - calm_from * landscape_scale;
constexpr f32 last_place = landscape_middle + calm_from * landscape_scale;

// Scrambles a place into a number from 0 up to but not including 1. The products are unsigned so
// that they may wrap, and the same place gives the same number in each picture.
static f32 noise(s32 x, s32 y)
{
    const u32 mixed = (u32(x) * 73856093u ^ u32(y) * 19349663u) * 2654435761u;
    return f32((mixed ^ mixed >> 15) * 2246822519u >> 16) / 65536;
}

static Colour sky(f32 x, f32 y)
{
    // Beyond the calm part each line repeats the colour at its edge, which leaves the outer sky
    // without change from side to side.
    x = std::clamp(x, first_place, last_place);
    const f32 from_sun = std::hypot(x - sun.x, y - sun.y);
    Colour colour = y < 250   ? mix(rgb(0x060A22), rgb(0x23195C), y / 250)
                    : y < 370 ? mix(rgb(0x23195C), rgb(0x6E2468), (y - 250) / 120)
                              : mix(rgb(0x6E2468), rgb(0xE8584A), (y - 370) / 90);
    // The glow is pure orange at the sun and gone at a distance of 230, or 368 to the side, as it
    // is stretched by 1.6.
    colour = mix(rgb(0xFF9A40), colour, std::sqrt(std::hypot((x - sun.x) / 1.6f, y - sun.y) / 230));
    // The disc's shading starts at its top, 382, and ends 120 lower, right at the horizon.
    if (from_sun < 85) colour = mix(rgb(0xFFF5C4), rgb(0xFFD56E), (y - sun.y + 85) / 120);

    constexpr struct {
        f32 left, right, y, strength;
    } clouds[] = {{450, 560, 236, 0.2f},   {496, 620, 247, 0.15f},  {1000, 1128, 346, 0.35f}, {946, 1060, 357, 0.3f},
                  {1020, 1142, 411, 0.9f}, {1050, 1108, 423, 0.7f}, {860, 987, 442, 0.9f}};
    // Strips five units high, under two pixels of the coarse picture. They must lie between
    // first_place and last_place, or the clamped x would draw them out to the picture's edge.
    for (const auto& cloud : clouds)
        if (x > cloud.left && x < cloud.right && std::abs(y - cloud.y) < 2.5f)
            colour = mix(colour, rgb(0xFF9860), cloud.strength);
    return colour;
}

namespace {

// The colours belong to fixed heights, not to the slope's own: summit at 257, foot at 367.
struct Slope {
    std::initializer_list<Spot> outline;
    u32 summit, foot;
};

}

// The nearest first.
static constexpr Slope slopes[] = {
    {{{0, 450},
      {80, 426},
      {140, 444},
      {240, 436},
      {300, 440},
      {373, 433},
      {453, 446},
      {520, 423},
      {600, 440},
      {673, 433},
      {760, 466},
      {830, 492},
      {900, horizon},
      {0, horizon}},
     0x231846,
     0x231846},
    {{{710, 313}, {760, 360}, {793, 378}, {847, 448}, {885, 483}, {935, 499}, {845, 494}, {748, 378}}, 0x47225E, 0x47225E},
    {{{0, 388},
      {240, 388},
      {290, 379},
      {345, 383},
      {413, 336},
      {447, 344},
      {513, 301},
      {543, 308},
      {620, 257},
      {673, 296},
      {710, 313},
      {793, 378},
      {885, 483},
      {990, horizon},
      {0, horizon}},
     0x1A1244,
     0x381C5A},
    {{{990, horizon}, {1100, 495}, {1153, 478}, {1187, 484}, {1233, 460}, {1290, 472}, {1360, 470}, {1360, horizon}},
     0x66245C,
     0x66245C},
    {{{840, 455},
      {867, 450},
      {920, 484},
      {965, 500},
      {1040, 498},
      {1080, 483},
      {1113, 486},
      {1167, 452},
      {1200, 461},
      {1247, 431},
      {1300, 446},
      {1360, 444},
      {1360, horizon},
      {840, horizon}},
     0xB8405A,
     0xB8405A},
};

static Colour mountains(f32 x, f32 y)
{
    // The first outline that holds the place wins, so the order of the table decides what hides
    // what.
    for (const Slope& slope : slopes)
        if (is_within(slope.outline, x, y)) return mix(rgb(slope.summit), rgb(slope.foot), (y - 257) / 110);
    return sky(x, y);
}

// The road comes from the lower middle, swings to the left, and ends below the sun.
static Colour land(f32 x, f32 y)
{
    // 0 at the horizon and 1 at 720, the lower edge of the launcher's window. The picture reaches
    // a little further, to 748. Above the horizon the root below would have no value.
    const f32 nearness = (y - horizon) / 218;
    // Runs from 1000 at the horizon to 855 at nearness 1. The last term is 0 at both ends and
    // pushes the road to the right between them.
    const f32 middle =
        1000 - 130 * std::sqrt(nearness) - 15 * nearness + 90 * nearness * (1 - nearness) * std::min(nearness * 3, 1.0f);
    // aside counts in halves of the road's width, which grow from 6 to 246, so 1 is the road's
    // edge at any depth. distance falls from 75 at the horizon to about 8 at nearness 1, which
    // crowds the stripes together far away.
    const f32 aside = std::abs(x - middle) / (6 + 240 * nearness), distance = 9 / (nearness + 0.12f);
    const bool odd = s32(distance) % 2;
    // Between 1 and 1.1 lies the striped kerb, beyond it open ground.
    if (aside > 1.1f) return mix(mix(rgb(0x1A1C3C), rgb(0x0E2430), nearness * 2.5f), rgb(0x060C14), nearness * 1.4f - 0.5f);

    const Colour road = mix(mix(rgb(0xFFA050), rgb(0x62305C), nearness * 3.2f), rgb(0x1C1A30), nearness * 1.5f - 0.45f);
    if (aside > 1) return mix(rgb(0xF09060), rgb(odd ? 0xC8302C : 0xC8BCC4), nearness * 7);
    // The middle line is drawn on the odd stretches, which makes it dashed.
    return aside < 0.025f && odd ? mix(road, rgb(0xE8CC88), nearness * 8) : road;
}

static Colour landscape(f32 x, f32 y)
{
    constexpr struct {
        f32 x, top, foot;
    } trees[] = {{466, 410, 576}, {520, 444, 556}, {570, 460, 528},  {606, 467, 523},
                 {632, 480, 520}, {658, 488, 518}, {1118, 488, 516}, {1143, 479, 520}};
    // Trees are tested before anything else, so they stand in front of mountains and road.
    for (const auto& tree : trees) {
        // Both are measured in the tree's height, so one shape serves for all sizes.
        const f32 down = (y - tree.top) / (tree.foot - tree.top), aside = std::abs(x - tree.x) / (tree.foot - tree.top);
        if (down < 0 || down > 1) continue;
        // The lowest 8 hundredths are the trunk. Above it the reach grows downwards and jumps back
        // at each 0.31, from about 0.093 to 0.048 at the first, which makes three tiers of
        // branches.
        const f32 reach = down > 0.92f ? 0.025f : 0.3f * down - 0.045f * std::floor(down / 0.31f);
        // The two trees with the lowest feet are the nearest and get the darker colour.
        if (aside < reach) return rgb(tree.foot > 550 ? 0x060A1A : 0x10123A);
    }
    return y < horizon ? mountains(x, y) : land(x, y);
}

// A round one in the middle of a few pixels.
static f32 star(f32 x, f32 y)
{
    const s32 column = s32(x), line = s32(y);
    const f32 from_middle = std::hypot(x - f32(column) - 0.5f, y - f32(line) - 0.5f);
    // About one pixel in 250 has a star. Its brightness comes from the swapped coordinates, since
    // the number that passed the test is known to be close to 1.
    return noise(column, line) > 0.996f && from_middle < 0.5f ? noise(line, column) : 0;
}

static Colour title(f32 x, f32 y)
{
    constexpr f32 logo_scale = 2.9f;
    // Counted from the picture's middle, in which landscape and logo are both centred.
    const f32 right = x - width / 2;
    Colour colour = landscape(landscape_middle + right * landscape_scale, landscape_top + y * landscape_scale);
    const f32 logo_x = right * logo_scale, logo_y = (y - 19) * logo_scale;
    const bool is_behind_logo = std::abs(logo_x) < 290 && logo_y > -5 && logo_y < 150;
    if (y > 2 && std::abs(right) < calm_from && !is_behind_logo) colour = mix(colour, rgb(0xFFFFFF), star(x, y) - y / 110);
    return with_logo(colour, logo_x, logo_y);
}

// Places are divided by the texels in a pixel before the scene is asked for its colour, while the
// caption is built at full size. So the coarse and the finer picture show the same scene and
// differ in detail alone.
static Image title_picture(u16 texels_in_pixel)
{
    const Shape caption = word_shape("DEMONSTRATION", {8 * texels_in_pixel, 500}, 2 * texels_in_pixel);
    const auto colour_at = [&](f32 column, f32 line) {
        const f32 x = column / f32(texels_in_pixel), y = line / f32(texels_in_pixel);
        const f32 ink = caption.around_middle(column - width / 2 * f32(texels_in_pixel), line - 92 * f32(texels_in_pixel));
        return mix(title(x, y), rgb(0xB8B0D0), ink);
    };
    return paint(width * texels_in_pixel, height * texels_in_pixel, PixelFormat::Colour, PixelSize::Bits32, colour_at, 3);
}

// Painted on the first call and then shared by the finer pack and the resource, which thus hold
// the same picture.
static const Image& coarse_picture()
{
    static const Image picture = title_picture(1);
    return picture;
}

static const FinerPack finer_title("title",
                                   [] { return std::vector{FinerImage{coarse_picture(), title_picture(finer_texels)}}; });

// Every state of the front end has a file.
static const Subject pictures("title", [] {
    put_resource(54, ModelFile{.images = {{"title", coarse_picture()}}});
    for (const u32 file : {55, 59}) put_resource(file, ModelFile());
});

// Such small letters have narrow spaces.
static const Words words({{frontend::notice_text, "Tracks,  cars  and  music  are  made  up."},
                          {frontend::expansion_text, ""},
                          {frontend::start_footnote_text, ""}});

static const Subject screens("title screens", Section::FrontEnd, [] {
    // The same name as that of the image in resource 54.
    const Ptr<u8> image = free_text("title");
    // The counts cover the highest index described below, 1 here and 2 for the start screen.
    const Ptr<ElementDescriptor> boot_screen = room<ElementDescriptor>(0x803B4284, 2);
    const Ptr<ElementDescriptor> start_screen = room<ElementDescriptor>(0x803B6A78, 3);
    describe(boot_screen[0], image, nullptr);
    describe(boot_screen[1], drawn_by_itself, frontend::draw_notice_panel);
    put_text(frontend::version_format.address, "%d %d");
    describe(start_screen[0], image, nullptr);
    describe(start_screen[1], drawn_by_itself, frontend::draw_screen_notice);
    describe(start_screen[2], box_element, nullptr);
});

}
