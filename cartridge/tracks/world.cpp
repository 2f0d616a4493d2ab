#include "cartridge/tracks/world.h"

#include "game/core/data/chunks.h"
#include "game/race/course/hierarchy.h"
#include "game/race/course/triggers.h"

#include <algorithm>
#include <cmath>

namespace cartridge {

using namespace game;

constexpr f32 farthest_sight = 400;
constexpr f32 trigger_reach = 2000;

namespace {

struct Box {
    Vec3 min{}, max{};
};

struct Record {
    std::string name;
    Mat3 axes;
    Vec3 position;
    Box box{};
    u32 key = 0;
    s32 first_child = -1;
    bool ends_chain = false;

    bool is_piece() const { return box.min.x != box.max.x; }
};

}

static void enclose(Box& box, const ModelFile& file, const Placed& place)
{
    for (const Mesh::Triangle& corners : file.models.at(place.model)[0].mesh.triangles)
        for (const Corner& corner : corners)
            for (const auto axis : {&Vec3::x, &Vec3::y, &Vec3::z}) {
                box.min.*axis = std::min(box.min.*axis, corner.position.*axis);
                box.max.*axis = std::max(box.max.*axis, corner.position.*axis);
            }
    for (const Placed& child : place.children) enclose(box, file, child);
}

static u32 pieces_in_sight(const Record& from, const std::vector<Record>& records)
{
    u32 seen = 0;
    for (std::size_t number = 0; number < records.size() && records[number].is_piece(); ++number) {
        const Record& to = records[number];
        const Vec3 way = to.position - from.position, ahead = way + to.box.min - from.box.max,
                   behind = from.box.min - to.box.max - way;
        if (std::hypot(std::max({ahead.x, behind.x, 0.0f}), std::max({ahead.z, behind.z, 0.0f})) < farthest_sight)
            seen |= 1u << number;
    }
    return seen;
}

static void add_records(File& file, const std::vector<Record>& records)
{
    const auto add = [&](const Vec3& v) { file.add<f32>(v.x, v.y, v.z); };
    for (s32 next = 1; const Record& record : records) {
        file.add_text(record.name, sizeof(SceneRecord::name));
        for (const Vec3& row : {record.axes.right, record.axes.up, record.axes.forward, record.position}) add(row);
        file.add<u32>(0).add<s16>(record.ends_chain ? -1 : next, record.first_child);
        file.add<u32>(pieces_in_sight(record, records), record.key);
        add(record.box.min), add(record.box.max);
        ++next;
    }
}

// The records of a chain lie together, and the chains of their children behind them.
static void add_chain(std::vector<Record>& records, const ModelFile& file, const std::vector<Placed>& places,
                      const std::vector<Pickup>& pickups)
{
    std::size_t parent = records.size();
    for (const Placed& place : places) {
        records.push_back({place.model, place.axes, place.position});
        if (place.is_piece) enclose(records.back().box, file, place);
    }
    for (u32 key = 1; const Pickup& pickup : pickups) records.push_back({pickup.type, turned(0), pickup.position, {}, key++});
    records.back().ends_chain = true;

    for (const Placed& place : places) {
        if (!place.children.empty()) {
            records[parent].first_child = s32(records.size());
            add_chain(records, file, place.children, {});
        }
        ++parent;
    }
}

File world_file(std::string_view name, const Scenery& scenery, const std::vector<Pickup>& pickups)
{
    std::vector<Record> records;
    add_chain(records, scenery.file, scenery.places, pickups);

    constexpr u32 chunks = 3, first_chunk = sizeof(ChunkFile), roots = first_chunk + chunks * sizeof(Chunk);
    constexpr u32 tree = roots + sizeof(SceneRoots) + sizeof(SceneRoot), keys = tree + sizeof(TriggerNode);
    File file;
    file.add<u32>(first_chunk, chunks);
    file.add_text("WHDR", 4).add<u32>(roots, tree - roots);
    file.add_text("GDAT", 4).add<u32>(tree, keys - tree);
    file.add_text("GTLD", 4).add<u32>(keys, pickups.size());
    file.add<u32>(1, keys + sizeof(u32) * pickups.size()).add_text(name, sizeof(SceneRoot::name));

    // So few objects need no more than one leaf.
    file.add<u32>(0).add<f32>(-trigger_reach, trigger_reach, -trigger_reach, trigger_reach).add<u16>(pickups.size(), 0, 0, 0);
    for (u32 key = 1; key <= pickups.size(); ++key) file.add<u32>(key);
    add_records(file, records);
    return file;
}

}
