/*
 * Puts together the style sheet from colour names, a rule for the body made from the theme's
 * typography, the fixed rules and those of a file. The names are entered first, since the rules
 * use them, and the file's rules are added last.
 */
#include "ui/elements/base_style_sheet.h"

#include "ui/elements/theme.h"

namespace zarnui {

constexpr std::string_view fixed_rules = R"(
em { font-style: italic; }
strong { font-weight: bold; }
p { text-align: left; }

input caret { width: 2dp; background: Secondary; }
input selection { background: PrimaryA50; }

scrollbarvertical { width: 12dp; }
scrollbarhorizontal { height: 12dp; }
scrollbarvertical slidertrack, scrollbarhorizontal slidertrack { background: PrimaryL; opacity: 0.05; }
scrollbarvertical sliderbar, scrollbarhorizontal sliderbar { border-radius: 5dp; background: PrimaryL; opacity: 0.1; }
scrollbarvertical sliderbar:hover:not(:active), scrollbarhorizontal sliderbar:hover:not(:active) { opacity: 0.2; }
scrollbarvertical sliderbar:active, scrollbarhorizontal sliderbar:active { opacity: 0.3; }
)";

static std::string body_rule()
{
    const TypographyPreset& body = get_typography(Typography::Body);
    // Cuts off the fraction: 16.0 gives "16dp; ", and 0.5 gives "0dp; ".
    const auto dp = [](float size) { return std::to_string(int(size)) + "dp; "; };
    return "body { color: Text; font-size: " + dp(body.font_size) + "letter-spacing: " + dp(body.letter_spacing) +
           "line-height: " + dp(body.line_height) +
           "font-style: " + (body.font_style == FontStyle::Italic ? "italic" : "normal") +
           "; font-weight: " + std::to_string(body.font_weight) + "; }";
}

StyleSheet load_base_style_sheet(const base::Path& file)
{
    StyleSheet sheet;
    sheet.color_names = {
        {"transparent", {}}, {"black", {0, 0, 0, 255}}, {"white", {255, 255, 255, 255}}, {"whitesmoke", {245, 245, 245, 255}}};
    // Counts through the enumeration, so its values must run from 0 to Count without a gap.
    for (uint32_t index = 0; index < uint32_t(ThemeColor::Count); ++index)
        sheet.color_names[get_theme_color_name(ThemeColor(index))] = get_theme_color(ThemeColor(index));
    sheet.add(body_rule());
    sheet.add(fixed_rules);
    // A file that can't be read counts as an empty one, so the built-in rules stand alone.
    sheet.add(base::read_file(file).value_or(""));
    return sheet;
}

}
