/*
 * Builds small scenes of nodes, quads and particles, draws a frame and checks the draw calls and
 * corner positions that were recorded. The models differ in their number of triangles, so a short
 * text such as "3tw 1tw " tells which were drawn, in what order and how. A test calls begin to
 * empty the scene, adds its parts and then draws; a further frame without begin needs its own
 * begin_gfx_frame.
 */
#include "cartridge/models/model_file.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/hooks.h"
#include "game/scene/flat.h"
#include "game/scene/models.h"
#include "game/scene/particles.h"
#include "game/scene/quads.h"
#include "game/scene/viewports.h"
#include "game/scene/views.h"
#include "tests/game/recorded_picture.h"

#include <set>

using namespace game;

namespace {

// Models of triangles that face the camera, told apart by their number.
class Scene : public RecordedPicture {
    static cartridge::Mesh triangles(s32 count)
    {
        cartridge::Mesh mesh;
        while (count--) mesh.triangle({{0, 0, 0}}, {{4, 0, 0}}, {{0, 4, 0}});
        return mesh;
    }

    // Only the side matters, since the tests know an image by its width.
    static cartridge::Image image(u16 side)
    {
        return cartridge::paint(side, side, PixelFormat::Colour, PixelSize::Bits16,
                                [](f32, f32) { return cartridge::Colour(); });
    }

protected:
    static constexpr s16 bank = 5;

    void SetUp() override
    {
        RecordedPicture::SetUp();
        // Handles count from 0 in this order: models 0 to 3 and images 0 to 2. The tower shows 3
        // triangles up to a distance of 100, 2 up to 500 and none beyond.
        const cartridge::ModelFile file{
            .models = {{"one", {{triangles(1)}}},
                       {"tower", {{.mesh = triangles(3), .distance = 100}, {.mesh = triangles(2), .distance = 500}}},
                       {"sign", {{.mesh = triangles(4), .image = "small"}}},
                       {"many", {{triangles(41)}}}},
            .images = {{"huge", image(64)}, {"large", image(32)}, {"small", image(8)}}};
        ResourceEntry& entry = resource_table[bank];
        entry.data = Ptr<void>(free_memory + 0x30000);
        entry.bank_type = 1;
        write_bytes(entry.data, file.write().bytes);
        // The count must reach past the bank's own number, so bank 5 needs 6.
        resource_bank_count = bank + 1;
        resource_postprocess(Resource{bank}, true);
        // At 90 degrees the focal length is half the width of the picture, 160 for a single view.
        projection_angle = 90;
        begin(1);
    }

    static void begin(s32 count, u32 state = state_race_runs)
    {
        view_count = count;
        state_flags = state;
        scene_reset();
        // Sets up all four views even if fewer are shown. The 996 and 1000 are the limits from
        // which the fog test works out its numbers.
        for (s32 view = 0; view < 4; ++view) {
            view_reset(1 << view);
            set_viewport_params(996, 1000, 10, 20, 30, 255, view);
        }
        begin_gfx_frame();
    }

    // An empty name gives a node that draws nothing itself but still places its children.
    static Node add(const char* name, const Vec3& place, u32 flags = 0, Node parent = {})
    {
        const Node node = node_alloc(s16(find_model(put(first_text, name))), transform_slot_alloc(), parent, flags);
        node->transform->position = place;
        return node;
    }

    static Ptr<SpriteQuad> add_quad(const Vec3& corner, f32 side, u16 flags)
    {
        const Local<Vec3> corners(4);
        // Goes round the square from the given corner: along x, then up, then back, so corners 0
        // and 2 lie opposite each other.
        for (s32 i = 0; i < 4; ++i) corners[i] = corner + Vec3{i == 1 || i == 2 ? side : 0, i < 2 ? 0 : side, 0};
        return sprite_quad_alloc(4, corners, 0, nullptr, flags, 0);
    }

    std::vector<Vantor::DrawCall> draw()
    {
        draw_frame(0);
        std::vector<Vantor::DrawCall> calls = record();
        // Drops the calls that draw whole pixels from the result only; the workload still holds
        // the whole frame.
        std::erase_if(calls, [](const Vantor::DrawCall& call) { return call.otherMode.drawsWholePixels(); });
        return calls;
    }

