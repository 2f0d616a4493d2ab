/*
 * Keeps the scene's nodes, their transforms and the corners of their boxes in fixed tables, and
 * links nodes into a forest by first_child and next_sibling. node_alloc takes an entry, fills it
 * in and hangs it at the end of its parent's children, or of the roots when the parent is none.
 * node_count bounds the searches through the table, and take guards each of the three counters
 * against overflow. A full node table gives out spare_node, which lies beyond that bound and is
 * never linked.
 */
#include "game/scene/nodes.h"

#include "base/log.h"
#include "game/core/data/model_file.h"
#include "game/library/memory.h"
#include "game/scene/models.h"

#include <algorithm>

namespace game {

namespace {

enum class Reach { Node, Subtree, Chain };

}

constexpr Global<s32> most_nodes{0x801569A8};

constexpr Global<NodeTransform[150]> transforms{0x8015F740};
constexpr Global<s32> most_transforms{0x80156BD0};

constexpr Global<s32> most_box_vertices{0x80156D30};

// Reached only by their addresses.
extern Routine<Node(Node node)> node_get_first_child, node_get_next_sibling;
extern Routine<void(Node node, u32 word)> node_set_flag_word, node_set_word34;
extern Routine<void(Node node, Ptr<PaletteHeader> palette)> node_set_word38;
extern Routine<u32(Node node)> node_get_flag_word;
extern Routine<Ptr<u32>(Node node)> node_word3c_address;
extern Routine<void()> call_scene_reset;

// Callers don't expect a full table. They then get this node, which is never in the tree, and the first transform.
constexpr Node spare_node{nodes.size() - 1};

// Takes the next places of a table, unless it is full.
static bool take(s32 places, s32& count, s32& most, u32 room, const char* table)
{
    // A refusal leaves count as it was, so callers can go on reading it as the end of the valid
    // part.
    const bool has_room = u32(count + places) <= room;
    if (has_room) most = std::max(most, count += places);
    else base::log_once(std::string("A scene has too many ") + table + "; some are left out");
    return has_room;
}

// Clears before it sets, so a bit in both masks ends up set. Children are visited as a Chain
// whatever the outer reach, because all siblings below a subtree belong to it; only the top level
// stops after one node. Recursion goes as deep as the tree, while siblings are walked in the loop.
static void change_flags(Node node, Reach reach, u32 clear, u32 set)
{
    for (; node; node = node->next_sibling) {
        node->flags = (node->flags & ~clear) | set;
        if (reach != Reach::Node) change_flags(node->first_child, Reach::Chain, clear, set);
        if (reach != Reach::Chain) return;
    }
}

GAME_ROUTINE(0x8008AE8C, void, node_set_flags)(Node node, SetFlags reach, u32 groups)
{
    // Groups move up by eight bits: 0x1 becomes 0x100, which hides the node in view 0, and 0x20
    // becomes 0x2000, which is node_coloured. Disable ignores the groups.
    const u32 flags = node_hidden_in(groups);
    switch (reach) {
    case SetFlags::Disable: return change_flags(node, Reach::Node, 0, node_disabled);
    case SetFlags::Node: return change_flags(node, Reach::Node, 0, flags);
    case SetFlags::Subtree: return change_flags(node, Reach::Subtree, 0, flags);
    case SetFlags::Chain: return change_flags(node, Reach::Chain, 0, flags);
    }
}

GAME_ROUTINE(0x8008B0D8, void, node_clear_flags)(Node node, ClearFlags reach, u32 groups)
{
    // Every clearing also enables the node again, so groups of 0 do just that. ClearFlags has no
    // Disable, so its values lie one below those of SetFlags and can't be swapped.
    const u32 flags = node_hidden_in(groups) | node_disabled;
    switch (reach) {
    case ClearFlags::Node: return change_flags(node, Reach::Node, flags, 0);
    case ClearFlags::Subtree: return change_flags(node, Reach::Subtree, flags, 0);
    case ClearFlags::Chain: return change_flags(node, Reach::Chain, flags, 0);
    }
}

GAME_ROUTINE(0x8008E26C, Node, node_alloc)(s16 model, Ptr<NodeTransform> transform, Node parent, u32 flags)
{
    // The lowest free entry is reused before the table grows. With 599 entries taken the search
    // ends at 599 and take refuses, so the node is already spare_node and is filled in like any
    // other.
    Node node{0};
    while (node.number < node_count && node->model_handle != free_node) ++node.number;
    if (node.number == node_count) take(1, node_count, most_nodes, spare_node.number, "nodes");

    node->flags = flags;
    node->box = 0;
    node->transform = transform;
    node->scale = node->_10 = 1;
    // This marks the entry as taken. A model of free_node would let the next call hand out the
    // same entry.
    node->model_handle = model;
    // Must come before the linking below: an old next_sibling would drag a former chain in under
    // the new parent.
    node->first_child = node->next_sibling = Node{};
    node->light_mode = -1;
    node->lights = nullptr;
    std::ranges::fill(node->images, nullptr);
    node->palette = nullptr;
    node->_30 = node->_34 = node->colour = 0;
    node_link_child(node, parent);
    return node;
}

GAME_ROUTINE(0x8008E398, Node, node_alloc_short)(s16 model, Ptr<NodeTransform> transform, Node parent, u32 flags)
{
    return node_alloc(model, transform, parent, flags);
}

// Returns a reference to the link itself, so that the caller can also start an empty list.
static Node& first_below(Node parent)
{
    if (parent) return parent->first_child;
    return first_root;
}

GAME_ROUTINE(0x8008E19C, void, node_link_child)(Node node, Node parent)
{
    // Several callers may hold the spare node at once, and a link through it would join their
    // lists.
    if (node == spare_node) return;
    Node& first = first_below(parent);
    if (first) node_last_sibling(first)->next_sibling = node;
    else first = node;
}

// The second test ends the walk in a ring that leads back to the starting node.
GAME_ROUTINE(0x8008E144, Node, node_last_sibling)(Node node)
{
    Node last = node;
    while (last->next_sibling && last->next_sibling != node) last = last->next_sibling;
    return last;
}

GAME_ROUTINE(0x800A7AE4, void, node_reparent)(Node node, Node parent)
{
    if (!node) return;
    // As the game does: only a first child finds its parent, so any other moves to the end even under the same one.
    if (const Node old = node_find_parent(node)) {
        // Already first under this parent, so its place is kept.
        if (old == parent) return;
        old->first_child = node->next_sibling;
    } else if (first_root == node) {
        first_root = node->next_sibling;
    } else if (const Node before = node_find_prev_sibling(node)) {
        before->next_sibling = node->next_sibling;
    }
    // node_link_child hangs on whatever follows the node. Without this, moving B out of A, B, C
    // would take C along, although C now follows A.
    node->next_sibling = Node{};
    node_link_child(node, parent);
}

// Searches the children of each entry below node_count, so it finds the parent of a later child as
// well, at the cost of a walk through the table. A root gives none.
GAME_ROUTINE(0x800A7BF8, Node, node_find_parent_of)(Node node)
{
    for (Node parent{0}; parent.number < node_count; ++parent.number)
        for (Node child = parent->first_child; child; child = child->next_sibling)
            if (child == node) return parent;
    return {};
}

GAME_ROUTINE(0x800A7C9C, Node, node_find_by_model_name)(Ptr<u8> name)
{
    for (Node node{0}; node.number < node_count; ++node.number) {
        // A free entry asks for 0xFFFF here. Entries without a header are passed over before the
        // name is read, and the lowest matching number wins.
        const Ptr<ObjectHeader> model = model_header(u16(node->model_handle));
        if (model && game_strcmp(name, address_of(model->name)) == 0) return node;
    }
    return {};
}

GAME_ROUTINE(0x800A7D6C, Ptr<NodeTransform>, transform_slot_alloc)()
{
    // take raises the count before it is read, so the first call gives slot 1 and the last one
    // 149. Slot 0 is kept for callers that find the table full; they share it, and each such call
    // resets it.
    const s32 slot = take(1, transform_count, most_transforms, transforms.size() - 1, "transforms") ? s32(transform_count) : 0;
    transforms[slot] = {initial_rotation, {0, 0, 0}};
    return address_of(transforms[slot]);
}

GAME_ROUTINE(0x800A7E10, void, node_build_box_vertices)(const Vec3& corner, const Vec3& opposite, Node node)
{
    // Read before take moves the count past the eight new vertices.
    const s32 first = box_vertex_count;
    if (!take(8, box_vertex_count, most_box_vertices, box_vertices.size(), "boxes")) return;
    // With first at 16 this adds 16 * 8 + 7 = 135. The number is combined with what is there, so
    // box must still be 0, as node_alloc leaves it.
    node->box |= u32(first << 3) | box_mark;

    const auto fixed = [](f32 length) { return truncate(length * 16); };
    // Each bit of i picks a side for one axis: 5 is binary 101, so x and z come from opposite and
    // y from corner. Lengths are stored in 16ths, 2.5 as 40.
    for (s32 i = 0; i < 8; ++i) {
        Vertex& vertex = box_vertices[first + i];
        vertex.x = fixed((i & 4 ? opposite : corner).x);
        vertex.y = fixed((i & 2 ? opposite : corner).y);
        vertex.z = fixed((i & 1 ? opposite : corner).z);
    }
}

// The cartridge's code also calls these for a node that is none.
GAME_ROUTINE(0x8008B640, void, node_orient_to_direction, a0, f12, f14, f16, f20, f22, f24)
(Node node, f32 dx, f32 dy, f32 dz, f32 x, f32 y, f32 z)
{
    if (!node) return;
    mat3_from_direction({dx, dy, dz}, node->transform->rotation);
    // Written through the pointer, so nodes that share a transform move together.
    node->transform->position = {x, y, z};
}

GAME_ROUTINE(0x8008D6FC, void, node_set_transform)(Node node, Ptr<Vec3> position, Ptr<Mat3> rotation)
{
    if (node && position) node->transform->position = *position;
    if (node && rotation) node->transform->rotation = *rotation;
}

GAME_ROUTINE(0x8008D870, void, node_set_param)(Node node, Ptr<TextureHeader> image, s32 slot)
{
    // A slot of object_slots or more matches no i and changes nothing.
    for (s32 i = 0; node && i < object_slots; ++i)
        if (slot < 0 || slot == i) node->images[i] = image;
}

GAME_ROUTINE(0x800A79B8, void, node_set_lights)(Node node, s16 mode, Ptr<void> lights)
{
    if (!node) return;
    node->light_mode = mode;
    node->lights = lights;
}

template <class T> static void set(Node node, T ObjectNode::* field, T value)
{
    if (node) nodes[node.number].*field = value;
}

// Replaces the whole word, including the hidden and disabled bits that node_set_flags and
// node_clear_flags change one by one.
GAME_ROUTINE(0x8008AE48, void, node_set_flag_word)(Node node, u32 flags) { set(node, &ObjectNode::flags, flags); }
GAME_ROUTINE(0x8008E06C, void, node_set_word3c)(Node node, const u32& colour) { set(node, &ObjectNode::colour, colour); }
GAME_ROUTINE(0x800A7830, void, node_set_word34)(Node node, u32 word) { set(node, &ObjectNode::_34, word); }
GAME_ROUTINE(0x800A785C, void, node_set_word38)(Node node, Ptr<PaletteHeader> palette)
{
    set(node, &ObjectNode::palette, palette);
}

// Unlike the setters above, these readers need a real node.
GAME_ROUTINE(0x8008AE10, Node, node_get_next_sibling)(Node node) { return node->next_sibling; }
GAME_ROUTINE(0x8008AE2C, Node, node_get_first_child)(Node node) { return node->first_child; }
GAME_ROUTINE(0x8008AE64, u32, node_get_flag_word)(Node node) { return node->flags; }
GAME_ROUTINE(0x8008B3A0, Ptr<NodeTransform>, node_get_transform)(Node node) { return node->transform; }
GAME_ROUTINE(0x800A7884, Ptr<u32>, node_word3c_address)(Node node) { return address_of(node->colour); }
GAME_ROUTINE(0x800A7DF0, void, call_scene_reset)() { scene_reset(); }

}
