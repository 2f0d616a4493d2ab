// A track's world file holds trees of records. Each becomes a node of the scene, or an object.
#pragma once

#include "game/scene/nodes.h"

namespace game {

struct SceneRecord {
    Small<u8> name[16];  // of a model, or of an object's type
    NodeTransform transform;
    u32 flags;
    Small<s16> next_sibling, first_child;  // counted from the tree's first record; -1 for none
    u32 pieces_in_sight;
    u32 key;                // by which triggers know an object
    Vec3 box_min, box_max;  // around its position
};
static_assert(sizeof(SceneRecord) == 104);

struct SceneRoot {
    Ptr<SceneRecord> first;
    Small<u8> name[16];
};

// Its roots follow it, sorted by name.
struct SceneRoots {
    s32 count;
};

inline constexpr Global<Ptr<SceneRoots>> scene_root_chunk{0x801497FC};
inline constexpr Global<Ptr<SceneRoot>> scene_roots{0x80149818};

void build_scene_tree(Ptr<u8> name, Node parent);
extern Routine<void()> clear_scene_roots;

extern Routine<Node(const Vec3& point)> find_zone_node;               // of the piece of track in which it lies
extern Routine<void(Vec3& position, Node node)> node_world_position;  // as if no node were turned
extern Routine<Node(u16 model, Ptr<NodeTransform> transform, s16 views, Node parent, u32 flags)> node_alloc_in_views;
extern Routine<f32(u16 model)> get_model_size;

}
