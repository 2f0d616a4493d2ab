#include "tests/renderer/draw/stage.h"

#include <random>

namespace Vantor {

using Scene = Stage;

// A lit cube on a tiled floor that ends in fog. DRAVIK_PICTURES names a folder for those who want to see it.
TEST_F(Scene, LooksRight)
{
    constexpr u32 matrices = free, texels = free + 0x1000, lights = free + 0x2000, floor = free + 0x3000, cube = free + 0x4000;
    Matrix lens = identity;
    lens[0][0] = 1.5f;
    lens[1][1] = 2;
    lens[2] = {0, 0, -1.02f, -1};
    lens[3] = {0, 0, -20, 0};
    write(matrices, lens);
    write(matrices + 64, identity);
    write(matrices + 128, Matrix4::rotationX(0.5f) * Matrix4::rotationY(0.6f) * Matrix4::translation(0, 5, -150));

    for (u32 y = 0; y < 32; ++y)
        for (u32 x = 0; x < 32; ++x) {
            const bool joint = x % 16 == 0 || y % 16 == 0, dark = (x / 16 + y / 16) % 2;
            write(texels + (y * 32 + x) * 2, {joint ? 0x4211 : dark ? 0xA529 | 1 : 0xEF7B});
        }
    write(floor,
          {-1000, -60, -10,   0, -32000 / 4, 0,    0x007F, 0x00FF, 1000, -60, -10,   0, 32000 / 4, 0,    0x007F, 0x00FF,
           -1000, -60, -1000, 0, -32000 / 4, 8000, 0x007F, 0x00FF, 1000, -60, -1000, 0, 32000 / 4, 8000, 0x007F, 0x00FF});
    const s32 sides[6][3] = {{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}};
    u32 place = cube;
    for (const auto& n : sides)
        for (s32 corner = 0; corner < 4; ++corner) {
            const s32 a = corner % 2 ? 30 : -30, b = corner / 2 ? 30 : -30;
            const s32 x = n[0] ? 30 * n[0] : a, y = n[1] ? 30 * n[1] : n[0] ? a : b, z = n[2] ? 30 * n[2] : b;
            write(place, {x, y, z, 0, corner % 2 ? 1024 : 0, corner / 2 ? 1024 : 0,
                          (n[0] * 127 & 255) << 8 | (n[1] * 127 & 255), (n[2] * 127 & 255) << 8 | 255});
            place += 16;
        }
    write(lights, {0x5040, 0x3000, 0x5040, 0x3000, 0x3C50, 0x3C00});
    const u32 ambient = lights + 16;
    write(lights, {s32(0xFFF0), s32(0xC000), s32(0xFFF0), s32(0xC000), 0x4060, 0x4000, 0, 0});
    write(ambient, {0x4048, 0x6000, 0x4048, 0x6000, 0, 0, 0, 0});

    List commands = list::fill(depth, Bits16, 320, 240, 0xFFFCFFFC) + list::fill(picture, Bits16, 320, 240, 0x8D7B8D7B) +
                    List{list::depthImage(depth)};
    commands = commands +
               List{{0xDC080008, 0x8100},
                    list::matrix(matrices, list::projection | list::load),
                    list::matrix(matrices + 64, list::load),
                    list::otherMode(0x182CF0, 0xC8112078),
                    list::combine(1 << 20 | 4 << 15 | 7 << 12 | 7 << 9 | 15 << 5 | 31,
                                  15u << 28 | 15 << 24 | 7 << 21 | 7 << 18 | 7 << 15 | 7 << 12 | 6 << 9 | 0 << 6 | 7 << 3 | 0),
                    list::color(list::fog_color, 0x8CAEDEFF),
                    list::word(8, 0, u32(128000 / 40) << 16 | u16(-2900)),
                    list::geometryMode(list::depth_buffer | list::shade | list::fog | list::lighting | list::smooth),
                    list::word(2, 0, 24),
                    list::light(1, lights),
                    list::light(2, ambient),
                    list::texture(0, 0xFFFF),
                    list::textureImage(texels, RGBA, Bits16, 1),
                    list::tile(7, RGBA, Bits16, 0),
                    list::area(list::load_block, 7, 0, 0, 1023, 256),
                    list::repeatingTile(RGBA, Bits16, 8, 5),
                    list::area(list::tile_size, 0, 0, 0, 31 * 4, 31 * 4),
                    list::vertices(floor, 4),
                    list::triangle(0, 1, 2),
                    list::triangle(1, 3, 2),
                    list::matrix(matrices + 128, list::load),
                    list::vertices(cube, 24)};
    for (u32 i = 0; i < 24; i += 4) {
        commands.push_back(list::triangle(i, i + 1, i + 2));
        commands.push_back(list::triangle(i + 1, i + 3, i + 2));
    }
    scene();
    drawing.resolutionScale = {3, 3};
    draw(commands);
    const Pixels pixels = show();
    if (const char* const folder = std::getenv("DRAVIK_PICTURES")) pixels.save(folder + std::string("/scene.ppm"));

    const auto differsBy = [&](uint32_t x, uint32_t y, const std::array<int, 3>& color) {
        int most = 0;
        for (std::size_t i = 0; i < 3; ++i) most = std::max(most, std::abs(pixels.at(x, y)[i] - color[i]));
        return most;
    };
    EXPECT_EQ(differsBy(100, 100, {140, 173, 239}), 0) << "the sky";
    EXPECT_LT(differsBy(100, 409, {0x8C, 0xAE, 0xDE}), 20) << "the floor ends in fog";
    EXPECT_LT(differsBy(700, 640, {220, 222, 220}), 8) << "a light tile in front";
    EXPECT_LT(differsBy(350, 640, {155, 157, 157}), 8) << "a dark one";
    EXPECT_LT(differsBy(610, 200, {222, 219, 211}), 8) << "the side of the cube that faces the lamp";
    EXPECT_LT(differsBy(470, 180, {170, 171, 174}), 8) << "its front";
    EXPECT_LT(differsBy(440, 430, {62, 66, 92}), 8) << "its bottom has only the blue light from all around";
}

// Vertices take their way over the GPU, where the recorder has calculated where they must come out.
TEST_F(Scene, CoversWhatTheVerticesSay)
{
    std::mt19937 random(5);
    const auto coordinate = [&] { return s32(random() % 240) - 120; };
    for (int i = 0; i < 20; ++i) {
        const f32 scale = f32(i % 3 + 1);
        drawing.resolutionScale = {scale, scale};
        List commands = list::fill(picture, Bits16, 320, 240, 0x00010001) + scene();
        write(free, {coordinate(), coordinate(), 0, 0, 0, 0, -1, -1, coordinate(), coordinate(), 0, 0, 0, 0, -1, -1,
                     coordinate(), coordinate(), 0, 0, 0, 0, -1, -1});
        draw(commands + List{list::plain_cycle, list::no_texture, list::geometryMode(list::shade | list::smooth),
                             list::vertices(free, 3), list::triangle(0, 1, 2)});
        const Workload& workload = workloads.back();
        const Pixels pixels = show();
        for (uint32_t y = 0; y < u32(240 * scale); ++y)
            for (uint32_t x = 0; x < u32(320 * scale); ++x) {
                f32 nearest = 1e9f, farthest = -1e9f;  // distances to the edges
                for (std::size_t edge = 0; edge < 3; ++edge) {
                    const Float4 &a = workload.screenPositions.at(workload.faceIndices[edge]),
                                 &b = workload.screenPositions.at(workload.faceIndices[(edge + 1) % 3]);
                    const f32 dx = b[0] - a[0], dy = b[1] - a[1];
                    const f32 distance =
                        (dx * (f32(y) / scale - a[1]) - dy * (f32(x) / scale - a[0])) / std::max(std::hypot(dx, dy), 1e-6f);
                    nearest = std::min(nearest, distance);
                    farthest = std::max(farthest, distance);
                }
                constexpr f32 tolerance = 0.01f;
                const bool isInside = nearest > tolerance || farthest < -tolerance;
                const bool isOutside = nearest < -tolerance && farthest > tolerance;
                if (!isInside && !isOutside) continue;
                ASSERT_EQ(pixels.at(x, y)[0], isInside ? 255 : 0) << i << ": " << x << ' ' << y;
            }
    }
}

TEST_F(Scene, KeepsItsShapesInAWiderPicture)
{
    constexpr u32 half_view = free;
    write(half_view, {320, 480, 511, 0, 320, 480, 511, 0});
    const auto stretched = encodePushMatrixGroup(1, true, true, {.aspect = 1});
    const List triangles{list::plain_cycle, list::no_texture, list::geometryMode(list::shade), list::triangle(0, 1, 2),
                         list::triangle(1, 3, 2)};
    const struct {
        const char* what;
        List before, after;
        std::ptrdiff_t width;  // of a square that is half as wide as its view
    } cases[] = {
        {"a view over the whole screen sees more", {}, {}, 480},
        {"one of two stays as it is", {}, {list::viewport(half_view), list::vertices(0x8200, 4)}, 240},
        {"a list may want it stretched", {enableExtendedGBI, stretched[0], stretched[1]}, {}, 640},
        {"vertices that are moved to where they are stay beside the others",
         {},
         {list::moveVertex(1, 240, 180), list::moveVertex(3, 240, 60)},
         480},
        {"the same view may also be drawn in a part of it",
         {},
         triangles + list::texRect(0, 0, 4, 4) + List{list::scissor(200, 240)},
         480},
    };
    drawing.resolutionScale = {4, 3};
    for (const auto& [what, before, after, width] : cases) {
        draw(list::fill(picture, Bits16, 320, 240, 0x00010001) + before + scene() + after + triangles);
        const Pixels pixels = show();
        EXPECT_EQ(std::ranges::count(std::span(&pixels.at(0, 360), pixels.width), Color{255, 255, 255, 255}), width) << what;
    }
}

TEST_F(Scene, LeavesAMovedVertexThereWhenItIsEditedAgain)
{
    constexpr DisplayListCommand make_red{list::word(opcodes::f3dex2::ModifyVertex) | 16 << 16 | 3 << 1, 0xFF0000FF};
    draw(list::fill(picture, Bits16, 320, 240, 0x00010001) + scene() +
         List{list::plain_cycle, list::no_texture, list::geometryMode(list::shade | list::smooth), list::moveVertex(3, 280, 20),
              list::triangle(0, 1, 3), make_red, list::triangle(0, 1, 3)});
    const Color corner = show().at(266, 40);
    EXPECT_GT(corner[0], 250);
    EXPECT_LT(corner[1], 50);
}

TEST_F(Scene, SmoothsEdges)
{
    createResources(4);
    draw(list::fill(picture, Bits16, 320, 240, 0x00010001) + scene() +
         List{list::plain_cycle, list::no_texture, list::geometryMode(list::shade), list::triangle(0, 1, 2)});
    const Pixels pixels = show();
    EXPECT_EQ(pixels.at(90, 70)[0], 255);
    EXPECT_GT(std::ranges::count_if(pixels.colors, [](const Color& color) { return color[0] > 0 && color[0] < 255; }), 100);
    draw(list::fill(picture, Bits16, 320, 240, 0x07C107C1));
    EXPECT_EQ(show().at(90, 70), fromRGBA16(0x07C1)) << "the next frame";
}

TEST_F(Scene, ClearsOnlyWithinTheScissor)
{
    constexpr DisplayListCommand part{list::word(opcodes::rdp::SetScissor) | 80 << 14 | 60 << 2, 160 << 14 | 180 << 2};
    const auto clear = [&](u32 value) {
        return List{part, list::color(list::fill_color, value), list::fillRect(0, 0, 319, 239)};
    };
    draw(list::fill(picture, Bits16, 320, 240, 0x00010001) + clear(0xF801F801));
    EXPECT_EQ(show().at(10, 10), (Color{0, 0, 0, 255}));
    EXPECT_EQ(show().at(100, 100), (Color{255, 0, 0, 255}));

    draw(List{list::depthImage(depth)} + list::fill(depth, Bits16, 320, 240, 0xFFFCFFFC) + clear(0) +
         list::fill(picture, Bits16, 320, 240, 0x00010001) + scene() +
         List{list::otherMode(0x000CF0, 0x0F0A4010), list::no_texture, list::geometryMode(list::depth_buffer | list::shade),
              list::triangle(0, 1, 2), list::triangle(1, 2, 3)});
    EXPECT_EQ(show().at(120, 120)[0], 0) << "behind depths that were cleared to the nearest";
    EXPECT_EQ(show().at(200, 120)[0], 255) << "beside them";
}

// Only rectangles are cleared. A triangle is drawn as it stands, and knows no depth.
TEST_F(Scene, FillsTrianglesToo)
{
    constexpr u32 depth_modes = 0x0F0A4030, one_cycle = 0x000CF0, filling = 0x300000;
    const struct {
        u32 siz, background, fill;
        Color expected;
    } cases[] = {
        {Bits16, 0x00010001, 0xF801F801, {255, 0, 0, 255}},
        {Bits16, 0x00010001, 0xF800F800, {255, 0, 0, 0}},
        {Bits32, 0x000000FF, 0x20406080, {0x20, 0x40, 0x60, 0x80}},
    };
    for (const auto& [siz, background, fill, expected] : cases) {
        draw(list::fill(depth, Bits16, 320, 240, 0xFFFCFFFC) + scene() + list::fill(picture, siz, 320, 240, background) +
             List{list::no_texture, list::geometryMode(list::depth_buffer | list::shade),
                  list::otherMode(one_cycle, depth_modes), list::triangle(0, 1, 2), list::otherMode(filling, depth_modes),
                  list::color(list::fill_color, fill), list::triangle(0, 1, 2), list::triangle(1, 3, 2),
                  list::otherMode(one_cycle, depth_modes), list::triangle(1, 3, 2)});
        const Pixels pixels = show(picture, siz);
        EXPECT_EQ(pixels.at(10, 10), (Color{0, 0, 0, 255})) << "beside it";
        EXPECT_EQ(pixels.at(100, 160), expected) << "over what lies as near";
        EXPECT_EQ(pixels.at(220, 80), (Color{255, 255, 255, 255})) << "under it";
    }
}

// Whole pixels of it are a picture as any other, whatever the modes for depth say.
TEST_F(Scene, DrawsIntoTheDepthImage)
{
    constexpr u32 depth_modes = 0x0F0A4030, one_cycle = 0x000CF0, filling = 0x300000, copying = 0x200000, nearest = 0;
    const List fill{list::otherMode(filling, depth_modes), list::color(list::fill_color, nearest), list::triangle(0, 1, 2)},
        copy = List{list::otherMode(copying, depth_modes)} + list::usePicture(free, 32, 32, 32) +
               list::texRect(90 * 4, 150 * 4, 121 * 4, 181 * 4, 0, 4096);
    for (const List& commands : {fill, copy}) {
        draw(list::fill(depth, Bits16, 320, 240, 0xFFFCFFFC) + list::fill(picture, Bits16, 320, 240, 0x00010001) + scene() +
             List{list::geometryMode(list::depth_buffer | list::shade), list::colorImage(depth)} + commands +
             List{list::colorImage(picture), list::no_texture, list::otherMode(one_cycle, depth_modes), list::triangle(0, 1, 2),
                  list::triangle(1, 3, 2)});
        EXPECT_EQ(show().at(100, 160), (Color{0, 0, 0, 255})) << "behind it";
        EXPECT_EQ(show().at(220, 80), (Color{255, 255, 255, 255})) << "beside it";
    }
}

// As the lines on a road.
TEST_F(Scene, LaysDecalsOnWhatWasDrawn)
{
    constexpr u32 solid = 0x0F0A4030, decal = 0x0F0A4C10, high = 0x000CF0;
    draw(list::fill(depth, Bits16, 320, 240, 0xFFFCFFFC) + list::fill(picture, Bits16, 320, 240, 0x00010001) + scene() +
         List{list::otherMode(high, solid), list::no_texture, list::geometryMode(list::depth_buffer | list::shade),
              list::triangle(0, 1, 2), list::otherMode(high, decal), list::combine(0xFFFFFF, 0xFFFDF6FB),
              list::color(list::primitive_color, 0xFF0000FF), list::triangle(0, 1, 2), list::triangle(1, 3, 2)});
    EXPECT_EQ(show().at(100, 160), (Color{255, 0, 0, 255}));
    EXPECT_EQ(show().at(220, 80), (Color{0, 0, 0, 255})) << "there is nothing to lie on";
}

// Lists for the rasteriser alone have them.
TEST_F(Scene, DrawsTrianglesByTheirEdges)
{
    const auto fixed = [](f64 value) { return u32(s32(value * 0x10000)); };
    List commands = list::fill(picture, Bits16, 320, 240, 0x00010001);
    for (DisplayListCommand& command : commands)
        if (command.opcode() == opcodes::f3dex2::SetOtherModeH) command = list::otherMode(0x300000, 0);
    // From row 20 to 180: the long edge stands at 40, the corner at its right lies at 200 in row 100.
    commands = commands + List{list::plain_cycle, list::no_texture, {0xCC000000 | 180 * 4, 100 * 4 << 16 | 20 * 4},
                               {fixed(200), 0},   {fixed(40), 0},   {0, 0}};
    List shade(8);
    shade[0] = {255 << 16, 255};  // red and opaque
    commands = commands + shade + List{list::full_sync};
    write(free, commands);
    for (const u32 border : {0, 160}) {  // beside the console's screen
        drawing.resolutionScale = {f32(320 + 2 * border) / 320, 1};
        state.runRDPCommands(free, free + u32(std::span<const DisplayListCommand>(commands).size_bytes()));
        ASSERT_TRUE(renderer->draw(workloads.back(), drawing));
        const Pixels pixels = show();
        for (const u32 x : {60, 190}) EXPECT_EQ(pixels.at(border + x, 100), (Color{255, 0, 0, 255})) << x;
        for (const auto& [x, y] : {std::pair{30, 100}, {210, 100}, {190, 60}, {60, 10}, {60, 190}})
            EXPECT_EQ(pixels.at(border + u32(x), u32(y)), (Color{0, 0, 0, 255})) << x << ' ' << y;
    }
}

// Lens flares vanish when their light is behind something.
TEST_F(Scene, HidesWhatStandsBehindAVertexThatIsHidden)
{
    const List frame = list::fill(depth, Bits16, 320, 240, 0xFFFCFFFC) +
                       List{list::color(list::fill_color, 0), list::fillRect(0, 0, 159, 239)} +  // something near
                       list::fill(picture, Bits16, 320, 240, 0x00010001) + scene() +
                       List{enableExtendedGBI, list::otherMode(0x000CF0, 0x0F0A4010), list::no_texture,
                            list::geometryMode(list::depth_buffer | list::shade)};
    constexpr u32 left = 0, right = 1;
    for (const u32 vertex : {left, right}) {
        draw(frame + List{encode(ExtendedGbiCommand::BeginVertexDepthTest, vertex), list::triangle(1, 2, 3),
                          encode(ExtendedGbiCommand::EndVertexDepthTest)});
        EXPECT_EQ(show().at(230, 90)[0], vertex == right ? 255 : 0) << vertex;
    }

    constexpr DisplayListCommand move_behind{list::word(opcodes::f3dex2::ModifyVertex) | 24 << 16 | left << 1,
                                             300 << 18 | 20 << 2};
    draw(frame + List{encode(ExtendedGbiCommand::BeginVertexDepthTest, left), list::triangle(1, 2, 3),
                      encode(ExtendedGbiCommand::EndVertexDepthTest), move_behind});
    EXPECT_EQ(show().at(230, 90)[0], 0) << "though the vertex moves to a free place afterwards";

    constexpr DisplayListCommand nowhere{list::word(opcodes::rdp::SetScissor) | 40 << 12 | 40, 0};
    const List another{list::matrix(0x8000, list::projection | list::load), list::vertices(0x8200, 4)};
    draw(frame + List{encode(ExtendedGbiCommand::BeginVertexDepthTest, right), nowhere} + another +
         List{list::triangle(0, 1, 2)} + another +
         List{list::scissor(320, 240), list::triangle(1, 2, 3), encode(ExtendedGbiCommand::EndVertexDepthTest)});
    EXPECT_EQ(show().at(230, 90)[0], 255) << "behind a part that lies outside";
    draw(frame + List{encode(ExtendedGbiCommand::BeginVertexDepthTest, left), list::triangle(0, 1, 2), nowhere} + another +
         List{encode(ExtendedGbiCommand::EndVertexDepthTest)} + another +
         List{list::scissor(320, 240), list::triangle(1, 2, 3)});
    EXPECT_EQ(show().at(230, 90)[0], 255) << "behind a test that ends outside";
}

// A view over the left half of the screen, with something near over its second vertex or beside it. What is hidden needs no
// depths itself.
TEST_F(Scene, FindsATestedVertexInAWideWindow)
{
    constexpr u32 half_view = free;
    write(half_view, {320, 480, 511, 0, 320, 480, 511, 0});
    drawing.resolutionScale = {8 / 3.0f, 2};
    const struct {
        const char* what;
        u32 left, right;
        bool isHidden;
    } cases[] = {{"over it", 115, 125, true}, {"at its left", 100, 110, false}};
    for (const auto& [what, left, right, isHidden] : cases) {
        draw(list::fill(depth, Bits16, 320, 240, 0xFFFCFFFC) +
             List{list::color(list::fill_color, 0), list::fillRect(left, 170, right, 190)} +
             list::fill(picture, Bits16, 320, 240, 0x00010001) + scene() +
             List{list::viewport(half_view), list::vertices(0x8200, 4), enableExtendedGBI, list::plain_cycle, list::no_texture,
                  list::geometryMode(list::shade), encode(ExtendedGbiCommand::BeginVertexDepthTest, 1), list::triangle(1, 2, 3),
                  encode(ExtendedGbiCommand::EndVertexDepthTest)});
        EXPECT_EQ(std::ranges::count(show().colors, Color{255, 255, 255, 255}) == 0, isHidden) << what;
    }
}

// So that buffers which nobody fills are not right by chance.
static void leave_traces(rhi::RenderDevice& device)
{
    std::array<std::unique_ptr<rhi::RenderBuffer>, 8> buffers;
    for (auto& buffer : buffers) {
        buffer = device.createBuffer({320 * 240 * 2, rhi::Heap::Readback});
        std::memset(buffer->map(), 0xEE, buffer->size);
    }
}

TEST_F(Scene, OutlivesItsDevice)
{
    const List texture{list::plain_cycle,
                       list::one_texture,
                       list::textureImage(picture + 0x40000, RGBA, Bits16, 32),
                       list::tile(7, RGBA, Bits16, 8),
                       list::area(list::load_tile, 7, 0, 0, 31 * 4, 31 * 4),
                       list::repeatingTile(RGBA, Bits16, 8, 5),
                       list::area(list::tile_size, 0, 0, 0, 31 * 4, 31 * 4)};
    for (u32 i = 0; i < 32 * 32; ++i) write(picture + 0x40000 + 2 * i, {0x07C1});
    const List commands = list::fill(picture, Bits16, 320, 240, 0x00010001) + texture + list::texRect(0, 0, 32 * 4, 32 * 4);
    auto memoryRenderer = std::make_unique<MemoryRenderer>(*resources, state.rdram);
    inPlace = memoryRenderer.get();
    state.settings.emulator.renderToRam = true;
    draw(commands);
    {
        const Instead lost(vkQueueSubmit2, PFN_vkQueueSubmit2([](auto...) { return VK_ERROR_DEVICE_LOST; }));
        leave_traces(*device);
        EXPECT_FALSE(renderer->draw(record(commands), drawing));
        EXPECT_EQ(memory[picture / 4 + 320 * 100], 0x00010001) << "only pixels that were drawn get into the game's memory";
    }
    EXPECT_FALSE(renderer->draw(record(commands), drawing));

    inPlace = nullptr;
    state.settings.emulator.renderToRam = false;
    memoryRenderer.reset();
    std::vector<TextureUpload> textures = resources->textures.sources();
    renderer.reset();
    TearDownTestSuite();
    SetUpTestSuite();
    createResources(usualSamples());
    resources->textures.add(std::move(textures), workloads.back().id);
    draw(commands);
    EXPECT_EQ(show().at(9, 9), (Color{0, 255, 0, 255}));
}

// Whatever a list asks of the GPU, the next picture is right.
TEST_F(Scene, SurvivesWrongLists)
{
    std::mt19937 random(1);
    const auto choose = [&](u32 count) { return u32(random() % count); };
    MemoryRenderer memoryRenderer(*resources, state.rdram);
    inPlace = &memoryRenderer;
    for (int i = 0; i < 12; ++i) {
        for (u32 place = free / 4; place < memory.size(); ++place) memory[place] = u32(random());
        List commands = scene();
        for (int k = 0; k < 200; ++k) {
            u32 opcode = choose(3) ? 0xC0 + choose(0x40) : choose(256);
            if (opcode >= 0xDD && opcode <= 0xDF) opcode = 0xF5;  // else it is soon over
            commands.push_back({opcode << 24 | choose(1 << 24), choose(4) ? free + choose(1 << 20) : u32(random())});
            if (choose(4) == 0) commands.push_back(list::triangle(choose(4), choose(4), choose(4)));
        }
        state.settings.emulator.renderToRam = i % 4 == 0;
        record(commands);
        renderer->draw(workloads.back(), drawing);
        workloads.clear();
    }
    inPlace = nullptr;
    state.settings = {};
    ASSERT_FALSE(device->lost());
    draw(list::fill(picture, Bits16, 320, 240, 0x07C107C1));
    EXPECT_EQ(show().at(160, 120), (Color{0, 255, 0, 255}));
}

}
