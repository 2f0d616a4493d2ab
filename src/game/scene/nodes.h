// The 3D scene: a forest of nodes in one table. A node has a model and a place in the world; its children follow it.
#pragma once

#include "game/core/data/model_file.h"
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
    u32 box;  // of a piece of track: its first vertex, and below that three bits that are set
    Ptr<NodeTransform> transform;
    f32 scale;
    f32 _10;
    Small<s16> model_handle;
    Small<Node> first_child;
    Small<Node> next_sibling;
    Small<s16> light_mode;
    Ptr<void> lights;
    Ptr<TextureHeader> images[object_slots];  // in place of the model's own
    u32 _30, _34;
    Ptr<PaletteHeader> palette;
    u32 colour, skin_colour;  // red, green, blue, alpha
};
static_assert(sizeof(ObjectNode) == 68);

inline constexpr Global<s32> node_count{0x80156990};  // one more than the highest number in use
inline constexpr Global<Node> first_root{0x8015B254};
inline constexpr Global<s32> transform_count{0x80156BAC};
inline constexpr Global<s32> box_vertex_count{0x80156CE0};

inline constexpr Global<Mat3> initial_rotation{0x8011418C};  // of what is put into the scene

inline constexpr Global<Vertex[1024]> box_vertices{0x80157248};

constexpr s16 free_node = -1;  // in place of a model
constexpr u32 box_mark = 7;

// In a node's flags.
constexpr u32 node_in_parents_place = 1 << 7;  // its own transform doesn't count, and may be missing
constexpr u32 node_hidden_in(u32 views) { return views << 8; }
constexpr u32 node_coloured = 1 << 13;
constexpr u32 node_is_skin = 1 << 14;  // lies on its parent's surface
constexpr u32 node_scaled = 1 << 16;
constexpr u32 node_see_through = 1 << 23;
constexpr u32 node_disabled = 1u << 31;  // not drawn, nor what is below it

// Groups of flags: bits 0 to 3 hide a node in that view, the others are drawing options.
constexpr u32 all_views = 0xF;

// Which nodes get their flags changed. A chain is a node with the siblings behind it, and all that is below them.
enum class SetFlags : s32 { Disable, Node, Subtree, Chain };
enum class ClearFlags : s32 { Node, Subtree, Chain };

extern Routine<void()> scene_reset;
extern Routine<void()> unload_scene;  // with all resources that are not kept
extern Routine<Node(s16 model, Ptr<NodeTransform> transform, Node parent, u32 flags)> node_alloc, node_alloc_short;
extern Routine<Ptr<NodeTransform>()> transform_slot_alloc;
extern Routine<void(const Vec3& corner, const Vec3& opposite, Node node)> node_build_box_vertices;
extern Routine<void(Node node)> node_free;
extern Routine<void(Node node, s32 with_children)> node_free_tree;
extern Routine<void(Node node, s32 with_children, s32 with_siblings)> node_free_recursive;

// A missing parent stands for the roots of the scene.
extern Routine<void(Node node, Node parent)> node_link_child, node_reparent;
extern Routine<Node(Node node)> node_last_sibling, node_find_prev_sibling, node_find_parent_of;
extern Routine<Node(Node first_child)> node_find_parent;
extern Routine<Node(Ptr<u8> name)> node_find_by_model_name;

extern Routine<void(Node node, SetFlags reach, u32 groups)> node_set_flags;
extern Routine<void(Node node, ClearFlags reach, u32 groups)> node_clear_flags;

extern Routine<void(Node node, s16 model)> node_set_model;
extern Routine<Ptr<NodeTransform>(Node node)> node_get_transform;
extern Routine<void(Node node, Ptr<Vec3> position, Ptr<Mat3> rotation)> node_set_transform;  // changes what is given
extern Routine<void(Node node, f32 dx, f32 dy, f32 dz, f32 x, f32 y, f32 z)> node_orient_to_direction;

extern Routine<void(Node node, Ptr<TextureHeader> image, s32 slot)> node_set_param;  // a negative slot stands for all
extern Routine<void(Node node, s16 mode, Ptr<void> lights)> node_set_lights;
extern Routine<void(Node node, const u32& colour)> node_set_word3c, node_set_word40;  // its colour, and that of a skin

}
