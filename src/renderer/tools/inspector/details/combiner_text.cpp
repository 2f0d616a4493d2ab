#include "renderer/tools/inspector/details/combiner_text.h"

#include "renderer/record/rdp/combiner.h"

namespace Vantor {

// The codes of colours mean the same in all four places up to 5. Higher ones than these are zero.
static constexpr std::array common_colors{"C_COMBINED", "C_TEXEL0", "C_TEXEL1", "C_PRIMITIVE", "C_SHADE", "C_ENVIRONMENT"};
static constexpr std::array<std::array<const char*, 10>, 4> other_colors{{
    {"C_ONE", "C_NOISE"},
    {"C_KEY_CENTER", "C_K4"},
    {"C_KEY_SCALE", "C_COMBINED_ALPHA", "C_TEXEL0_ALPHA", "C_TEXEL1_ALPHA", "C_PRIMITIVE_ALPHA", "C_SHADE_ALPHA", "C_ENV_ALPHA",
     "C_LOD_FRACTION", "C_PRIM_LOD_FRAC", "C_K5"},
    {"C_ONE", "C_ZERO"},
}};

static const char* colorName(std::size_t place, u32 code)
{
    if (code < common_colors.size()) return common_colors[code];
    const std::size_t other = code - common_colors.size();
    const char* name = other < other_colors[place].size() ? other_colors[place][other] : nullptr;
    return name ? name : "C_ZERO";
}

static const char* alphaName(std::size_t place, u32 code)
{
    constexpr std::array names{"A_COMBINED", "A_TEXEL0",      "A_TEXEL1", "A_PRIMITIVE",
                               "A_SHADE",    "A_ENVIRONMENT", "A_ONE",    "A_ZERO"};
    const bool scales = place == 2;
    return scales && code == 0 ? "A_LOD_FRACTION" : scales && code == 6 ? "A_PRIM_LOD_FRAC" : names[code];
}

static std::string formula(const std::array<u32, 4>& codes, const char* nameOf(std::size_t place, u32 code))
{
    const auto input = [&](std::size_t place) {
        return nameOf(place, codes[place]) + ("(" + std::to_string(codes[place]) + ")");
    };
    return "(" + input(0) + " - " + input(1) + ") * " + input(2) + " + " + input(3);
}

std::string combinerColorText(const Combiner& combine, u32 cycle)
{
    return formula(combinerInputs(combine, cycle).color, colorName);
}
std::string combinerAlphaText(const Combiner& combine, u32 cycle)
{
    return formula(combinerInputs(combine, cycle).alpha, alphaName);
}

}
