#include "ui/layout/painting/picture.h"

#include "ui/layout/boxes/node.h"
#include "ui/layout/painting/canvas.h"
#include "ui/layout/stage.h"

namespace zarnui {

void Picture::restyle(const Node& node, Stage& stage)
{
    if (is_svg) {
        size = stage.images.svg_size(node.source());
    } else {
        texture = stage.images.find(node.source());
        size = texture ? texture->size() : Point{};
    }
    if (Rect{{}, size}.is_empty()) size = {1, 1};  // what is missing is one clear pixel
}

void Picture::paint(const Node& node, Stage& stage, Canvas& canvas, const Rect& area)
{
    Rect shown = area;
    if (is_svg) {
        // Its size doesn't depend on where it stands, so scrolling doesn't draw it anew.
        shown = {canvas.snapped(area).start, {nearest(area.size.x), nearest(area.size.y)}};
        texture = stage.images.draw_svg(node.source(), shown.size);
    }
    canvas.picture(texture, shown, node.style.color(Property::ImageColor));
}

}
