#include "cartridge/tracks/routes.h"

#include "game/track/sections.h"

#include <algorithm>
#include <cmath>

namespace cartridge {

using namespace game;

constexpr s32 circuit_gates = 6, square_gates = 4;
constexpr f32 gate_lead = 2;         // a gate stands before its cut, so that every lane's point there is behind it
constexpr f32 lane_spacing = 0.15f;  // of the road's width
constexpr f32 driven_speed = 150, jump_speed = 105;
constexpr f32 grip = 21, braking = 14;  // what computer cars dare, in feet a second in each second
constexpr f32 gravity = 32.2f;

// On a square the gates are where the players start, who look against a gate's direction: towards the middle.
static void add_gates(File& file, const Course& course, Layout layout)
{
    const s32 gates = layout == Layout::Square ? square_gates : circuit_gates;
    file.add<s16>(0, 0, 0, 0, gates, 0);
    for (s32 gate = 0; gate < gates; ++gate) {
        const Cut& cut = course[gate * course.size() / gates];
        const Vec3 place = cut.centre - cut.ahead * gate_lead;
        const Vec3 direction = unit(layout == Layout::Square ? cut.centre : Vec3{cut.ahead.x, 0, cut.ahead.z});
        const f32 radius = cut.outer_edge() + cut_spacing;
        const u32 end = file.size() + sizeof(TrackSection);
        file.add<f32>(place.x, place.y, place.z, direction.x, direction.y, direction.z).add<s32>(radius * radius);
        file.add<u16>(gate == 0 ? TrackSection::start | TrackSection::finish | TrackSection::loop_entry : 0);
        file.bytes.resize(end);
    }
    file.bytes.resize(sizeof(TrackSectionTable));
}

static void add_point(File& file, const Vec3& place)
{
    file.add<s16>(std::lround(place.x), std::lround(place.y), std::lround(place.z));
}

// As fast as the tyres hold, which a bank helps.
static f32 speed_in_bend(const Cut& cut)
{
    const f32 help = gravity * (cut.bend > 0 ? -cut.right.y : cut.right.y);
    const f32 limit = cut.lift > 0 ? jump_speed : driven_speed;
    return std::min(limit, std::sqrt((grip + help) / std::max(std::abs(cut.bend), 1e-6f)));
}

// No faster than from where the brakes reach the speed of every bend ahead.
static f32 speed_at(const Course& course, s32 cut)
{
    constexpr s32 foresight = 24;
    f32 speed = driven_speed;
    for (s32 ahead = 0; ahead < foresight; ++ahead) {
        const f32 there = speed_in_bend(course[cut + ahead]), room = f32(std::max(ahead - 1, 0)) * cut_spacing;
        speed = std::min(speed, std::sqrt(there * there + 2 * braking * room));
    }
    return speed;
}

File route_file(const Course& course, Layout layout)
{
    File file;
    add_gates(file, course, layout);
    file.add<u16>(course.size(), 0).add<u32>(0, 0, 0).add<u16>(course.size());
    for (const Cut& cut : course.cuts) add_point(file, cut.centre);

    // Cars take the lanes in turn and line up left and right in turn.
    for (const f32 lane : {-0.5f, 0.5f, -1.5f, 1.5f}) {
        file.add<u16>(course.size(), 0).add<u32>(0);
        for (s32 i = 0; i < course.size(); ++i) {
            add_point(file, course[i].at(lane * lane_spacing * course[i].width));
            file.add<u8>(speed_at(course, i), 0);
        }
    }
    return file;
}

}