    // For each draw its triangles; then whether it tests and writes depth, blends, lies on a surface or shows its back, and
    // its image's width.
    std::string drawn_models()
    {
        std::string result;
        for (const Vantor::DrawCall& call : draw()) {
            const Vantor::OtherMode modes = call.otherMode;
            // "1tbs" is one triangle that tests depth, blends and lies on a surface, but writes no
            // depth. A star means that backs are not culled.
            result += std::to_string(call.triangleCount) + (modes.comparesDepth() ? "t" : "") +
                      (modes.updatesDepth() ? "w" : "") + (modes.forcesBlend() ? "b" : "") + (modes.isDecal() ? "s" : "") +
                      (call.geometryMode & gfx::CullsBacks ? "" : "*");
            for (u32 i = 0; i < call.tileCount; ++i)
                if (const auto& tile = workload.drawCallTiles[call.firstTile + i]; tile.used)
                    result += std::to_string(tile.sampleWidth);
            // The space closes each draw, so an empty text means that nothing was drawn.
            result += ' ';
        }
        return result;
    }
};

}

TEST_F(Scene, IsDrawnWherePointsAreSaidToLie)
{
    for (const u32 state : {state_race_runs, state_main_menu})
        for (s32 count = 1; count <= 4; ++count)
            for (const bool mirrored : {false, true}) {
                SCOPED_TRACE(testing::Message() << count << " views, state " << state << ", mirrored " << mirrored);
                track_mirror_flag = mirrored;
                begin(count, state);
                for (s32 view = 0; view < count; ++view)
                    views[view].camera = {cartridge::turned(0.1f * f32(view)), {3, 5, f32(-view)}};
                const Node parent = add("", {10, 0, 60});
                // The quarter turn takes the child's (20, 12, 0) to (0, 12, -20), which puts it at
                // (10, 12, 40) in the world, the first of the points below.
                parent->transform->rotation = cartridge::turned(std::numbers::pi_v<f32> / 2);
                add("one", {20, 12, 0}, 0, parent);
                // So large that most of it lies outside the picture, yet its first corner must
                // still land where the game says.
                add_quad({-9, 2, 30}, 3000, all_views);
                const Vec3 points[] = {{10, 12, 40}, {-9, 2, 30}};

                draw();
                // Each view has 3 corners of the triangle and then 4 of the quad, so the first
                // corner of each stands at 7 * view and 7 * view + 3.
                ASSERT_EQ(workload.screenPositions.size(), std::size_t(7 * count));
                for (s32 view = 0; view < count; ++view)
                    for (s32 i = 0; i < 2; ++i) {
                        const Local<ScreenPoint> screen;
                        const Local<Vec3> seen;
                        point_to_view_space(view, points[i], views[view], seen, *screen);
                        const auto& drawn_at = workload.screenPositions[std::size_t(7 * view + 3 * i)];
                        EXPECT_NEAR(drawn_at[0], s16(screen->x), 1);
                        EXPECT_NEAR(drawn_at[1], s16(screen->y), 1);

                        Vec3 back{};
                        // A place on the screen has no depth of its own, so the one found on the
                        // way there is handed back in.
                        viewport_screen_to_world(view, *screen, views[view], seen->z, back);
                        EXPECT_LT(vec3_length(back - points[i]), 0.4);
                    }
                // Right is right, and a unit as wide as the lens says.
                const f32 focal_length = count == 1 ? 160 : count == 2 && state == state_race_runs ? 120 : 80;
                // The first camera stands at x 3 and the point at x 10, 40 ahead: 7 * 160 / 40
                // puts it 28 pixels from the centre in a single view, or 28 to the other side when
                // mirrored.
                EXPECT_NEAR(workload.screenPositions[0][0], viewports[0].centre_x + (mirrored ? -1 : 1) * focal_length * 7 / 40,
                            0.1);
            }
}

