#include "ui/layout/geometry.h"

namespace zarnui {

Rect Rect::snapped() const { return between({nearest(start.x), nearest(start.y)}, {nearest(end().x), nearest(end().y)}); }

// Of a matrix that flattens everything, the inverse gives no numbers, which no rectangle contains.
Matrix Matrix::inverse() const
{
    const float scale = 1 / (x.x * y.y - x.y * y.x);
    Matrix inverse{Point{y.y, -x.y} * scale, Point{-y.x, x.x} * scale, {}};
    inverse.origin = inverse * origin * -1;
    return inverse;
}

Rect Matrix::bounds(const Rect& rect) const
{
    const Point across = x * rect.size.x, down = y * rect.size.y;
    const Point size{std::abs(across.x) + std::abs(down.x), std::abs(across.y) + std::abs(down.y)};
    return {*this * rect.start + (across + down - size) * 0.5f, size};
}

}
