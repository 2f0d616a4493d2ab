#include "ui/elements/label.h"

namespace zarnui {

Label::Label(ResourceId id, Element* parent, LabelStyle style) : Element(id, parent, 0, "div", true)
{
    constexpr Typography presets[] = {Typography::LabelTiny, Typography::Body, Typography::LabelMedium, Typography::Header3};
    if (style <= LabelStyle::Large) set_typography(presets[std::size_t(style)]);
}

Label::Label(ResourceId id, Element* parent, std::string_view text, LabelStyle style) : Label(id, parent, style)
{
    set_text(text);
}

Label::Label(ResourceId id, Element* parent, std::string_view text, Typography preset) : Element(id, parent, 0, "div", true)
{
    set_typography(preset);
    set_text(text);
}

}
