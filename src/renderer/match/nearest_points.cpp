/*
 * Sorts points into a k-d tree that lies in the array itself, without nodes or links: the middle
 * of a range is its root, and the halves are its branches. The search must therefore cut ranges
 * just as the build did. The result is a view of a member buffer, so each search overwrites the
 * one before.
 */
#include "renderer/match/nearest_points.h"

namespace Vantor {

constexpr std::size_t largest_leaf = 8;

NearestPoints::NearestPoints(std::vector<Point> given) : points(std::move(given)), axes(points.size())
{
    split(0, points.size());
}

void NearestPoints::split(std::size_t begin, std::size_t end)
{
    // Ranges of up to eight stay unsorted and have no axis set. search scans them at the same
    // limit, so it doesn't read those axes.
    if (end - begin <= largest_leaf) return;
    const std::span range = std::span(points).subspan(begin, end - begin);
    Bounds bounds;
    for (const Point& point : range) bounds.include(point.place);
    const std::size_t axis = bounds.longestAxis(), middle = (begin + end) / 2;
    std::ranges::nth_element(range, range.begin() + std::ptrdiff_t(middle - begin), {},
                             [axis](const Point& point) { return point.place[axis]; });
    axes[middle] = u8(axis);
    split(begin, middle);
    split(middle + 1, end);
}

std::span<const u32> NearestPoints::find(const Float3& place)
{
    count = 0;
    search(0, points.size(), place);
    return std::span(found).first(count);
}

void NearestPoints::search(std::size_t begin, std::size_t end, const Float3& place)
{
    if (end - begin <= largest_leaf) {
        for (std::size_t i = begin; i < end; ++i) consider(points[i], place);
        return;
    }
    const std::size_t middle = (begin + end) / 2;
    const f32 offset = place[axes[middle]] - points[middle].place[axes[middle]];
    const auto searchSide = [&](bool isLower) { isLower ? search(begin, middle, place) : search(middle + 1, end, place); };
    searchSide(offset < 0);
    // With an offset of 3 all points beyond the middle are at least 9 away in squares. They are
    // skipped once four are found and the fourth is no further than that.
    if (count == most_found && offset * offset >= distances.back()) return;
    consider(points[middle], place);
    searchSide(offset >= 0);
}

void NearestPoints::consider(const Point& point, const Float3& place)
{
    const f32 distance = squaredDistance(point.place, place);
    if (count == most_found && distance >= distances.back()) return;
    count = std::min(count + 1, most_found);
    std::size_t i = count - 1;
    for (; i > 0 && distances[i - 1] > distance; --i) {
        distances[i] = distances[i - 1];
        found[i] = found[i - 1];
    }
    distances[i] = distance;
    found[i] = point.number;
}

}
