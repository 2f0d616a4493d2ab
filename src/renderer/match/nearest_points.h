// Finds the few points that lie nearest to a place, without looking at all of them.
#pragma once

#include "renderer/match/vectors.h"

#include <span>
#include <vector>

namespace Vantor {

class NearestPoints {
public:
    static constexpr std::size_t most_found = 4;

    struct Point {
        Float3 place;  // finite
        u32 number;
    };

    explicit NearestPoints(std::vector<Point> points);
    std::span<const u32> find(const Float3& place);  // their numbers, until the next call

private:
    void split(std::size_t begin, std::size_t end);
    void search(std::size_t begin, std::size_t end, const Float3& place);
    void consider(const Point& point, const Float3& place);

    // A tree: the point in the middle of a range parts the others along its axis.
    std::vector<Point> points;
    std::vector<u8> axes;

    // The nearest first.
    std::array<u32, most_found> found{};
    std::array<f32, most_found> distances{};  // squared
    std::size_t count = 0;
};

}
