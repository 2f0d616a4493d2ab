/*
 * Turns the records of a track's tree into nodes or objects, and finds places and sizes in the
 * scene. build_scene_tree looks up the root by name, sets the globals that the recursion reads,
 * and starts build_scene_hierarchy, which walks a chain of siblings and then descends to their
 * children. build_named_scene also sets up the track data and returns the first plain node.
 */
#include "game/race/course/hierarchy.h"

#include "base/errors.h"
#include "game/core/game_state.h"
#include "game/library/memory.h"
#include "game/race/course/objects.h"
#include "game/scene/models.h"
#include "game/track/geometry.h"

#include <string>

namespace game {

extern Routine<void(Ptr<SceneRecord> first, Node parent)> build_scene_hierarchy;
extern Routine<Node(Ptr<u8> name, Node parent)> build_named_scene;

constexpr Global<Ptr<SceneRecord>> scene_records{0x80149B80};
constexpr Global<Node> first_scene_node{0x80149D90};
constexpr Global<Ptr<SceneRecord>> record_being_built{0x80149D94};

static Ptr<SceneRecord> record(s16 number) { return number < 0 ? nullptr : address_of(scene_records[number]); }

static Node build_plain_node(SceneRecord& record, Node parent)
{
    // In the demonstration race plain nodes are hidden in each view but the first.
    const u32 other_views = node_hidden_in(all_views & ~1u);
    const Node node = node_alloc(find_model(address_of(record.name)), address_of(record.transform), parent,
                                 record.flags | (state_flags & state_demo_race ? other_views : 0));
    // A box with no extent in x and none in y counts as no box, whatever its z.
    const bool has_box = record.box_min.x != record.box_max.x || record.box_min.y != record.box_max.y;
    if (node && !parent && has_box) node_build_box_vertices(record.box_min, record.box_max, node);
    return node;
}

GAME_ROUTINE(0x800AC3D8, void, build_scene_hierarchy)(Ptr<SceneRecord> first, Node parent)
{
    Node first_node;
    for (Ptr<SceneRecord> one = first; one; one = record(one->next_sibling)) {
        record_being_built = one;
        // The answer is also true for an object that this race leaves out, so its record gets no
        // plain node either.
        if (build_model_hierarchy(one.as<u8>(), parent, nullptr, true, -1, true, false)) continue;
        const Node node = build_plain_node(*one, parent);
        if (!first_scene_node) first_scene_node = node;
        if (!first_node) first_node = node;
    }

    // As the game does: it counts on each record having made one node, so objects must stand last in their chain.
    Node node = first_node;
    // Children come in a second pass so that their nodes take no numbers between those of the
    // siblings. With a first node 5, the third record's children get node 7 as their parent.
    for (Ptr<SceneRecord> one = first; one; one = record(one->next_sibling), ++node.number)
        if (one->first_child >= 0) build_scene_hierarchy(record(one->first_child), node);
}

void build_scene_tree(Ptr<u8> name, Node parent)
{
    const Local<SceneRoot> key;
    std::string letters;
    for (s32 i = 0; i + 1 < s32(sizeof(key->name)) && name[i]; ++i) letters += char(key->name[i] = name[i]);
    const auto root =
        game_bsearch(key, scene_roots, scene_root_chunk->count, sizeof(SceneRoot), compare_key_name).as<SceneRoot>();
    if (!root) base::fail("The world file has no track \"%s\"", letters.c_str());

    first_scene_node = Node();
    // record() counts from here, so this must be set before the first link is followed.
    scene_records = root->first;
    build_scene_hierarchy(root->first, parent);
}

GAME_ROUTINE(0x800AC668, Node, build_named_scene)(Ptr<u8> name, Node parent)
{
    build_scene_tree(name, parent);
    setup_track_data();
    return first_scene_node;
}

GAME_ROUTINE(0x800AB528, void, clear_scene_roots)()
{
    scene_roots = nullptr;
    scene_records = nullptr;
}

// A box is open at its top.
GAME_ROUTINE(0x800AB53C, Node, find_zone_node)(const Vec3& point)
{
    for (Ptr<SceneRecord> one = scene_records; one; one = record(one->next_sibling)) {
        // Boxes are measured from the record's position, so the point is moved first. Only the top
        // chain of the tree is searched, and the first box that fits wins.
        const Vec3 place = point - one->transform.position, &min = one->box_min, &max = one->box_max;
        if (place.x >= min.x && place.x <= max.x && place.y >= min.y && place.z >= min.z && place.z <= max.z)
            return node_find_by_model_name(one.as<u8>());
    }
    return {};
}

GAME_ROUTINE(0x800ABBD0, void, node_world_position)(Vec3& position, Node node)
{
    position = node->transform->position;
    while ((node = node_find_parent_of(node))) position += node->transform->position;
}

GAME_ROUTINE(0x800AB70C, Node, node_alloc_in_views)(u16 model, Ptr<NodeTransform> transform, s16 views, Node parent, u32 flags)
{
    // The xor turns the views that see the node into those that don't.
    return node_alloc(model, transform, parent, node_hidden_in(u32(views) ^ all_views) | flags);
}

GAME_ROUTINE(0x800ABB58, f32, get_model_size)(u16 model)
{
    const Ptr<ObjectHeader> header = model_header(model);
    return header ? header->radius : 0;
}

}
