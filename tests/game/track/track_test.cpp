#include "tests/game/track/track.h"

#include "cartridge/tracks/collision.h"
#include "game/core/game_state.h"
#include "game/library/maths.h"
#include "game/library/rotations.h"
#include "tests/game/loaded_game.h"

#include <numbers>
#include <random>

using namespace game;
using cartridge::Face, cartridge::File, cartridge::Material;

namespace {

constexpr f32 pi = std::numbers::pi_v<f32>;
constexpr Mat3 level{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};

testing::AssertionResult near(const Vec3& a, const Vec3& b, f32 tolerance = 0.001f)
{
    if (vec3_length(a - b) <= tolerance) return testing::AssertionSuccess();
    return testing::AssertionFailure() << a.x << ' ' << a.y << ' ' << a.z << " is not " << b.x << ' ' << b.y << ' ' << b.z;
}

// How much of a line lies before a face that it enters from the front, by signed volumes. It knows no cells and no frames.
std::optional<f32> first_hit(const std::vector<Face>& faces, const Vec3& start, const Vec3& line)
{
    std::optional<f32> first;
    for (const Face& face : faces) {
        const Vec3 normal = face.normal();
        const f32 part = dot(face.corners[0] - start, normal) / dot(line, normal);
        if (dot(line, normal) >= 0 || part < 0 || part > first.value_or(1)) continue;
        bool inside = true;
        for (Vec3 last = face.corners.back(); const Vec3& corner : face.corners)
            inside &= dot(cross(corner - last, start - last), line) >= 0, last = corner;
        if (inside) first = part;
    }
    return first;
}

class Tracks : public LoadedGame {
    std::mt19937 generator{1};

protected:
    f32 random(f32 reach) { return (f32(generator() % 20001) / 10000 - 1) * reach; }

    // Somewhere above the road, or the floor of a square.
    Vec3 random_place(const cartridge::Track& track)
    {
        if (track.half_side) return {random(track.half_side - 1), 35 + random(5), random(track.half_side - 1)};
        const cartridge::Cut& cut = track.course[s32(generator() % 1000)];
        return cut.at(random(cut.width / 2 - 4), 10 + random(5)) + cut.ahead * random(12);
    }

