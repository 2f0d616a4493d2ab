// Finding and freeing nodes. Their twins rely on the same links, and on a model of -1 in each free node.

#include "game/scene/nodes.h"

namespace game {

// Finds, unlinks and frees nodes of a tree that hangs together through first_child and
// next_sibling. To find what leads to a node, the table is searched up to node_count. Freeing uses
// this to close the gap, marks the node with free_node and lowers node_count past the free nodes
// at its end, so holes further down stay.
static Node find_link_to(Node node, Small<Node> ObjectNode::* link)
{
    for (Node other{0}; node && other.number < node_count; ++other.number)
        if (Node(nodes[other.number].*link) == node) return other;
    return {};
}

GAME_STAND_IN(0x8009002C, Node, node_find_parent)(Node first_child)
{
    return find_link_to(first_child, &ObjectNode::first_child);
}
GAME_STAND_IN(0x8008FFD0, Node, node_find_prev_sibling)(Node node) { return find_link_to(node, &ObjectNode::next_sibling); }

GAME_STAND_IN(0x80090088, void, node_free_recursive)(Node node, s32 with_children, s32 with_siblings)
{
    if (!node || node->model_handle == free_node) return;
    // The links are followed before they are cleared below. with_siblings reaches the nodes after
    // this one, not those before.
    if (with_children) node_free_recursive(node->first_child, 1, 1);
    if (with_siblings) node_free_recursive(node->next_sibling, 1, 1);

    // A node hangs from its parent if it is the first child, from first_root, or else from the
    // sibling before it, so a single link is mended.
    if (const Node parent = node_find_parent(node)) parent->first_child = node->next_sibling;
    else if (first_root == node) first_root = node->next_sibling;
    else if (const Node before = node_find_prev_sibling(node)) before->next_sibling = node->next_sibling;

    node->model_handle = free_node;
    node->first_child = node->next_sibling = Node{};
    while (node_count > 0 && nodes[node_count - 1].model_handle == free_node) node_count -= 1;
}

GAME_STAND_IN(0x80090228, void, node_free_tree)(Node node, s32 with_children) { node_free_recursive(node, with_children, 0); }
GAME_STAND_IN(0x80090254, void, node_free)(Node node) { node_free_recursive(node, 0, 0); }

GAME_STAND_IN(0x80090770, void, node_set_model)(Node node, s16 model)
{
    if (!node) return;
    node->box = 0;
    node->model_handle = model;
}

GAME_STAND_IN(0x80092BC8, void, node_set_word40)(Node node, const u32& colour)
{
    if (node) node->skin_colour = colour;
}

}
