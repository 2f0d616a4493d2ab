#include "game/core/model_file.h"
#include "game/scene/nodes.h"
#include "tests/game/game.h"

using namespace game;

namespace models {

using namespace game;
constexpr Section section = Section::Added;
extern Routine<Node(Node)> find_parent, find_prev_sibling;

template <class Link> static Node find_node(Link links_to)
{
    for (Node node{0}; node.number < node_count; ++node.number)
        if (links_to(*node.operator->())) return node;
    return {};
}
GAME_ROUTINE(0x80900100, Node, find_parent)(Node child)
{
    return find_node([=](ObjectNode& node) { return node.first_child == child; });
}
GAME_ROUTINE(0x80900104, Node, find_prev_sibling)(Node next)
{
    return find_node([=](ObjectNode& node) { return node.next_sibling == next; });
}

}

// A node with the siblings behind it and all that is below them, as text: 0(1(34)2)5
static std::string chain(Node node)
{
    std::string text;
    for (; node; node = node->next_sibling) {
        text += std::to_string(node.number);
        if (node->first_child) text += "(" + chain(node->first_child) + ")";
    }
    return text;
}

TEST_F(Game, NodesMakeAForest)
{
    model(node_find_parent, models::find_parent);
    model(node_find_prev_sibling, models::find_prev_sibling);
    first_root = Node{};
    for (const int parent : {-1, 0, 0, 1, 1, -1}) node_alloc(7, transform_slot_alloc(), Node{s16(parent)}, 0);
    EXPECT_TRUE(chain(first_root) == "0(1(34)2)5") << chain(first_root);

    const struct {
        bool set;
        s32 reach;
        const char* changed;
    } reaches[] = {
        {true, 0, ""},   {true, 1, "1"},    {true, 2, "134"},   {true, 3, "1234"}, {true, 4, ""},
        {false, 0, "1"}, {false, 1, "134"}, {false, 2, "1234"}, {false, 3, ""},
    };
    for (const auto& [set, reach, expected] : reaches) {
        for (Node node{0}; node.number < 6; ++node.number) node->flags = set ? 0 : 0x80000F00;
        if (set) node_set_flags(Node{1}, SetFlags(reach), all_views);
        else node_clear_flags(Node{1}, ClearFlags(reach), all_views);
        std::string changed;
        for (Node node{0}; node.number < 6; ++node.number)
            if (node->flags == (set ? 0xF00 : 0)) changed += std::to_string(node.number);
        EXPECT_TRUE(changed == expected) << changed;
    }

    const struct {
        s16 node, parent;
        const char* expected;
    } moves[] = {
        {1, 0, "0(1(34)2)5"},
        {1, 2, "0(2(1(34)))5"},
        {0, -1, "50(2(1(34)))"},
        {4, 5, "5(4)0(2(1(3)))"},
    };
    for (const auto& [node, parent, expected] : moves) {
        node_reparent(Node{node}, Node{parent});
        EXPECT_TRUE(chain(first_root) == expected) << chain(first_root);
    }
    EXPECT_TRUE(node_find_parent_of(Node{3}) == Node{1} && !node_find_parent_of(Node{5}));

    const Ptr<ObjectHeader> models{free_memory};
    model_object_headers[0] = {models, 8};
    put(address_of(models[7].name), "tree");
    EXPECT_TRUE(node_find_by_model_name(put(first_text, "tree")) == Node{0} &&
                !node_find_by_model_name(put(first_text, "tre")));

    node_build_box_vertices({-1.99f, 0, 2.5f}, {1, 3, -0.01f}, Node{3});
    const Ptr<s16> vertices{0x80157248};
    EXPECT_TRUE(vertices[0] == -31 && vertices[2] == 40 && vertices[56] == 16 && vertices[57] == 48 && vertices[58] == 0);
}