TEST_F(Scene, ShowsWhatItsNodesAndQuadsAskFor)
{
    // Static, because the builders below capture nothing and could not use a local otherwise.
    static constexpr Vec3 ahead{0, 0, 50};
    // The pairs show where a rule ends. A disabled node takes its children with it, while a hidden
    // one leaves them visible. At z -5 the triangle, which reaches 4 units, is left out, but
    // scaled to 8 it is drawn. The tower at 200 would show 2 triangles, but in its parent's place
    // at 50 it shows 3. An image lent to one sign appears on the other as well.
    const struct {
        const char* name;
        // A plain function pointer, which is why the helpers used to build a scene are static.
        void (*build)();
        // The order counts: skies and backdrops come before the models and do without depth, while
        // ordinary quads come after them.
        const char* drawn;
    } cases[] = {
        // clang-format off
        {"batches", [] { add("many", ahead); }, "41tw "},
        {"detail",
         [] { for (const f32 z : {50.0f, 200.0f, 600.0f}) add("tower", {0, 0, z}, node_coloured)->colour = u32(z) << 8 | 255; }, "3tw 2tw "},
        {"behind and beyond", [] { for (const f32 z : {-5.0f, 1005.0f}) add("one", {0, 0, z}); }, ""},
        {"scaled", [] { for (const u32 flags : {0u, node_scaled}) add("one", {0, 0, -5}, flags)->scale = 2; }, "1tw "},
        {"far to the side", [] { add("one", {900, 0, 50}); }, "1tw "},
        {"disabled", [] { add("one", ahead, 0, add("tower", ahead, node_disabled)); }, ""},
        {"hidden", [] { add("one", ahead, 0, add("tower", ahead, node_hidden_in(1))); }, "1tw "},
        {"hidden elsewhere", [] { add("one", ahead, node_hidden_in(0xE)); }, "1tw "},
        {"in its parent's place", [] { add("tower", {0, 0, 200}, node_in_parents_place, add("", ahead)); }, "3tw "},
        {"beyond its bank", [] { add("one", ahead, 0, node_alloc(handle_of(bank, 4), nullptr, Node{}, 0)); }, "1tw "},
        {"no colour", [] { add("one", ahead, node_coloured); }, "1tw "},
        {"fading", [] { add("one", ahead, node_coloured)->colour = 0xFFFFFF80; }, "1twb "},
        {"faded away", [] { add("one", ahead, node_coloured)->colour = 0xFFFFFF00; }, ""},
        {"see-through", [] { add("one", ahead, node_see_through); }, "1tb* "},
        {"skin", [] { add("one", ahead, node_is_skin)->skin_colour = 0xFFFFFFFF; }, "1tbs "},
        {"own image", [] { add("sign", ahead); }, "4tw8 "},
        {"lent image",
         [] { node_set_param(add("sign", ahead), image_header(handle_of(bank, 1)), -1), add("sign", ahead); }, "4tw32 4tw32 "},
        {"image by handle", [] { model_set_entry_value(add("many", ahead)->model_handle, -1, handle_of(bank, 1)); }, "41tw32 "},
        {"too large an image", [] { node_set_param(add("one", ahead), image_header(handle_of(bank, 0)), 0); }, "1tw "},
        {"sky first", [] { add("one", ahead), view_follower_table[0] = add("tower", ahead)->transform; }, "3 1tw "},
        {"the sky of a view that is gone", [] { view_follower_table[3] = add("one", ahead)->transform; }, "1tw "},
        {"quads",
         [] { add_quad(ahead, 1, 1), add_quad(ahead, 1, 0xE), add_quad(ahead, 1, quad_hidden | 1), add("one", ahead); }, "1tw 2tb* "},
        {"before all", [] { add_quad(ahead, 1, quad_before_all | 1); }, "2b* "},
        {"backdrop", [] { add("one", ahead), add_quad({0, 0, 1025}, 9, quad_at_camera | 1); }, "2b* 1tw "},
        {"circle", [] { add("", ahead)->next_sibling = Node{0}; }, ""},
        // clang-format on
    };
    for (const auto& expected : cases) {
        begin(1);
        // Some cases put a transform in this table, and the next case must not draw it as its sky.
        std::ranges::fill(view_follower_table, nullptr);
        expected.build();
        EXPECT_EQ(drawn_models(), expected.drawn) << expected.name;
    }
}

