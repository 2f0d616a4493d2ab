// Pictures. Where width or height is left open, it follows the picture's shape; "image-color" tints it.
#pragma once

#include "ui/elements/element.h"

namespace zarnui {

// Shows what was queued in `Images` under a name.
class Image : public Element {
public:
    Image(ResourceId id, Element* parent, std::string_view source) : Element(id, parent, 0, "img") { set_src(source); }
};

// Shows one of the assets, like "icons/X.svg".
class Svg : public Element {
public:
    Svg(ResourceId id, Element* parent, std::string_view source) : Element(id, parent, 0, "svg") { set_src(source); }
};

}
