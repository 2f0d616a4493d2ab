#include "cartridge/tracks/tracks.h"

#include <cmath>

namespace cartridge {

// x, height, z, width, bank, jump. Each begins on a straight, where the cars line up in either direction.
constexpr Point wide_and_banked[] = {
    {-440, 0, 0, 84},         {-440, 0, 310, 84, 0.1f},   {-290, 0, 590, 84, 0.2f},  {30, 2, 650, 84, 0.2f},
    {290, 4, 450, 84, 0.14f}, {390, 6, 120, 80, 0.06f},   {470, 4, -210, 84, 0.12f}, {380, 2, -530, 84, 0.2f},
    {60, 0, -670, 84, 0.2f},  {-280, 0, -590, 84, 0.18f}, {-440, 0, -310, 84, 0.1f},
};

constexpr Point hills[] = {
    {-400, 0, 0, 72},           {-400, 4, 270, 72, 0.06f},  {-270, 20, 500, 72, 0.12f}, {-10, 38, 570, 72, 0.12f},
    {230, 34, 440, 72, 0.1f},   {350, 20, 190, 76},         {440, 12, -70, 76, 0, 6},   {530, 10, -330, 76, 0.06f},
    {490, 14, -580, 76, 0.14f}, {250, 24, -670, 72, 0.12f}, {20, 22, -560, 72, 0.04f},  {-230, 10, -500, 72, 0.08f},
    {-390, 1, -280, 72, 0.06f},
};

constexpr Point tight[] = {
    {-380, 0, 0, 64},   {-380, 0, 240, 64, 0.04f}, {-280, 3, 420, 68, 0.1f},  {-80, 6, 430, 68, 0.1f},    {40, 8, 280, 64},
    {180, 8, 170, 64},  {380, 5, 150, 68, 0.08f},  {490, 2, -20, 68, 0.1f},   {410, 0, -210, 68, 0.08f},  {220, 0, -270, 64},
    {100, 2, -400, 64}, {-70, 4, -520, 64, 0.06f}, {-280, 2, -460, 68, 0.1f}, {-380, 0, -250, 64, 0.04f},
};

constexpr Point causeway[] = {
    {-330, 45, 0, 52},          {-330, 45, 230, 52, 0, 4},  {-315, 47, 470, 56, 0.08f},  {-160, 52, 700, 56, 0.16f},
    {130, 56, 710, 56, 0.16f},  {310, 54, 490, 56, 0.08f},  {330, 50, 190, 52, 0, 5},    {330, 50, -190, 52, 0, 5},
    {310, 54, -490, 56, 0.08f}, {130, 56, -710, 56, 0.16f}, {-160, 52, -700, 56, 0.16f}, {-315, 47, -470, 56, 0.08f},
    {-330, 45, -230, 52},
};

static Course ring(f32 radius)
{
    constexpr s32 count = 12;
    std::vector<Point> points;
    for (s32 i = 0; i < count; ++i) {
        const f32 angle = 2 * pi * f32(i) / count;
        points.push_back({-radius * std::cos(angle), 0, radius * std::sin(angle), 40});
    }
    return cut_course(points);
}

// The same from each side of the square, so that no player starts better than another.
static std::vector<Mound> four_times(std::initializer_list<Mound> quarter, const Mound& middle)
{
    std::vector<Mound> mounds{middle};
    for (Mound mound : quarter)
        for (s32 side = 0; side < 4; ++side) {
            mounds.push_back(mound);
            mound.x = std::exchange(mound.z, -mound.x);
            mound.heading += pi / 2;
        }
    return mounds;
}

static Track stunt_square()
{
    const Mound table{0, 0, 0, 220, 220, 70, 70, 18, 18};
    const Mound slanted{215, 215, pi / 4, 90, 110, 50, 8, 6, 15};
    const Mound steep{520, 190, 0, 90, 110, 50, 10, 22, 22};
    const Mound low{520, -230, 0, 90, 130, 60, 30, 9, 9};
    return {14, "PARK", Layout::Square, Region::Desert, Light::Day, ring(420), 600, four_times({slanted, steep, low}, table)};
}

static Track battle_square()
{
    const Mound platform{0, 0, 0, 150, 150, 60, 60, 6, 6};
    const Mound block{130, 130, pi / 4, 90, 30, 90, 30, 16, 16};
    const Mound pillar{310, 310, 0, 40, 40, 40, 40, 28, 28};
    return {6, "YARD", Layout::Square, Region::City, Light::Evening, ring(290), 400, four_times({block, pillar}, platform)};
}

const std::vector<Track>& tracks()
{
    static const std::vector<Track> all{
        {0, "BOWL", Layout::Circuit, Region::City, Light::Day, cut_course(wide_and_banked)},
        {1, "HILLS", Layout::Circuit, Region::Farmland, Light::Day, cut_course(hills)},
        {2, "WOODS", Layout::Circuit, Region::Forest, Light::Day, cut_course(tight)},
        {3, "BOWL2", Layout::Circuit, Region::City, Light::Evening, cut_course(wide_and_banked)},
        {4, "HILLS2", Layout::Circuit, Region::Farmland, Light::Evening, cut_course(hills)},
        {5, "WOODS2", Layout::Circuit, Region::Forest, Light::Evening, cut_course(tight)},
        battle_square(),
        stunt_square(),
        {18, "CAUSEWAY", Layout::Causeway, Region::Sea, Light::Day, cut_course(causeway)},
    };
    return all;
}

}