TEST_F(Scene, ParticlesFaceEachCameraUntilTheSceneEnds)
{
    begin(2);
    pool_setup(particles, address_of(particle_room), sizeof(Particle), particle_room.size(), false);
    views[0].camera = {cartridge::turned(0), {0, 0, 0}};
    // Turned a quarter to look along x, this camera too has the particle 30 units straight ahead.
    views[1].camera = {cartridge::turned(std::numbers::pi_v<f32> / 2), {-30, 0, 30}};
    add("one", {-60, 0, -5});  // behind both
    Particle& particle = *pool_alloc_entry(particles).as<Particle>();
    particle.start = {0, 0, 30};
    particle.radius = 3;
    particle.colour = 0xFFFFFFFF;
    particle.image = handle_of(bank, 2);

    draw();
    // A reference, so after each draw it shows the corners of the newest frame.
    const auto& corners = workload.screenPositions;
    ASSERT_EQ(corners.size(), 8u);
    for (const std::size_t first : {0, 4}) {
        // With two views the focal length is 120, so a particle 6 units wide at a distance of 30
        // covers 6 * 120 / 30 = 24 pixels.
        EXPECT_NEAR(corners[first + 2][0] - corners[first][0], 24, 1);
        EXPECT_NEAR(corners[first][1] - corners[first + 2][1], 24, 1);
    }
    // Follows the first corner to its matrix and on to the number by which frames in between match
    // it with the last frame.
    const auto id = [&] { return workload.groupOfWorld(workload.worldIndices[0]).matrixId; };
    const u32 first_id = id();
    particle.life += 1;  // frames in between must not take the next one for it
    begin_gfx_frame();
    draw();
    EXPECT_NE(id(), first_id);

    particle.thinness = 0.999f;  // crowded out, though still young
    begin_gfx_frame();
    draw();
    EXPECT_TRUE(corners.empty());

    begin(1);
    add("one", {0, 0, 50});
    EXPECT_EQ(drawn_models(), "1tw ");
}

TEST_F(Scene, HasFogInRacesAndLightWhereANodeBringsIt)
{
    for (const bool in_race : {true, false}) {
        begin(1, in_race ? state_race_runs : state_main_menu);
        add("one", {0, 0, 50});
        // Only the number of lights is checked, so what lies in this memory does not matter.
        node_set_lights(add("one", {0, 0, 60}), 0, Ptr<void>(free_memory + 0x20000));
        draw();
        // Two triangles have 6 corners: index 0 belongs to the node without lights and index 3 to
        // the one with them.
        ASSERT_EQ(workload.fogIndices.size(), 6u);
        // The indices count from 1.
        const auto& fog = workload.fogs.at(workload.fogIndices[0] - 1u);
        // From the limits 996 and 1000 the factor is 128000 / 4 = 32000 and the offset (500 - 996)
        // * 256 / 4 = -31744.
        EXPECT_EQ(fog.mul, in_race ? 32000 : 0);
        EXPECT_EQ(fog.offset, in_race ? -31744 : 0);
        EXPECT_EQ(workload.lightCounts[0], 0);
        EXPECT_EQ(workload.lightCounts[3], 2);
    }
}

TEST_F(Scene, SkiesFollowTheirCamerasUnlessAMenuIsOpen)
{
    begin(2, state_race_load);
    const Ptr<NodeTransform> sky = view_follower_table[1] = transform_slot_alloc();
    for (const s32 menu : {0, 1}) {
        open_menu_number = menu;
        // With no menu open the camera stands at x 3 and the sky goes there. With menu 1 open the
        // camera moves to x 4 and the sky must stay at 3. It never takes over the camera's height
        // of 4.
        views[1].camera.position = {3 + f32(menu), 4, 5};
        views_update();
        EXPECT_EQ(vec3_length(sky->position - Vec3{3, 0, 5}), 0);
    }
}