    static void load(const File& file)
    {
        track_geometry_file = Ptr<TrackGeometry>(free_memory);
        write_bytes(track_geometry_file, file.bytes);
        setup_track_data();
    }
};

TEST_F(Tracks, AreHitWhereTheirTrianglesAre)
{
    for (const cartridge::Track& track : cartridge::tracks()) {
        SCOPED_TRACE(track.name);
        load_track(track.number);
        const std::vector<Face> faces = faces_of(track);
        s32 hits = 0, misses = 0, different = 0;
        for (s32 i = 0; i < 300; ++i) {
            const Vec3 start = random_place(track), line{random(300), random(40) - 25, random(300)};
            const std::optional<f32> part = first_hit(faces, start, line);
            Vec3 end = start + line;
            Mat3 frame = level;
            const bool hit = bool(track_segment_cast(start, end, frame, 0.05f, true, no_surface));
            ++(hit ? hits : misses);
            // Corners are stored in 32nds, and a flat line makes much of that.
            const Vec3 error = end - (start + line * part.value_or(1));
            different += hit != part.has_value() || std::abs(dot(error, frame.up)) > 0.05f || vec3_length(error) > 2;
        }
        EXPECT_LE(different, 1);
        EXPECT_GT(std::min(hits, misses), 5);
    }
}

TEST_F(Tracks, HaveGroundEverywhere)
{
    for (const cartridge::Track& track : cartridge::tracks()) {
        SCOPED_TRACE(track.name);
        load_track(track.number);
        const std::vector<Face> faces = faces_of(track);
        for (s32 i = 0; i < 200; ++i) {
            const Vec3 start = random_place(track), down{0, -100, 0};
            const Vec3 under = start + down * first_hit(faces, start, down).value();
            Vec3 point = under + Vec3{0, 0.1f, 0}, ground;
            Mat3 frame;
            ASSERT_TRUE(track_ground_probe(point, ground, frame));
            ASSERT_TRUE(near(ground, under, 0.12f));
        }
    }
}

const Face floor_face{Material::Road, {{0, 0, 0}, {100, 0, 0}, {100, 0, 100}, {0, 0, 100}}};

TEST_F(Tracks, ProbesReachFarDownAndALittleUpAndAside)
{
    load(cartridge::collision_file({floor_face}));
    const struct {
        Vec3 point;
        bool found;
        Vec3 moved_to;
    } cases[] = {
        {{50, 249, 50}, true, {50, 249, 50}},  {{50, 251, 50}, false, {50, 251, 49}},    {{50, -19, 50}, true, {50, -19, 50}},
        {{50, -20, 50}, false, {50, -20, 49}}, {{-0.05f, 1, 50}, true, {-0.05f, 1, 50}}, {{-0.5f, 1, 50}, true, {0.5f, 1, 50}},
        {{50, 1, -0.5f}, true, {50, 1, 0.5f}}, {{50, 1, 100.5f}, true, {50, 1, 99.5f}},  {{5000, 1, 0}, false, {5000, 1, -1}},
    };
    for (auto [point, found, moved_to] : cases) {
        Vec3 ground{};
        Mat3 frame;
        EXPECT_EQ(bool(track_ground_probe(point, ground, frame)), found);
        EXPECT_TRUE(near(point, moved_to));
        EXPECT_TRUE(near(ground, found ? Vec3{point.x, 0, point.z} : Vec3{}));
    }
}

TEST_F(Tracks, CastsKnowRadiusKindsAndCorners)
{
    load(cartridge::collision_file({{Material::Fence, {{-90, 0, -50}, {-90, 0, -150}, {-90, 9, -150}, {-90, 9, -50}}},
                                    {Material::Fence, {{-80, 0, -150}, {-80, 0, -50}, {-80, 9, -50}, {-80, 9, -150}}},
                                    {Material::Wall, {{-99, 0, -150}, {-99, 0, -50}, {-99, 9, -50}, {-99, 9, -150}}}}));
    const auto stops_at = [](f32 height, f32 radius, s32 ignored) {
        Vec3 end{-120, height, -120};
        Mat3 frame;
        track_segment_cast({64, height, 64}, end, frame, radius, false, ignored);  // through the corner of four quadrants
        return std::round(end.x);
    };
    EXPECT_EQ(stops_at(5, 0, no_surface), -80);
    EXPECT_EQ(stops_at(5, 0, s32(Surface::Fence)), -99);
    EXPECT_EQ(stops_at(9.4f, 0.5f, no_surface), -80);
    EXPECT_EQ(stops_at(9.6f, 0.5f, no_surface), -120);
    track_polygons[1].flags = u16(Surface::Absent);
    EXPECT_EQ(stops_at(5, 0, no_surface), -99);
}

TEST_F(Tracks, DamagedFilesAndLostPointsEnd)
{
    load(cartridge::collision_file({floor_face}));
    Mat3 frame;
    Vec3 end{NAN, 0, INFINITY}, outside{5000, 0, 0};
    EXPECT_FALSE(track_segment_cast({-5, 1, -5}, end, frame, 1, true, no_surface));
    collision_cells[0].next = 0;
    EXPECT_FALSE(track_ground_probe(outside, end, frame));
}

TEST_F(Tracks, ListsUnpackTheirRuns)
{
    File file;
    file.add<u16>(0, 1, 1, 0, 0, 8, 0, 0);
    file.add<s16>(-1, CollisionCell::far_list << 1, -8, 8, -8, 8, 0, 0, 0, 0);
    file.add<u16>(0, 5, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0);
    file.add<u8>(0x00, 0x05, 0xE3, 0x01, 0x00, 0xE1, 0x02, 0);  // the last number has no run, whatever follows it
    file.bytes.resize(file.size() + 0x10000);
    file.add<u8>(4).add<u16>(0x2007, 0xF000);  // the second run is longer than the list
    load(file);

    EXPECT_EQ(Outline(track_polygons[0]).path_node, 0xE102);
    const auto list = [](u16 quadrant, s32 first) {
        const PolygonList numbers(collision_cells, quadrant, first);
        return std::vector<u16>(numbers.begin(), numbers.end());
    };
    EXPECT_EQ(list(0, -1), std::vector<u16>());
    EXPECT_EQ(list(1, -1), (std::vector<u16>{0x1001, 0x1000, 8, 7}));
    EXPECT_EQ(list(1, 8), (std::vector<u16>{8, 0x1001, 0x1000, 7}));
}

// Two nodes over the floor: the one at its far edge comes first, so that the floor's segment ends at node 0.
class Paths : public Tracks {
protected:
    TrackPathNode *start, *end;

