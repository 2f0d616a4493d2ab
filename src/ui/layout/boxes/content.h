// What a box shows in place of children.
#pragma once

#include "ui/layout/boxes/properties.h"

#include <optional>

namespace zarnui {

class Canvas;
class Node;
struct Stage;

class Content {
public:
    virtual ~Content() = default;

    virtual void restyle(const Node& node, Stage& stage) = 0;  // before all else, and whenever the node's style has changed
    virtual void forget_shared_lines() {}                      // before each layout, in which it may stand alone
    virtual float widest() const = 0;
    virtual float narrowest() const { return widest(); }
    virtual float fit(float width) = 0;  // gives the height
    // Of its first or last line, as fitted last, in an area of that height.
    virtual std::optional<float> baseline(float /*height*/, bool /*last*/) const { return {}; }
    virtual std::optional<float> aspect() const { return {}; }  // of a picture, whose box follows it
    virtual void paint(const Node& node, Stage& stage, Canvas& canvas, const Rect& area) = 0;
};

}
