#pragma once

#include "guest/memory.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace Vantor {

// A rectangle on the console's screen, in quarter pixels. A new one is empty.
struct FixedRect {
    s32 ulx = std::numeric_limits<s32>::max(), uly = ulx;
    s32 lrx = std::numeric_limits<s32>::min(), lry = lrx;

    bool isEmpty() const { return lrx < ulx || lry < uly; }
    bool hasArea() const { return ulx < lrx && uly < lry; }

    // In whole pixels, rounded down, or up where `up` is 1.
    s32 left(s32 up) const { return (ulx + 3 * up) >> 2; }
    s32 top(s32 up) const { return (uly + 3 * up) >> 2; }
    s32 right(s32 up) const { return (lrx + 3 * up) >> 2; }
    s32 bottom(s32 up) const { return (lry + 3 * up) >> 2; }
    s32 width(s32 upLeft, s32 upRight) const { return right(upRight) - left(upLeft); }
    s32 height(s32 upTop, s32 upBottom) const { return bottom(upBottom) - top(upTop); }

    bool contains(const FixedRect& other) const
    {
        return other.ulx >= ulx && other.uly >= uly && other.lrx <= lrx && other.lry <= lry;
    }
    FixedRect intersect(const FixedRect& other) const
    {
        return {std::max(ulx, other.ulx), std::max(uly, other.uly), std::min(lrx, other.lrx), std::min(lry, other.lry)};
    }
    // Rounded outwards to whole pixels of the scaled screen.
    FixedRect scaled(f32 scaleX, f32 scaleY) const
    {
        return {s32(std::floor(f32(left(0)) * scaleX)) << 2, s32(std::floor(f32(top(0)) * scaleY)) << 2,
                s32(std::ceil(f32(right(1)) * scaleX)) << 2, s32(std::ceil(f32(bottom(1)) * scaleY)) << 2};
    }
    // Grows to cover what another covers.
    void include(const FixedRect& other)
    {
        if (other.isEmpty()) return;
        ulx = std::min(ulx, other.ulx);
        uly = std::min(uly, other.uly);
        lrx = std::max(lrx, other.lrx);
        lry = std::max(lry, other.lry);
    }

    friend bool operator==(const FixedRect&, const FixedRect&) = default;
};

}