    void lay(u16 shape)
    {
        load(cartridge::collision_file({floor_face}));
        track_polygons[0].flags = shape;
        Global<Ptr<u8>>(0x80152568)[4] = 1;  // the floor's node
        track_geometry->path_nodes = 2;
        track_path_nodes = Ptr<TrackPathNode>(free_memory + 0x1000);
        start = &track_path_nodes[1], end = &track_path_nodes[0];
        *start =
            *end = {{50, 0, 0}, level, level.right, level.forward, level.forward, 100, 100, 0, 0, {-50, 0}, {50, 0}, 0, 0, {}};
        end->position.z = 100;
    }
};

TEST_F(Paths, CurvedRoadsTwistAndBulge)
{
    lay(TrackPolygon::curved);
    end->across = {std::cos(0.2f), std::sin(0.2f), 0};
    start->left_rise = start->right_rise = end->left_rise = end->right_rise = -0.1f;
    Vec3 local, point{50, 10, 50}, ground;
    Mat3 frame;
    track_path_position(track_polygons[0], 1, point, local, frame);
    EXPECT_NEAR(local.y, 9.9f - 2.475f, 0.01f);  // a parabola that leaves at a slope of 0.1 rises by 2.5
    track_path_position(track_polygons[0], 1, {100, 50 * std::sin(0.2f), 100}, local, frame);
    EXPECT_NEAR(local.y, -50 * (1 - std::cos(0.2f)) * std::sin(0.2f), 0.01f);

    ASSERT_TRUE(track_ground_probe(point, ground, frame));
    EXPECT_TRUE(near(frame.up, {-std::sin(0.1f), std::cos(0.1f), 0}));
}

TEST_F(Paths, TubesHaveGroundAllAround)
{
    lay(TrackPolygon::tube);
    for (TrackPathNode* const node : {start, end}) node->width = 32.5f, node->length = 10, node->end_slope = 100;  // radius 20
    const struct {
        Vec3 point, ground;
    } cases[] = {
        {{55, 3, 50}, {55, 0, 50}}, {{45, 36, 50}, {45, 40, 50}}, {{75, 20, 50}, {80, 20, 50}},
        {{31, 8, 50}, {28, 4, 50}}, {{69, 32, 50}, {72, 36, 50}},
    };
    for (auto [point, expected] : cases) {
        Vec3 ground;
        Mat3 frame;
        ASSERT_TRUE(track_ground_probe(point, ground, frame));
        EXPECT_TRUE(near(ground, expected));
    }
    Vec3 outside{90, 20, 50}, ground;
    Mat3 frame;
    EXPECT_FALSE(track_ground_probe(outside, ground, frame));
}

TEST_F(Tracks, CircuitsHaveTheirGatesInOrderBothWays)
{
    for (const cartridge::Track& track : cartridge::tracks())
        for (const bool backwards : {false, true}) {
            if (backwards && track.layout != cartridge::Layout::Circuit) continue;
            SCOPED_TRACE(track.name);
            load_track(track.number, backwards);
            if (track.layout == cartridge::Layout::Square) continue;
            s32 seconds = 0;
            for (s32 number = 0; number < track_sections->section_count; ++number) {
                const TrackSection& section = track_sections->sections[number];
                EXPECT_EQ(section.main_point, number * track.course.size() / 6);
                for (const s16 point : section.list_point) EXPECT_EQ(point, section.main_point);
                seconds += section.time_first;
            }
            EXPECT_NEAR(lap_length, f32(track.course.size()) * cartridge::cut_spacing, 100);
            EXPECT_NEAR(seconds, 35, 11);
        }
}

struct Branch {
    TrackBranch::Kind kind;
    std::vector<Vec3> points;
};

// A lead-in of 200 up the z axis to the corner of a square of 200, with a point every 50. Gates 1 to 3 stand on its sides.
void load_square(const std::vector<Branch>& branches, u16 flags_of_gate_2 = 0, u8 speed = 10)
{
    std::vector<Vec3> route{{0, 0, -200}};
    for (const Vec3& step : {Vec3{0, 0, 50}, Vec3{0, 0, 50}, Vec3{50, 0, 0}, Vec3{0, 0, -50}, Vec3{-50, 0, 0}})
        for (s32 i = 0; i < 4; ++i) route.push_back(route.back() + step);
    route.pop_back();

    File file;
    file.add<s16>(0, 0, 0, 0, 4, 0);
    const auto add_gate = [&](f32 x, f32 z, f32 along_x, f32 along_z, u16 flags) {
        file.add<f32>(x, 0, z, along_x, 0, along_z).add<s32>(70 * 70).add<u16>(flags).add_text("", 50);
    };
    add_gate(-30, -300, 0, 1, TrackSection::start);  // the route only comes near it
    add_gate(0, -10, 0, 1, TrackSection::loop_entry | TrackSection::finish);
    add_gate(90, 200, 1, 0, flags_of_gate_2);
    add_gate(200, 110, 0, -1, 0);
    file.bytes.resize(sizeof(TrackSectionTable));

    std::vector<Vec3> all = route;
    file.add<u16>(route.size(), 0, 0, 0).add<u8>(branches.size()).add_text("", 7);
    for (const Branch& branch : branches) {
        file.add<u8>(branch.kind).add_text("", 9).add<u16>(branch.points.size(), 0, 0);
        all.insert(all.end(), branch.points.begin(), branch.points.end());
    }
    file.add<u16>(all.size());
    for (const Vec3& point : all) file.add<s16>(point.x, point.y, point.z);
    for (s32 lane = 0; lane < lane_count; ++lane) {
        file.add<u16>(route.size(), 0, 0, 0);
        for (const Vec3& point : route) file.add<s16>(point.x, point.y, point.z).add<u8>(speed, 0);
    }
    track_section_file = Ptr<TrackSectionTable>(free_memory);
    write_bytes(track_section_file, file.bytes);
    load_track_sections();
    build_track_sections();
}

TEST_F(Tracks, RoutesCloseBehindTheirLeadIn)
{
    load_square({});
    const TrackSectionTable& table = track_sections;
    for (s32 number = 0; const auto& [point, length] : {std::pair(0, 200), {4, 300}, {10, 200}, {14, 300}}) {
        EXPECT_EQ(table.sections[number].main_point, point);
        EXPECT_EQ(table.sections[number++].length_to_next, length);
    }
    EXPECT_EQ(lead_in_distance, 200);
    EXPECT_EQ(lap_length, 800);
    EXPECT_EQ(track_next_index(19, 3), 4);
    EXPECT_EQ(main_route_distance(18, 5), 150);
    EXPECT_EQ(main_route_distance(18, 3), -1);

    EXPECT_EQ(table.start_time, 20 + 10 + 2);
    EXPECT_EQ(table.sections[1].time_first, 45);  // the first walk ends at the finish
    EXPECT_EQ(table.sections[1].time_lap, 30 + 2);
    EXPECT_EQ(table.sections[3].time_lap, 30);

    race_restart_flag = 1;
    track_section_file = nullptr;
    build_track_sections();
    EXPECT_EQ(table.sections[1].time_lap, 30 + 2);
}

TEST_F(Tracks, OddSectionsStillGetTimes)
{
    load_square({}, 0, 0);
    EXPECT_EQ(track_sections->sections[2].time_lap, 200);

    // From a start inside the lap, the first walk goes round once more.
    load_square({}, TrackSection::start);
    track_section_file->sections[0].flags = 0;
    load_track_sections();
    build_track_sections();
    EXPECT_EQ(track_sections->sections[1].time_first, 30);

    // A finish that no lap comes back to, and more gates than there is room for.
    track_section_file->sections[0].flags = TrackSection::finish;
    track_section_file->section_count = 300;
    load_track_sections();
    build_track_sections();
    EXPECT_EQ(track_sections->section_count, 10);
}

TEST_F(Tracks, BranchesJoinTheNearestRoutes)
{
    load_square({{TrackBranch::Open, {{0, 0, 140}, {50, 9, 170}, {120, 0, 170}, {190, 0, 150}}},
                 {TrackBranch::Open, {{120, 0, 160}, {100, -7, 10}}},
                 {TrackBranch::Apart, {{900, 0, 900}}}});
    const struct {
        s32 start_route, start_point, end_route, end_point, section;
    } links[] = {{-1, 7, -1, 13, 1}, {0, 2, -1, 18, 2}, {-1, 0, -1, 1, -1}};
    for (s32 number = 0; const auto& link : links) {
        const TrackBranch& branch = track_routes->branches[number++];
        EXPECT_EQ(branch.start_link_route, link.start_route);
        EXPECT_EQ(branch.start_link_point, link.start_point);
        EXPECT_EQ(branch.end_link_route, link.end_route);
        EXPECT_EQ(branch.end_link_point, link.end_point);
        EXPECT_EQ(branch.start_section, link.section);
    }
    EXPECT_EQ(track_sections->sections[2].branch_point[0], 2);
    EXPECT_TRUE(near(track_bounds_min->place(), {0, -7, -200}));
    EXPECT_TRUE(near(track_bounds_max->place(), {200, 9, 200}));

    s32 route = 0, point = 0;
    EXPECT_EQ(route_next_point(0, 3, nullptr, point), main_route);
    EXPECT_EQ(point, 13);
    branch_point_to_main_point(1, 0, route, point, 0);
    EXPECT_EQ(point, 18);
}

TEST_F(Tracks, RotationsTurnAsTheirHeaderSays)
{
    const auto turned = [](const auto& rotate) {
        Mat3 matrix = level;
        rotate(pi / 2, matrix);
        return matrix;
    };
    EXPECT_TRUE(near(turned(mat3_rotate_x).forward, {0, 1, 0}));
    EXPECT_TRUE(near(turned(mat3_rotate_y).forward, {-1, 0, 0}));
    EXPECT_TRUE(near(turned(mat3_rotate_y_local).forward, {-1, 0, 0}));
    EXPECT_TRUE(near(turned(mat3_rotate_z).right, {0, -1, 0}));
    for (const f32 sine : {-1.0f, -0.3f, 0.0f, 0.9f, 1.0f}) EXPECT_NEAR(fast_asinf(sine, false), std::asin(sine), 1e-5);
}

}
