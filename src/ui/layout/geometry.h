// Points, rectangles and transforms, in pixels.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>

namespace zarnui {

enum Axis { Across, Downwards };

constexpr Axis other(Axis axis) { return axis == Across ? Downwards : Across; }

// Halves go up on both sides of zero, so that a box keeps its size wherever it stands.
inline float nearest(float value) { return std::floor(value + 0.5f); }

// Also a size or a distance.
struct Point {
    float x = 0, y = 0;

    float& operator[](Axis axis) { return axis == Across ? x : y; }
    float operator[](Axis axis) const { return axis == Across ? x : y; }
    Point operator+(Point point) const { return {x + point.x, y + point.y}; }
    Point operator-(Point point) const { return {x - point.x, y - point.y}; }
    Point operator*(float factor) const { return {x * factor, y * factor}; }
    bool operator==(const Point&) const = default;
};

// A width for each side of a box.
struct Edges {
    Point before, after;  // left and top, right and bottom

    Point sum() const { return before + after; }
    float side(int index) const { return (index < 2 ? before : after)[Axis(index % 2)]; }  // left, top, right, bottom
    Edges operator+(const Edges& edges) const { return {before + edges.before, after + edges.after}; }
};

struct Rect {
    Point start, size;

    Point end() const { return start + size; }
    bool is_empty() const { return !(size.x > 0 && size.y > 0); }
    bool contains(Point point) const
    {
        return point.x >= start.x && point.y >= start.y && point.x < end().x && point.y < end().y;
    }
    Rect moved(Point distance) const { return {start + distance, size}; }
    Rect inset(const Edges& edges) const { return between(start + edges.before, end() - edges.after); }
    Rect within(const Rect& rect) const
    {
        return between({std::max(start.x, rect.start.x), std::max(start.y, rect.start.y)},
                       {std::min(end().x, rect.end().x), std::min(end().y, rect.end().y)});
    }
    Rect united(const Rect& rect) const
    {
        return between({std::min(start.x, rect.start.x), std::min(start.y, rect.start.y)},
                       {std::max(end().x, rect.end().x), std::max(end().y, rect.end().y)});
    }
    Rect snapped() const;  // to the nearest whole pixels
    bool operator==(const Rect&) const = default;

    static Rect between(Point start, Point end)
    {
        return {start, {std::max(end.x - start.x, 0.f), std::max(end.y - start.y, 0.f)}};
    }
};

// How far letters and boxes reach from the baseline that they stand on.
struct Extent {
    float above = 0, below = 0;

    float height() const { return above + below; }
    Extent in_line(float line_height) const  // in its middle
    {
        const float baseline = (line_height + above - below) / 2;
        return {baseline, line_height - baseline};
    }
    void include(const Extent& extent)
    {
        above = std::max(above, extent.above);
        below = std::max(below, extent.below);
    }
};

struct Matrix {
    Point x{1, 0}, y{0, 1}, origin;  // where the two axes and the origin go

    Point operator*(Point point) const { return x * point.x + y * point.y + origin; }
    Matrix operator*(const Matrix& first) const
    {
        return {x * first.x.x + y * first.x.y, x * first.y.x + y * first.y.y, *this * first.origin};
    }
    bool only_moves() const { return x == Point{1, 0} && y == Point{0, 1}; }
    Matrix inverse() const;
    Rect bounds(const Rect& rect) const;

    static Matrix moving(Point distance) { return {{1, 0}, {0, 1}, distance}; }
};

}
