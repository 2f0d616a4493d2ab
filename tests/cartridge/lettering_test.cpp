#include "cartridge/lettering/fonts.h"

#include "cartridge/finer.h"
#include "game/text/font.h"

#include <gtest/gtest.h>

#include <numeric>

using namespace cartridge;

TEST(Lettering, HasItsWeightAndSlant)
{
    const auto capital = [](s32 weight, bool italic) { return letter_shapes("H", {40, weight, italic})[0]; };
    const auto ink = [](const Shape& shape) { return std::accumulate(shape.cover.begin(), shape.cover.end(), 0.0f); };
    const Shape thin = capital(300, false), fat = capital(800, false), leaning = capital(800, true);
    EXPECT_GT(ink(fat), 1.5f * ink(thin));
    EXPECT_NEAR(ink(leaning), ink(fat), 0.1f * ink(fat));
    EXPECT_GT(leaning.width, fat.width + 3);
}

// Of its ink and its rim, in pixels of the console from the left.
static f32 middle_of(const Image& letter, s32 texels)
{
    const bool has_colours = letter.pixel_size == PixelSize::Bits32;
    f32 sum = 0, all = 0;
    for (s32 i = 0; i < letter.width * letter.height; ++i) {
        const f32 cover = has_colours ? letter.pixels[std::size_t(4 * i + 3)] : letter.pixels[std::size_t(i)] & 15;
        sum += cover * (f32(i % letter.width) + 0.5f) / f32(texels);
        all += cover;
    }
    return sum / all;
}

// They have the same room, and what reaches beyond it is lost.
TEST(Lettering, FinerLettersStandWhereTheOthersDo)
{
    for (s32 font = 0; font < game::font_count; ++font) {
        const Lettering& lettering = lettering_of(font);
        f32 aside = 0;
        for (const auto& [code, finer] : lettering.finer())
            aside += middle_of(finer, finer_texels) - middle_of(lettering.letters.at(code), 1);
        EXPECT_NEAR(aside / f32(lettering.letters.size()), 0, 0.5) << font;
    }
}
