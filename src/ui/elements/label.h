// A text.
#pragma once

#include "ui/elements/element.h"

namespace zarnui {

enum class LabelStyle : uint32_t { Annotation, Small, Normal, Large };

class Label : public Element {
public:
    Label(ResourceId id, Element* parent, LabelStyle style);
    Label(ResourceId id, Element* parent, std::string_view text, LabelStyle style);
    Label(ResourceId id, Element* parent, std::string_view text, Typography preset = Typography::Body);
};

}
