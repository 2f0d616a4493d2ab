/*
 * Checks the text for both combiner cycles, where one code has a different name for each input.
 */
#include "renderer/tools/inspector/details/combiner_text.h"

#include <gtest/gtest.h>

namespace Vantor {

// Codes that mean something else in each place.
TEST(CombinerText, NamesEachInputAsItsPlaceReadsIt)
{
    constexpr Combiner texture{1u << 20 | 4 << 15, 15u << 28 | 7 << 15};
    EXPECT_EQ(combinerColorText(texture, 0), "(C_TEXEL0(1) - C_ZERO(15)) * C_SHADE(4) + C_ZERO(7)");
    EXPECT_EQ(combinerAlphaText(texture, 0), "(A_COMBINED(0) - A_COMBINED(0)) * A_LOD_FRACTION(0) + A_COMBINED(0)");

    // Code 7 is noise as the first colour input but zero as the second alpha input, and 6 has four
    // names here.
    constexpr Combiner second{7u << 5 | 15, 6u << 24 | 6 << 6 | 1 << 21 | 7 << 3 | 6 << 18 | 6};
    EXPECT_EQ(combinerColorText(second, 1), "(C_NOISE(7) - C_KEY_CENTER(6)) * C_K5(15) + C_ONE(6)");
    EXPECT_EQ(combinerAlphaText(second, 1), "(A_TEXEL0(1) - A_ZERO(7)) * A_PRIM_LOD_FRAC(6) + A_ONE(6)");
    EXPECT_EQ(combinerColorText({31, 0}, 1), "(C_COMBINED(0) - C_COMBINED(0)) * C_ZERO(31) + C_COMBINED(0)");
}

}
