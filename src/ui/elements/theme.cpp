#include "ui/elements/theme.h"

namespace zarnui {

namespace {

struct Theme {
    std::vector<std::pair<std::string, Color>> colors;

    void add(const std::string& name, Color color) { colors.emplace_back(name, color); }

    void add_alphas(const std::string& name, Color color)
    {
        for (const int percent : {5, 20, 30, 50, 80})
            add(name + "A" + std::to_string(percent), {color.r, color.g, color.b, uint8_t((percent * 255 + 50) / 100)});
    }

    void add_family(const std::string& name, Color base, Color light, Color dark)
    {
        add(name, base);
        add(name + "L", light);
        add(name + "D", dark);
        add_alphas(name, base);
    }

    // In the order of `ThemeColor`.
    Theme()
    {
        add("Background1", {2, 7, 18, 255});
        add("Background2", {7, 15, 34, 255});
        add("Background3", {18, 24, 38, 255});
        add("BGOverlay", {182, 194, 221, 26});
        add("ModalOverlay", {2, 7, 18, 229});
        add("BGShadow", {0, 0, 0, 89});
        add("BGShadow2", {2, 7, 18, 184});
        add("Text", {242, 242, 242, 255});
        add("TextActive", {245, 245, 245, 255});
        add("TextDim", {204, 204, 204, 255});
        add("TextInactive", {255, 255, 255, 153});
        add_alphas("Text", {242, 242, 242});
        add_family("Primary", {29, 93, 226, 255}, {167, 191, 241, 255}, {0, 38, 117, 255});
        add_family("Secondary", {247, 158, 8, 255}, {255, 215, 148, 255}, {224, 141, 0, 255});
        add_family("Warning", {255, 254, 0, 255}, {255, 254, 143, 255}, {197, 163, 2, 255});
        add_family("Danger", {255, 53, 31, 255}, {255, 149, 138, 255}, {163, 16, 0, 255});
        add_family("Success", {40, 238, 32, 255}, {155, 247, 151, 255}, {18, 157, 12, 255});
        add("Border", {255, 255, 255, 51});
        add("BorderSoft", {255, 255, 255, 26});
        add("BorderHard", {255, 255, 255, 77});
        add("BorderSolid", {255, 255, 255, 153});
        add("Elevated", {182, 194, 221, 26});
        add("ElevatedSoft", {182, 194, 221, 13});
        add("ElevatedBorder", {182, 194, 221, 204});
        add("ElevatedBorderHard", {182, 194, 221, 255});
        add("Transparent", {0, 0, 0, 0});
        add_family("A", {51, 51, 255, 255}, {178, 178, 255, 255}, {32, 32, 172, 255});
        add("White", {255, 255, 255, 255});
        add_alphas("White", {255, 255, 255});
        add("BW05", {13, 13, 13, 255});
        add("BW10", {26, 26, 26, 255});
        add("BW25", {64, 64, 64, 255});
        add("BW50", {128, 128, 128, 255});
        add("BW75", {191, 191, 191, 255});
        add("BW90", {229, 229, 229, 255});
        add("Player1", {0, 185, 253, 255});
        add("Player2", {253, 76, 0, 255});
        add("Player3", {253, 194, 0, 255});
        add("Player4", {147, 253, 0, 255});
        add("Player5", {0, 253, 164, 255});
        add("Player6", {253, 0, 189, 255});
        add("Player7", {140, 74, 255, 255});
        add("Player8", {255, 186, 118, 255});
    }
};

const std::pair<std::string, Color>& entry(ThemeColor color)
{
    static const Theme theme;
    return theme.colors[std::size_t(color)];
}

}

Color get_theme_color(ThemeColor color, int alpha)
{
    Color found = entry(color).second;
    if (alpha != theme_alpha) found.a = uint8_t(alpha);
    return found;
}

const std::string& get_theme_color_name(ThemeColor color) { return entry(color).first; }

Color lerp_color(const Color& from, const Color& to, float t)
{
    const auto mix = [&](uint8_t Color::* channel) {
        return uint8_t(int(std::lerp(float(from.*channel), float(to.*channel), t)));
    };
    return {mix(&Color::r), mix(&Color::g), mix(&Color::b), mix(&Color::a)};
}

Color pulse_color(uint32_t period, std::chrono::milliseconds time)
{
    const float t = std::abs(2 * float(time.count() % period) / float(period) - 1);
    return lerp_color(get_theme_color(ThemeColor::Secondary), get_theme_color(ThemeColor::SecondaryL), t);
}

Color pulse_color(uint32_t period)
{
    return pulse_color(period,
                       std::chrono::floor<std::chrono::milliseconds>(std::chrono::steady_clock::now().time_since_epoch()));
}

const TypographyPreset& get_typography(Typography preset)
{
    static constexpr TypographyPreset presets[] = {
        {68, 68, 4.76f, 700}, {52, 52, 3.64f, 700}, {36, 36, 2.52f, 700}, {36, 36, 3.96f, 700},
        {28, 28, 3.08f, 700}, {20, 20, 2.8f, 700},  {18, 18, 2.52f, 400}, {20, 20, 0, 400},
    };
    return presets[std::size_t(preset)];
}

}
