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

    // In whole pixels.
    s32 floorLeft() const { return ulx >> 2; }
    s32 floorTop() const { return uly >> 2; }
    s32 floorBottom() const { return lry >> 2; }
    s32 ceilLeft() const { return (ulx + 3) >> 2; }
    s32 ceilTop() const { return (uly + 3) >> 2; }
    s32 ceilRight() const { return (lrx + 3) >> 2; }
    s32 ceilBottom() const { return (lry + 3) >> 2; }

    // How many pixels it reaches into, and of how many it covers the upper left corner.
    s32 touchedWidth() const { return ceilRight() - floorLeft(); }
    s32 touchedHeight() const { return ceilBottom() - floorTop(); }
    s32 coveredWidth() const { return ceilRight() - ceilLeft(); }
    s32 coveredHeight() const { return ceilBottom() - ceilTop(); }

    bool covers(const FixedRect& other) const { return intersect(other) == other; }
    FixedRect intersect(const FixedRect& other) const
    {
        return {std::max(ulx, other.ulx), std::max(uly, other.uly), std::min(lrx, other.lrx), std::min(lry, other.lry)};
    }
    // Rounded outwards to whole pixels of the scaled screen.
    FixedRect scaled(f32 scaleX, f32 scaleY) const
    {
        return {s32(std::floor(f32(floorLeft()) * scaleX)) << 2, s32(std::floor(f32(floorTop()) * scaleY)) << 2,
                s32(std::ceil(f32(ceilRight()) * scaleX)) << 2, s32(std::ceil(f32(ceilBottom()) * scaleY)) << 2};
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
