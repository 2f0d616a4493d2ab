// The 3D scene: a forest of nodes in one table. A node has a model and a place in the world; its children follow it.
#pragma once

#include "game/library/vector.h"

namespace game {

struct ObjectNode;
inline constexpr Global<ObjectNode[600]> nodes{0x8012E700};
using Node = Index<nodes>;

struct NodeTransform {
    Mat3 rotation;
    Vec3 position;
};

struct ObjectNode {
    u32 flags;
    u32 model;  // its address, or the first of a box's vertices
    Ptr<NodeTransform> transform;
    f32 scale;
    f32 _10;
    Small<s16> model_handle;
    Small<Node> first_child;
    Small<Node> next_sibling;
    Small<s16> light_mode;
    Ptr<void> lights;
    u32 parameters[4];  // for the model's own routines
    u32 _30, word34, word38, word3c, _40;
};
static_assert(sizeof(ObjectNode) == 68);

inline constexpr Global<s32> node_count{0x80156990};  // one more than the highest number in use
inline constexpr Global<Node> first_root{0x8015B254};
inline constexpr Global<s32> transform_count{0x80156BAC};
inline constexpr Global<s32> box_vertex_count{0x80156CE0};

inline constexpr Global<Mat3> initial_rotation{0x8011418C};  // of what is put into the scene

constexpr u32 node_disabled = 1u << 31;  // not drawn, nor what is below it

// Groups of flags: bits 0 to 3 hide a node in that view, the others are drawing options.
constexpr u32 all_views = 0xF;

// Which nodes get their flags changed. A chain is a node with the siblings behind it, and all that is below them.
enum class SetFlags : s32 { Disable, Node, Subtree, Chain };
enum class ClearFlags : s32 { Node, Subtree, Chain };

// What moves or acts in the scene.
struct GameObject {
    Ptr<GameObject> next;
    Small<s16> _4;
    Small<Node> node;
    Small<s16> car;
    GAP(0x0A, 0x10)
    f32 start_time;
    Ptr<void(GameObject& object, s32 event)> update;
};
static_assert(sizeof(GameObject) == 24);
extern Routine<void()> game_objects_update;

extern Routine<void()> scene_reset;
extern Routine<void()> unload_scene;  // with all resources that are not kept
extern Routine<Node(s16 model, Ptr<NodeTransform> transform, Node parent, u32 flags)> node_alloc, node_alloc_short;
extern Routine<Ptr<NodeTransform>()> transform_slot_alloc;
extern Routine<void(const Vec3& corner, const Vec3& opposite, Node node)> node_build_box_vertices;

// A missing parent stands for the roots of the scene.
extern Routine<void(Node node, Node parent)> node_link_child, node_reparent;
extern Routine<Node(Node node)> node_last_sibling, node_find_prev_sibling, node_find_parent_of;
extern Routine<Node(Node first_child)> node_find_parent;
extern Routine<Node(Ptr<u8> name)> node_find_by_model_name;

extern Routine<void(Node node, SetFlags reach, u32 groups)> node_set_flags;
extern Routine<void(Node node, ClearFlags reach, u32 groups)> node_clear_flags;

extern Routine<Ptr<NodeTransform>(Node node)> node_get_transform;
extern Routine<void(Node node, Ptr<Vec3> position, Ptr<Mat3> rotation)> node_set_transform;  // changes what is given
extern Routine<void(Node node, f32 dx, f32 dy, f32 dz, f32 x, f32 y, f32 z)> node_orient_to_direction;

extern Routine<void(Node node, u32 value, s32 slot)> node_set_param;  // a negative slot stands for all
extern Routine<void(Node node, s16 mode, Ptr<void> lights)> node_set_lights;
extern Routine<void(Node node, const u32& word)> node_set_word3c;
extern Routine<bool(s16 model, s16 slot, u16 value)> model_set_entry_value;  // a negative slot stands for all

// These show and hide an object's node, and return whether it is shown. A negative view stands for all.
extern Routine<s32(const GameObject& object, s32 shown)> object_set_node_hidden;
extern Routine<s32(s32 view, const GameObject& object, s32 shown)> node_update_flags_by_state;

}
