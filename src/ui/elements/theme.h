// The colours, sizes of text and borders that all of the interface is made of.
#pragma once

#include "ui/layout/boxes/properties.h"

#include <chrono>

namespace zarnui {

// L is light and D dark; a number behind an A is the opacity in percent.
enum class ThemeColor : uint32_t {
    // clang-format off
    Background1, Background2, Background3, BGOverlay, ModalOverlay, BGShadow, BGShadow2,
    Text, TextActive, TextDim, TextInactive, TextA5, TextA20, TextA30, TextA50, TextA80,
    Primary, PrimaryL, PrimaryD, PrimaryA5, PrimaryA20, PrimaryA30, PrimaryA50, PrimaryA80,
    Secondary, SecondaryL, SecondaryD, SecondaryA5, SecondaryA20, SecondaryA30, SecondaryA50, SecondaryA80,
    Warning, WarningL, WarningD, WarningA5, WarningA20, WarningA30, WarningA50, WarningA80,
    Danger, DangerL, DangerD, DangerA5, DangerA20, DangerA30, DangerA50, DangerA80,
    Success, SuccessL, SuccessD, SuccessA5, SuccessA20, SuccessA30, SuccessA50, SuccessA80,
    Border, BorderSoft, BorderHard, BorderSolid,
    Elevated, ElevatedSoft, ElevatedBorder, ElevatedBorderHard, Transparent,
    A, AL, AD, AA5, AA20, AA30, AA50, AA80,
    White, WhiteA5, WhiteA20, WhiteA30, WhiteA50, WhiteA80,
    BW05, BW10, BW25, BW50, BW75, BW90,
    Player1, Player2, Player3, Player4, Player5, Player6, Player7, Player8,
    Count,
    // clang-format on
};

constexpr int theme_alpha = -1;

Color get_theme_color(ThemeColor color, int alpha = theme_alpha);
const std::string& get_theme_color_name(ThemeColor color);
Color lerp_color(const Color& from, const Color& to, float t);

// Swings from SecondaryL to Secondary and back.
constexpr uint32_t pulse_milliseconds = 750;
Color pulse_color(uint32_t period = pulse_milliseconds);
Color pulse_color(uint32_t period, std::chrono::milliseconds time);

// From the largest to the smallest, and last that of all text that names none.
enum class Typography : uint32_t { Header1, Header2, Header3, LabelLarge, LabelMedium, LabelSmall, LabelTiny, Body };

struct TypographyPreset {
    float font_size, line_height, letter_spacing;  // dp
    uint16_t font_weight;
    FontStyle font_style = FontStyle::Normal;
};

const TypographyPreset& get_typography(Typography preset);

constexpr float border_radius_small = 8, border_radius_medium = 12, border_radius_large = 16;
constexpr float border_width = 1.1f;

}
