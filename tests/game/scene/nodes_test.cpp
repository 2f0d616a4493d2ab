#include "game/core/data/model_file.h"
#include "game/core/race_rules.h"
#include "game/library/pools.h"
#include "game/scene/game_objects.h"
#include "game/scene/quads.h"
#include "game/scene/upwards.h"
#include "tests/game/game.h"

using namespace game;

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

TEST_F(Game, FreedNodesLeaveTheForestWhole)
{
    const struct {
        s16 node;
        s32 children, siblings;
        const char* rest;
        s32 count;
        s16 next;
    } cases[] = {
        {0, 1, 0, "5", 6, 0},         {1, 1, 0, "0(2)5", 6, 1}, {1, 1, 1, "05", 6, 1},          {4, 0, 0, "0(1(3)2)5", 6, 4},
        {5, 0, 0, "0(1(34)2)", 5, 5}, {0, 1, 1, "", 0, 0},      {-1, 1, 1, "0(1(34)2)5", 6, 6},
    };
    for (const auto& expected : cases) {
        node_count = 0;
        first_root = Node{};
        for (const s32 parent : {-1, 0, 0, 1, 1, -1}) node_alloc(1, nullptr, Node{s16(parent)}, 0);
        node_free_recursive(Node{expected.node}, expected.children, expected.siblings);
        EXPECT_EQ(chain(first_root), expected.rest);
        EXPECT_EQ(node_count, expected.count) << expected.rest;
        EXPECT_EQ(node_alloc(1, nullptr, Node{}, 0).number, expected.next) << expected.rest;
    }
}

TEST_F(Game, PoolsHandOutEachElementOnce)
{
    for (const bool doubly_linked : {false, true}) {
        const Local<Pool> pool;
        pool_setup(*pool, Ptr<void>(free_memory), 16, 3, doubly_linked);
        const auto active = [&] {
            std::string numbers;
            for (auto element = pool->active; element; element = *element.as<Ptr<void>>())
                numbers += char('0' + (element.address - free_memory) / 16);
            return numbers;
        };
        for (int i = 0; i < 3; ++i) pool_alloc_entry(*pool);
        EXPECT_FALSE(pool_alloc_entry(*pool));
        std::string history = active();
        for (const u32 number : {1, 0, 2}) {
            pool_release_entry(*pool, Ptr<void>(free_memory + 16 * number));
            history += ' ' + active();
        }
        EXPECT_EQ(history, "210 20 2 ");
        EXPECT_EQ(pool_alloc_entry(*pool).address, free_memory + 32);
    }
}

namespace nodes_models {

using namespace game;
constexpr Section section = Section::Added;
extern Routine<UpdateObject> live_briefly;
GAME_ROUTINE(0x80900100, void, live_briefly)(GameObject& object, s16 goes_on)
{
    if (!goes_on) return;
    drawn += char('a' + object.detail);
    if (object.detail % 2) game_object_destroy(object, 1);
}

}

TEST_F(Game, ObjectsMayEndThemselvesAndComeBackToTheirPool)
{
    reset_game_object_pool();
    for (s32 round = 0; round < 30; ++round) {
        drawn.clear();
        for (s32 i = 0; i < 4; ++i) {
            const Ptr<GameObject> object = game_object_create();
            ASSERT_TRUE(object) << round;
            object->detail = i;
            object->update = nodes_models::live_briefly;
            activate(*object);
        }
        game_objects_update();
        game_objects_update();
        EXPECT_EQ(drawn, "dcbaca");
        while (active_objects) game_object_destroy(*Ptr<GameObject>(active_objects), 1);
    }
    EXPECT_EQ(game_object_count, 0);
}

TEST_F(Game, QuadsSpreadTheirImageAndGiveBackTheirPlaces)
{
    const Ptr<TextureHeader> image{free_memory};
    image->width = 16, image->height = 8;
    model_texture_headers[1] = {image, 1};
    const struct {
        u32 image_flags;
        u16 flags;
        bool mirrored;
        const char* corners;
    } cases[] = {
        {0, 0, true, "1008,496 496,496 496,240 1008,240 "},
        {3 << 16, 0x80, false, "512,256 0,256 0,0 512,0 "},
        {1 << 16, 0x80, true, "0,496 512,496 512,240 0,240 "},
    };
    const Local<Vec3> points(4);
    points[0] = {3, 4, 5};
    for (const auto& expected : cases) {
        image->flags = expected.image_flags;
        track_mirror_flag = expected.mirrored;
        std::string corners;
        for (const QuadVertex& vertex : sprite_quad_alloc(4, points, 1 << 10, nullptr, expected.flags, 1)->vertices)
            corners += std::to_string(s16(vertex.s)) + ',' + std::to_string(s16(vertex.t)) + ' ';
        EXPECT_EQ(corners, expected.corners);
    }
    sprite_quad_update(sprite_quads[0], 0, points, 0, nullptr, 0x4000, 0);
    const Vec3 flat = sprite_quads[0].vertices[0].position;
    EXPECT_TRUE(flat.x == 3 && flat.y == 4 && flat.z == 80);

    sprite_quad_free(sprite_quads[1]);
    EXPECT_EQ(sprite_quad_count, 3);
    sprite_quad_free(sprite_quads[2]);
    EXPECT_EQ(sprite_quad_count, 1);
    while (sprite_quad_alloc(4, nullptr, 0, nullptr, 0, 0)) {}
    EXPECT_EQ(sprite_quad_count, 200);
}