TEST_F(Scene, LeavesOutWhatItsTablesCannotHold)
{
    // These words lie right behind the three tables. If one no longer holds 77 at the end,
    // something was written past a table.
    const Global<u32> behind_nodes{0x80138660}, behind_transforms{0x80161360}, behind_boxes{0x8015B248};
    behind_nodes = behind_transforms = behind_boxes = 77;
    add("one", {0, 0, 50});
    for (s32 i = 0; i < 700; ++i) node_build_box_vertices({}, {1, 1, 1}, add("", {}));
    // By now the tables are full, so the tower must get no place, and hanging it under the first
    // node must not make it appear.
    node_reparent(add("tower", {0, 0, 50}), Node{0});
    EXPECT_EQ(drawn_models(), "1tw ");
    EXPECT_TRUE(behind_nodes == 77 && behind_transforms == 77 && behind_boxes == 77);
}

TEST_F(Scene, LeavesOutPiecesThatCannotBeSeen)
{
    // Static, so that the hook can read it without a capture and each case can change it.
    static f32 radius;
    dravik::culling_radius_hook = [] { return radius; };
    // The boxes reach from z -50 to 50, 50 to 150 and 150 to 250. A camera inside the first sees
    // only what its mask names, and one beside them at x 200 is not bound by a mask. From z 160
    // the second box lies wholly behind, so its sign is left out although it stands at 190. The
    // third box begins 170 from z -20: a radius of 180 reaches it, 160 does so only at height 10,
    // and -1 shows everything.
    const struct {
        f32 radius;
        Vec3 camera;
        f32 height;
        const char* drawn;
    } cases[] = {{0, {0, 0, -20}, 5, "1tw 4tw8 "},        {0, {200, 0, -20}, 5, "1tw 4tw8 41tw "},
                 {0, {200, 0, 160}, 5, "41tw "},          {0, {0, 0, -20}, 10, "1tw 4tw8 "},
                 {160, {0, 0, -20}, 5, "1tw 4tw8 "},      {160, {0, 0, -20}, 10, "1tw 4tw8 41tw "},
                 {180, {0, 0, -20}, 5, "1tw 4tw8 41tw "}, {-1, {0, 0, -20}, 5, "1tw 4tw8 41tw "}};
    for (const auto& expected : cases) {
        radius = expected.radius;
        begin(1);
        views[0].camera.position = expected.camera;
        f32 z = 0;
        for (const char* name : {"one", "sign", "many"}) {
            // The exchange hands over the old z and moves on, so the pieces stand at 0, 100 and
            // 200, and from here on a z of 300 means the third.
            const Node piece = add("", {0, 0, std::exchange(z, z + 100)});
            // This must follow the piece directly, before its child takes a transform, so that the
            // slot is the next one. Bit n stands for piece n: the first two see pieces 0 and 1,
            // the third sees 1 and 2.
            transform_slot_alloc().as<u32>()[2] =
                z == 300 ? 0b110 : 0b011;  // behind the piece's transform: what is seen from it
            node_build_box_vertices({-50, 0, -50}, {50, expected.height, 50}, piece);
            add(name, {0, 0, z == 300 ? 0.0f : 90.0f}, 0, piece);
        }
        EXPECT_EQ(drawn_models(), expected.drawn);
    }
    // The hook outlives the test, so it goes back to a radius of 0.
    dravik::culling_radius_hook = [] { return 0.0f; };
}

TEST_F(Scene, MarksEachMatrixForFramesInBetween)
{
    begin(2);
    for (const f32 z : {50.0f, 60.0f}) add("one", {0, 0, z}), add_quad({0, 0, z}, 1, all_views);
    draw();
    std::set<u32> ids;
    for (const u16 matrix : workload.worldIndices) {
        const Vantor::TransformGroup& group = workload.transformGroups[workload.worldGroupIndices[matrix]];
        EXPECT_EQ(group.ordering, 0);
        ids.insert(group.matrixId);
    }
    // Two triangles and two quads in two views make 8. The set drops repeats, so any two that
    // shared a number would leave fewer.
    EXPECT_EQ(ids.size(), 8u);
}
