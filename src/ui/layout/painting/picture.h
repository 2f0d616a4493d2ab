// The picture that a node's source names.
#pragma once

#include "ui/layout/boxes/content.h"
#include "ui/layout/painting/draw_list.h"

namespace zarnui {

class Picture : public Content {
public:
    explicit Picture(bool is_svg) : is_svg(is_svg) {}

    void restyle(const Node& node, Stage& stage) override;
    float widest() const override { return size.x; }
    float fit(float width) override { return width / *aspect(); }
    std::optional<float> aspect() const override { return size.x / size.y; }
    void paint(const Node& node, Stage& stage, Canvas& canvas, const Rect& area) override;

private:
    const bool is_svg;
    Point size{1, 1};
    SharedTexture texture;
};

}
