/*
 * Paints the images texel by texel: paint is handed a function that turns a place in the image
 * into a colour. Irregularities come from chance and noise at whole texels or cells, so they need
 * no stored state and come out the same in each build. The strips of the trim image must agree
 * with the constants in trim, by which the road picks its texture coordinates.
 */
#include "cartridge/tracks/scenery/surfaces.h"

#include "cartridge/lettering/shapes.h"
#include "cartridge/tracks/scenery/palette.h"
#include "cartridge/tracks/scenery/shapes.h"

#include <cmath>

namespace cartridge {

constexpr f32 mean_of_asphalt = 0.93f;  // of its image

// The periods are the side of the image in units of the noise, 16 and 4, so that tufts and patches
// run on across the edges when the image repeats.
static Image grain(f32 specks, f32 tufts, f32 patches)
{
    return paint(grain_side, grain_side, PixelFormat::Intensity, PixelSize::Bits8, [=](f32 x, f32 y) {
        return Colour{1 - specks * chance(s32(x), s32(y)) - tufts * noise(x / 4, y / 4, grain_side / 4) -
                      patches * noise(x / 16, y / 16, grain_side / 16)};
    });
}

Image asphalt_image() { return grain(0.08f, 0.03f, 0.03f); }
Image grass_image() { return grain(0.09f, 0.09f, 0.06f); }

// Both run from 0 to 1.
static Colour barrier(const Track& track, f32 along, f32 up)
{
    const Colour paint = country_of(track).paint;
    // Four posts from one cut to the next, each a tenth of its 16 texels wide.
    const bool at_post = std::fmod(along * 4, 1.0f) < 0.1f;
    switch (track.region) {
    case Region::Farmland:  // steel rails
        // The rails are tested before the posts and so cover them. Posts show only below.
        if (up > 0.35f) return rgb(0xE0E4E8) * (0.86f + 0.14f * std::cos(up * 3 * full_turn));
        return at_post ? steel : rgb(0x485838);
    case Region::Forest:  // logs
        // The sine goes through three half waves, and each hump is one log.
        return at_post ? rgb(0x785030) : rgb(0xC89458) * (0.6f + 0.4f * std::abs(std::sin(up * 1.5f * full_turn)));
    default: return up < 0.2f ? concrete * 0.8f : along < 0.5f && up < 0.85f ? paint : chalk;
    }
}

Image trim_image(const Track& track)
{
    constexpr s32 width = 32;
    return paint(width, trim::length, PixelFormat::Colour, PixelSize::Bits16, [&](f32 x, f32 y) {
        const f32 along = y / trim::length;
        const bool odd = s32(along * 4) % 2;
        // The strips are tested from left to right, and each takes what those before it left.
        // Their constants are middles: 1.5 + 2.5 ends the dashes at texel 4, and the kerb follows
        // up to 8. The barrier gets the rest, from 16 on.
        const auto is = [=](f32 strip) { return x < strip + 2.5f; };
        if (is(trim::dashes)) return along < 0.45f ? chalk : asphalt * mean_of_asphalt;
        if (is(trim::kerb)) return odd ? signal_red : chalk;
        if (is(trim::plain)) return Colour();
        if (is(trim::hazard)) return odd ? signal_yellow : asphalt * 0.7f;
        return barrier(track, along, (x - trim::barrier_foot) / (trim::barrier_top - trim::barrier_foot));
    });
}

Image tree_image(bool is_fir)
{
    const auto colour_at = [=](f32 x, f32 y) {
        const f32 across = 2 * x / tree_width - 1, down = y / tree_height;
        // The tier grows from 0 to 1 and drops back, which gives a fir its jagged branches. The
        // crown is measured from the middle of a round tree.
        const f32 tier = std::fmod(down * 4.6f, 1.0f), crown = (down - 0.45f) / 0.4f;
        const bool in_leaves = is_fir ? down > 0.03f && down < 0.87f && std::abs(across) < 0.72f * down + 0.26f * tier - 0.03f
                                      : std::hypot(across, crown) < 0.74f + 0.2f * noise(x / 4, y / 5);
        // Clear texels keep a middle grey, so that edges blended with them don't turn black. Only
        // the trunk is solid here.
        if (!in_leaves) return Colour{0.5f, 0, 0, down > 0.8f && std::abs(across) < 0.12f ? 1.0f : 0};
        return Colour{0.92f - 0.25f * down - 0.14f * across + 0.12f * (is_fir ? tier - 0.5f : noise(x / 3, y / 3) - 0.5f)};
    };
    Image image = paint(tree_width, tree_height, PixelFormat::IntensityAlpha, PixelSize::Bits16, colour_at, 2);
    image.flags = game::image_ends_in_s | game::image_ends_in_t;
    return image;
}

Image windows_image(Light light)
{
    return paint(4 * window_side, 8 * window_side, PixelFormat::Colour, PixelSize::Bits16, [=](f32 x, f32 y) {
        const bool is_wall = s32(x) % window_side < 2 || s32(y) % window_side < 3;
        // Whole cells go into chance, so a pane has one colour throughout. By night about 45 in
        // 100 are lit.
        const f32 room = chance(s32(x) / window_side, s32(y) / window_side);
        if (light == Light::Day) return is_wall ? chalk : mix(rgb(0x6890C0), rgb(0x98C0E0), room);
        return is_wall ? rgb(0x786880) : room < 0.45f ? rgb(0xFFE090) : rgb(0x504868);
    });
}

// Each spectator is a head above a shirt, four texels wide and eight high.
Image crowd_image()
{
    static constexpr Colour shirts[] = {signal_red, chalk, signal_yellow, rgb(0x3878E0), rgb(0x40A860), rgb(0xF08830)};
    return paint(64, 32, PixelFormat::Colour, PixelSize::Bits16, [](f32 x, f32 y) {
        // Each row sits half a seat further along. The remainder lets the shift wrap: in row 1, x
        // = 63 becomes place 1 of seat 0, so the crowd continues across the sides of the image.
        const s32 row = s32(y) / 8, line = s32(y) % 8, place = (s32(x) + 2 * row) % 64, seat = place / 4, column = place % 4;
        if (line == 7) return concrete;
        // About one seat in eight is empty. What is left around a spectator is a head two texels
        // wide on a shirt of three.
        if (chance(seat, row) < 0.12f || line == 0 || column == 3 || (line < 3 && column == 0)) return steel * 0.7f;
        // The shirt draws a number of its own through row + 9. Reusing the one for empty seats
        // would make the first colour rarer, as low values never get here.
        return line < 3 ? rgb(0xF0C098) * (0.6f + 0.4f * chance(row, seat)) : shirts[s32(chance(seat, row + 9) * 6)];
    });
}

Image sign_image(std::string_view text, f32 ink, f32 paper)
{
    // Shaped once, before the texels ask how much of it covers them. Places are counted from the
    // middle of the sign, so the word is centred whatever its length.
    const Shape word = word_shape(text, {37, 900}, 1);
    Image image = paint(sign_width, sign_height, PixelFormat::Intensity, PixelSize::Bits4, [&](f32 x, f32 y) {
        return Colour{std::lerp(paper, ink, word.around_middle(x - sign_width / 2, y - sign_height / 2))};
    });
    image.flags = game::image_ends_in_s | game::image_ends_in_t;
    return image;
}

}
