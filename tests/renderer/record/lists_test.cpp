/*
 * Writes display lists into the console's memory, lets State interpret them and checks the
 * workloads that come out. Many tests take scene(), which sets images, viewport, matrices and four
 * vertices, append their own commands and pass the sum to record(), which adds the sync that hands
 * over the workload. Called lists, lights and further vertices must lie in memory before that.
 * Where a list would not reach the added sync, run() and state.fullSync() are used instead, and
 * raw rasteriser commands go through runRDPCommands().
 */
#include "tests/renderer/record/recorder.h"

namespace Vantor {

using namespace list;
using Lists = Recorder;

TEST_F(Lists, DrawTriangles)
{
    const Workload& workload = record(scene() + List{triangle(0, 1, 2), triangle(1, 3, 2)});
    EXPECT_EQ(workload.faceIndices, (std::vector<u32>{0, 1, 2, 1, 3, 2}));
    EXPECT_EQ(onlyCall(workload).triangleCount, 2);
    const FramebufferPair& pair = workload.framebufferPairs[0];
    EXPECT_EQ(pair.colorImage.address, picture);
    // The vertices span -64 to 64, half of what the camera sees, so they reach 80 pixels to each
    // side of 160 and 60 to each side of 120.
    EXPECT_EQ(pair.drawColorArea, (FixedRect{80 * 4, 60 * 4, 240 * 4, 180 * 4}));
}

// As the game begins each frame: it clears the depth and then the picture.
TEST_F(Lists, OpenAFrame)
{
    const Workload& workload = record(List{{0xDB060000, 0},
                                           {0xFE000000, depth},
                                           {0xE7000000, 0},
                                           {0xE3000A01, 0x00300000},
                                           {0xFF10013F, depth},
                                           {0xF7000000, 0xFFFCFFFC},
                                           {0xF64FC36C, 0},
                                           {0xD9FFFFFF, 1},
                                           {0xE7000000, 0},
                                           {0xFF10013F, picture},
                                           {0xF7000000, 0x00010001},
                                           {0xF64FC36C, 0},
                                           {0xE3000A01, 0}} +
                                      scene() + List{otherMode(0, 0x30), triangle(0, 1, 2)});
    ASSERT_EQ(workload.framebufferPairs.size(), 2);
    const FramebufferPair &first = workload.framebufferPairs[0], &second = workload.framebufferPairs[1];
    EXPECT_EQ(first.colorImage.address, depth);
    // The fill counts as clearing depth because it goes to the address that 0xFE000000 had set as
    // the depth image.
    EXPECT_TRUE(first.fillOnly && first.clearsDepth);
    // The rectangle names 319 and 219 as its last pixels, and in fill mode these are covered
    // whole: 319 * 4 + 3 = 320 * 4 - 1.
    EXPECT_EQ(first.drawColorArea, (FixedRect{0, 0, 320 * 4 - 1, 220 * 4 - 1}));
    EXPECT_EQ(first.projections[0].drawCalls[0].fillColor, 0xFFFCFFFC);
    EXPECT_EQ(second.colorImage, (Image{picture, RGBA, Bits16, 320}));
    EXPECT_EQ(second.depthImage, depth);
    EXPECT_TRUE(second.readsDepth && second.writesDepth && !second.fillOnly);
}

TEST_F(Lists, CallAndReturn)
{
    write(free, {triangle(0, 1, 2), call(free + 64), triangle(0, 1, 2), end});
    // The jump does not return here, so the triangle behind it is never drawn, and the end of the
    // list jumped to leads back to the caller in free.
    write(free + 64, {triangle(1, 3, 2), jump(free + 128), triangle(0, 0, 0)});
    write(free + 128, {triangle(2, 3, 0), end});
    const Workload& workload = record(scene() + List{{0xDB060014, free}, call(0x05000000), triangle(3, 2, 1)});
    EXPECT_EQ(workload.faceIndices, (std::vector<u32>{0, 1, 2, 1, 3, 2, 2, 3, 0, 0, 1, 2, 3, 2, 1}));
    EXPECT_EQ(onlyCall(workload).minListDepth, 0);
}

TEST_F(Lists, MakeADrawCallOfEachState)
{
    const auto color = [](u32 value) { return DisplayListCommand{0xFA000000, value}; };
    // Green is replaced by blue before any triangle uses it, so it leaves no draw call behind.
    const Workload& workload =
        record(scene() + List{no_texture, color(0xFF000000), triangle(0, 1, 2), triangle(0, 1, 3), color(0x00FF0000),
                              color(0x0000FFFF), triangle(0, 2, 3), no_texture, triangle(1, 2, 3)});
    const auto& calls = workload.framebufferPairs[0].projections[0].drawCalls;
    ASSERT_EQ(calls.size(), 2) << "an equal combiner changes nothing";
    EXPECT_EQ(calls[0].triangleCount, 2);
    EXPECT_EQ(calls[1].firstFaceIndex, 6);
    EXPECT_EQ(workload.rdpParams[0].primColor, (Float4{1, 0, 0, 0}));
    EXPECT_EQ(workload.rdpParams[1].primColor, (Float4{0, 0, 1, 1}));
    EXPECT_TRUE(calls[0].changes >> u32(DrawAttribute::PrimColor) & 1);
}

TEST_F(Lists, GoOnAfterASync)
{
    record(scene() + List{one_texture, tile(0, RGBA, Bits16, 8), texture(0, 0xFFFF), triangle(0, 1, 2), full_sync,
                          triangle(0, 1, 2), vertices(0x8200, 4), triangle(0, 1, 2)});
    ASSERT_EQ(workloads.size(), 2);
    EXPECT_EQ(workloads[1].faceIndices, (std::vector<u32>{0, 1, 2})) << "vertices end with their workload";
    // The tile, the texture state, the matrices and the viewport outlast the sync, for nothing in
    // the list sets them again.
    EXPECT_EQ(workloads[1].drawCallTiles.size(), 1);
    EXPECT_EQ(workloads[1].worldIndices.at(0), 1);
    EXPECT_EQ(workloads[1].screenPositions[0], workloads[0].screenPositions[0]);
}

TEST_F(Lists, DrawWithTheMicrocodeThatTheyLoad)
{
    writeBytes(free, "RSP Gfx ucode F3DEX.NoN fifo 2.08\n");
    // The name at free becomes the microcode's data halfway through the list. The code address
    // stays the same, so only the name can turn off near clipping.
    const Workload& workload =
        record(scene() + List{triangle(0, 1, 2), {0xE1000000, free}, {0xDD0007FF, text}, triangle(0, 1, 2)});
    EXPECT_FALSE(workload.renderParams.at(0).flags & renderNoNearClipping);
    EXPECT_TRUE(workload.renderParams.at(1).flags & renderNoNearClipping);
}

TEST_F(Lists, DrawSeeThroughSceneryLastWhenAsked)
{
    constexpr u32 lens = free + 128, blended = 0x4810, solid = 0x30;
    write(lens, Matrix{{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, -1, -1}, {0, 0, -2, 0}}}});
    // The list at free is called at depth 1 and the one with the triangles at depth 2. A setting
    // of 2 reaches them, 3 does not, and 0 leaves the order alone.
    write(free, {call(free + 64), end});
    write(free + 64, {otherMode(0, blended), triangle(0, 1, 2), otherMode(0, solid), triangle(1, 2, 3), end});
    const auto firstMode = [&](u32 sortDepth) {
        state.settings.enhancement.seeThroughSortDepth = sortDepth;
        const Workload& workload = record(scene() + List{matrix(lens, projection | load), vertices(0x8200, 4), call(free)});
        return workload.framebufferPairs[0].projections[0].drawCalls.at(0).otherMode.low;
    };
    EXPECT_EQ(firstMode(0), blended);
    EXPECT_EQ(firstMode(2), solid);
    EXPECT_EQ(firstMode(3), blended) << "its list is not so deep";
}

TEST_F(Lists, CullAndTurnTriangles)
{
    const auto faces = [&](u32 mode) { return record(scene() + List{geometryMode(mode), triangle(0, 1, 2)}).faceIndices; };
    EXPECT_EQ(faces(cull_back), (std::vector<u32>{0, 1, 2}));
    EXPECT_EQ(faces(cull_front), (std::vector<u32>{0, 2, 1})) << "a flat one keeps the colour of its first corner";
    EXPECT_EQ(faces(cull_back | cull_front), std::vector<u32>{});
    const FixedRect nothing;
    EXPECT_EQ(record(scene() + List{geometryMode(cull_back), triangle(0, 2, 1)}).framebufferPairs[0].drawColorArea, nothing)
        << "it turns its back";
}

TEST_F(Lists, LightVertices)
{
    constexpr u32 lighting = 0x20000, texture_generation = 0x40000;
    const auto light = [&](u32 place, u32 color, u32 direction) {
        // The colour stands twice in a light, followed by the direction as signed bytes:
        // 0x007F0000 is x 0, y 127, z 0. Whole words can be copied since memory holds words in the
        // host's order.
        std::copy_n(std::array{color, color, direction}.begin(), 3, &memory[place / 4]);
    };
    light(free, 0xFF800000, 0x007F0000);
    light(free + 16, 0x33333300, 0);
    // A light takes 24 bytes and the count is given in bytes, so 24 is one light. The third byte
    // of a load is the place in units of 8: 0 is the first look-at vector, 6 the first light (2 *
    // 24 / 8) and 9 the ambient one.
    const Workload& workload = record(scene() + List{{0xDB020000, 24},
                                                     {0xDC08060A, free},
                                                     {0xDC08090A, free + 16},
                                                     {0xDC08000A, free},
                                                     geometryMode(lighting | texture_generation),
                                                     vertices(0x8200, 3),
                                                     triangle(0, 1, 2)});
    ASSERT_EQ(workload.lights.size(), 2) << "one, and the ambient light behind it";
    EXPECT_EQ(workload.lights[0].posDir, (Float3{0, 127, 0}));
    EXPECT_FLOAT_EQ(workload.lights[0].col[1], 128 / 255.0f);
    EXPECT_FLOAT_EQ(workload.lights[1].col[0], 0.2f);
    EXPECT_EQ(workload.lightCounts.back(), 2);
    EXPECT_EQ(workload.lookAtIndices.back(), 1);
    EXPECT_EQ(workload.lookAts[0].x, (Float3{0, 1, 0}));
}

// As somebody needs it who lights a scene anew.
TEST_F(Lists, TellWhichLightIsTheBrightest)
{
    constexpr u32 lighting = 0x20000;
    // Writes the light at once and returns the command that loads it, so that it can stand within
    // a list. Slot 0 gives (0 + 2) * 3 = 6, behind the two look-at vectors.
    const auto light = [&](u32 slot, u32 color, u32 direction) {
        const u32 place = free + 16 * slot;
        std::ranges::copy(std::array{color, color, direction}, &memory[place / 4]);
        return DisplayListCommand{0xDC08000A | (slot + 2) * 3 << 8, place};
    };
    const List draw{geometryMode(lighting), vertices(0x8200, 3), triangle(0, 1, 2)};
    const auto lightsOf = [](const Workload& workload) {
        return workload.lightsOf(workload.framebufferPairs[0].projections[0]);
    };
    // Lights 0 and 2 share a direction and add up to 0x100, which beats the 0x99 of light 1. Slot
    // 3 is the ambient light, as the count says three.
    const GameLights lights = lightsOf(record(scene() +
                                              List{{0xDB020000, 3 * 24},
                                                   light(0, 0x80000000, 0x007F0000),
                                                   light(1, 0x99000000, 0x00007F00),
                                                   light(2, 0x80000000, 0x007F0000),
                                                   light(3, 0x33000000, 0)} +
                                              draw));
    const LightDescription sun = lights.dominantLight(1.5f, 25000);
    EXPECT_EQ(sun.position, (Float3{0, 25000, 0})) << "two from there are brighter than one";
    EXPECT_EQ(sun.direction, (Float3{0, 1, 0}));
    EXPECT_FLOAT_EQ(sun.diffuseColor[0], 1.5f * 128 / 255);
    EXPECT_FLOAT_EQ(sun.specularColor[0], 0.75f * 128 / 255);
    EXPECT_EQ(std::tuple(sun.attenuationRadius, sun.pointRadius, sun.shadowOffset), std::tuple(1e11f, 250.0f, 0.0f));
    EXPECT_FLOAT_EQ(lights.averageAmbient()[0], 0.2f);
    EXPECT_EQ(lightsOf(record(scene() + List{triangle(0, 1, 2)})).dominantLight(1, 1).direction, (Float3{0.5f, 1, 0}))
        << "without any";
}

TEST_F(Lists, HavePointLightsWhereTheMicrocodeDoes)
{
    useMicrocode("RSP Gfx ucode F3DZEX.NoN  fifo 2.08I\n");
    constexpr u32 lighting = 0x20000, point_lighting = 0x420000;
    // The bytes behind the colours are the factors: 0x33 0 0, then kc 1, and 0 0x66 0, then kl 2.
    // The position follows in halves, and kq is the high byte of the last one.
    write(free, {0x3300, 0x0001, 0x0066, 0x0002, 10, -20, 30, 0x0300});
    const Workload& workload = record(scene() + List{{0xDB020000, 24},
                                                     {0xDC08060A, free},
                                                     geometryMode(lighting),
                                                     vertices(0x8200, 1),
                                                     geometryMode(point_lighting),
                                                     vertices(0x8200, 1)});
    EXPECT_EQ(workload.lights.at(0).kc, 0) << "another mode takes the same light for a direction";
    // Each of the two modes brought its own light and ambient light, so the point light stands at
    // 2, behind the pair of the first mode.
    const RSPLight& light = workload.lights.at(2);
    EXPECT_EQ(light.posDir, (Float3{10, -20, 30}));
    EXPECT_EQ((std::array{light.kc, light.kl, light.kq}), (std::array{1u, 2u, 3u}));
    EXPECT_FLOAT_EQ(light.col[0], 0.2f);
    EXPECT_FLOAT_EQ(light.colc[1], 0.4f);

    GameLights sums;
    sums.add(std::span(workload.lights).subspan(2));
    EXPECT_EQ(sums.dominantLight(1, 1).direction, GameLights().dominantLight(1, 1).direction) << "its place is no direction";
}

// Vertices that triangles have keep their place; later edits make new ones.
TEST_F(Lists, EditVertices)
{
    constexpr u32 color = 0x02100000, place = 0x02180000;
    const Workload& workload = record(
        scene() + List{triangle(0, 1, 2), {color | 0 << 1, 0x10203040}, {place | 3 << 1, 0x00280014}, triangle(0, 1, 3)});
    // Slot 0 had been drawn as index 0, so its new colour goes to a copy at 4. Slot 3 had not been
    // drawn and is changed in place.
    EXPECT_EQ(workload.faceIndices, (std::vector<u32>{0, 1, 2, 4, 1, 3}));
    EXPECT_EQ(workload.colors[0], (std::array<u8, 4>{255, 255, 255, 255}));
    EXPECT_EQ(workload.colors[4], (std::array<u8, 4>{0x10, 0x20, 0x30, 0x40}));
    EXPECT_EQ(workload.screenPositions[3][0], 10);
    // The first number is twice the vertex index, with 1 added for a depth: 6 is the place of
    // vertex 3, and 7 would be its depth.
    EXPECT_EQ(workload.modifyPositions, (std::vector<std::array<u32, 2>>{{6, 0x00280014}}));

    constexpr u32 depth = 0x021C0000;
    // Slot 3 is moved twice before its first triangle, so one entry for its place remains. The
    // colour edit after that triangle makes a copy at index 4, which takes the place along as
    // entry 8 and then gets its own depth as entry 9. Once the vertices are loaded again, a colour
    // edit adds no move.
    const Workload& moved = record(scene() + List{{place | 3 << 1, 0x00100010},
                                                  {depth | 3 << 1, 0x8000},
                                                  {place | 3 << 1, 0x00280014},
                                                  triangle(0, 1, 3),
                                                  {color | 3 << 1, 0x10203040},
                                                  {depth | 3 << 1, 0x4000},
                                                  vertices(0x8200, 4),
                                                  {color | 3 << 1, 0x10203040}});
    EXPECT_EQ(moved.modifyPositions,
              (std::vector<std::array<u32, 2>>{{6, 0x00280014}, {7, 0x8000}, {8, 0x00280014}, {9, 0x4000}}))
        << "the last move holds, also for copies, until the slot is loaded again";
}

TEST_F(Lists, BranchAndEndByVertices)
{
    write(free, {triangle(1, 2, 3), end});
    // The branch is taken when vertex 0 lies nearer than the given depth, which counts in 1/65536:
    // 511 is beyond 500 and falls through, but is nearer than 520.
    const auto branch = [&](u32 depth) {
        return record(scene() + List{{0xE1000000, free}, {0x04000000, depth}, triangle(0, 1, 2)}).faceIndices;
    };
    // The vertices stand in the middle, at 511 of 1024.
    EXPECT_EQ(branch(500 << 16), (std::vector<u32>{0, 1, 2}));
    workloads.clear();
    // A branch does not come back, so the sync that record() appends would never be reached. The
    // list is run with its own end and the sync done by hand.
    run(scene() + List{{0xE1000000, free}, {0x04000000, 520 << 16}, triangle(0, 1, 2), end});
    state.fullSync();
    EXPECT_EQ(workloads.back().faceIndices, (std::vector<u32>{1, 2, 3}));

    write(0x9000, {-200, 0, 0, 0, 0, 0, 0, 0, -170, 50, 0, 0, 0, 0, 0, 0});
    // The cull command names slots 0 to 1 and ends this list when both lie outside the same edge.
    // So 3 indices mean that only the caller's triangle was drawn, and 6 that both were.
    write(free, {vertices(0x9000, 2), {0x03000000, 1 << 1}, triangle(0, 1, 2), end});
    const auto cull = [&] { return record(scene() + List{call(free), triangle(1, 2, 3)}).faceIndices.size(); };
    EXPECT_EQ(cull(), 3) << "all stand left of the picture";
    // The view widens by 16/9 over 4/3 and reaches 128 * 4 / 3 = 170.7 to the left, just past the
    // vertex at -170.
    state.settings.aspectRatio = 16 / 9.0f;
    write(0x9000, {-200, 0, 0, 0, 0, 0, 0, 0, -170, 50, 0, 0, 0, 0, 0, 0});
    EXPECT_EQ(cull(), 6) << "a wider picture shows them";
    write(0x9000, {0, 0, 1100, 0, 0, 0, 0, 0, 0, 0, 1100, 0, 0, 0, 0, 0});
    EXPECT_EQ(cull(), 3) << "all stand before the near edge";
}

TEST_F(Lists, SpeakEveryMicrocode)
{
    // One family's vertices have 12 bytes, and say where their colour lies.
    constexpr u32 corners = 0x8200, shortCorners = free + 4, colors = free + 64;
    // Six halves for each vertex, the fourth being the offset of its colour. Only the last one has
    // 8, where the white lies, so a wrong offset would show in colors[3].
    write(shortCorners, {-64, -64, 0, 0, 0, 0, 64, -64, 0, 0, 0, 0, -64, 64, 0, 0, 0, 0, 64, 64, 0, 8, 0, 0});
    write(colors + 8, {-1, -1});
    // The same preparation in the older encoding. It names addresses that scene() fills, so
    // scene() must have run before it is used.
    const List oldScene{colorImage(picture), {0x03800010, 0x8100}, {0x01030000, 0x8000}, {0x01020000, 0x8040}};
    const DisplayListCommand oldEnd{0xB8000000, 0}, fourVertices{0x04300000, corners};
    // Each entry draws 0 1 2, 0 2 3 and 1 2 3, but the slots are counted differently: by tens for
    // F3D (0A 14 1E), by fives for F3DIndexBy5, by twos from F3DEX on, and singly in the nibbles
    // of the packed commands. The triangles that a packed command leaves at 0 0 0 are not drawn.
    const std::pair<GBIFamily, List> families[] = {
        {GBIFamily::F3D, {fourVertices, {0xB5000000, 0x000A141E}, {0xBF000000, 0x000A141E}, oldEnd}},
        {GBIFamily::F3DPackedTris, {fourVertices, {0xB1000032, 0x00002010}, {0xBF000000, 0x000A141E}, oldEnd}},
        {GBIFamily::F3DPackedTrisColor,
         {{0x07000000, colors}, {0x04300000, shortCorners}, {0xB1000032, 0x00002010}, {0xBF000000, 0x000A141E}, oldEnd}},
        {GBIFamily::F3DIndexBy5, {{0x04000800, corners}, {0xB100050A, 0x00000A0F}, {0xBF000000, 0x00050A0F}, oldEnd}},
        {GBIFamily::F3DEX, {{0x04001000, corners}, {0xB5000000, 0x00020406}, {0xBF000000, 0x00020406}, oldEnd}},
        {GBIFamily::F3DEX2, {vertices(corners, 4), {0x06000204, 0x00000406}, triangle(1, 2, 3), end}},
        {GBIFamily::F3DZEX2, {vertices(corners, 4), {0x07000204, 0x00000406}, triangle(1, 2, 3), end}},
    };
    for (const auto& [family, commands] : families) {
        SCOPED_TRACE(u32(family));
        List prepared = scene();
        prepared.pop_back();
        useMicrocode("made up");
        // The name says nothing, so the signatures have to decide. This byte makes the code differ
        // in each turn, and the hashes below must be taken after both writes.
        writeByte(text, u8(family));
        const auto signature = [&](u32 address) { return GBISignature{64, hash(state.rdram.bytes(address, 64)), {{family}}}; };
        state.microcodes = {{signature(text)}, {signature(ucode)}};
        run((family <= GBIFamily::F3DEX ? oldScene : prepared) + commands);
        state.fullSync();
        const Workload& workload = workloads.back();
        const std::vector<u32> expected{0, 1, 2, 0, 2, 3, 1, 2, 3};
        EXPECT_EQ(workload.faceIndices, expected);
        EXPECT_NEAR(workload.screenPositions.at(3)[0], 240, 0.01);
        EXPECT_EQ(workload.colors[3], (std::array<u8, 4>{255, 255, 255, 255}));
    }
}

// The longest signature counts, and only what code and data have in common.
TEST_F(Lists, RecogniseMicrocodes)
{
    writeBytes(data, "RSP Gfx ucode nobody knows\n");
    const auto signature = [&](u32 address, u32 size, std::vector<GBIDescriptor> candidates) {
        return GBISignature{size, hash(state.rdram.bytes(address, size)), std::move(candidates)};
    };
    const GBIDescriptor a{GBIFamily::F3DEX}, b{GBIFamily::F3DEX2}, c{GBIFamily::F3DEX2, true}, other{GBIFamily::S2DEX};
    // The 128 bytes outdo the 64, which rules out other, and the data then rules out c.
    const GBIDatabase database{{signature(text, 64, {other}), signature(text, 128, {a, b, c})}, {signature(data, 32, {b, a})}};
    EXPECT_EQ(identifyMicrocode(state.rdram, text, data, database), b);
    EXPECT_EQ(identifyMicrocode(state.rdram, text, data, {}), b) << "the game's lists are drawn whatever it says";
    EXPECT_EQ(identifyMicrocode(state.rdram, text, data, {database.text, {}}), b) << "it may be any of three";
    EXPECT_EQ(identifyMicrocode(state.rdram, text, data, {{database.text[0]}, {}}), other) << "its code is enough";

    // A name that is told apart but cannot be drawn gives nothing at all, while data without a
    // usable name falls back to b.
    const std::pair<const char*, std::optional<GBIDescriptor>> names[] = {
        {"RSP Gfx ucode F3DEX.NoN   fifo 2.08  made up\n", c},
        {"RSP F3DLX 1.22.Rej\n", a},
        {"RSP F3DEX fifo 2.04H\n", GBIDescriptor{GBIFamily::F3DEX2, false, true}},
        {"RSP S2DEX 1.07\n", other},
        {"RSP L3DEX 1.23\n", std::nullopt},
        {"RSP SW Version: 2.0G, 09-30-96\n", GBIDescriptor{GBIFamily::F3D}},
        {"RSP SW Version: 2.0H, 02-12-97\n", std::nullopt},  // it may also be one for sprites
        {"RSP Gfx ucode F3DFLX.Rej  fifo 2.03F\n", std::nullopt},
        {"RSP Gfx ucode F3DAM       fifo 2.05\n", std::nullopt},
        {"RSP Gfx ucode ZSortp 0.33\n", std::nullopt},
        {"RSP\n", b},
        {"", b},
    };
    for (const auto& [name, expected] : names) {
        writeBytes(data, name);
        EXPECT_EQ(identifyMicrocode(state.rdram, text, data, {}), expected) << name;
    }
}

// For who adds signatures.
TEST_F(Lists, SayWhatTheirMicrocodeIsRecognisedBy)
{
    writeBytes(data, "RSP Gfx ucode F3DEX fifo 2.09\n");
    // The sizes are read out of the data. A length is stored less one, so 0x1000 + 0x38F + 1 makes
    // 0x1390, and the half at 0x380 is the size of the data.
    write(data + 0x410, {0, 0x1000, 0x38F});
    write(data + 0x380, {0x420});
    testing::internal::CaptureStderr();
    reportUnknownUcode(state.rdram, data);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "Detected name in data: RSP Gfx ucode F3DEX fifo 2.09\n"
                                                      "Detected text size is 0x1390\n"
                                                      "Estimated data size is 0x420\n");

    testing::internal::CaptureStderr();
    // The placeholder does not match but has the true hash printed. That is read back, with stoull
    // stopping at the U of ULL, and must match in its turn.
    EXPECT_FALSE(matchSignature(state.rdram, data, {{0x420, GBISignature::placeholder, {}}}));
    const std::string line = testing::internal::GetCapturedStderr();
    const u64 found = std::stoull(line.substr(line.find("0x")), nullptr, 16);
    EXPECT_THAT(line, testing::EndsWith("ULL SIZE: 0x420\n"));
    EXPECT_TRUE(matchSignature(state.rdram, data, {{0x420, found, {}}}));
}

// Triangles as the rasteriser gets them, in pieces as its queue has them.
TEST_F(Lists, HoldRawTriangles)
{
    const auto fixed = [](f64 value) { return u32(s32(value * 0x10000)); };
    // Edges are 16.16 fixed point. The long one starts at x = 20 in row 10 and moves 0.5 for each
    // row, so it ends at 20 + 40 * 0.5 = 40 in row 50. The lower short one begins at x = 40 in row
    // 30.
    List commands{{0x3F10013F, picture},
                  {0x0F000000 | 50 * 4, 30 * 4 << 16 | 10 * 4},  // with shade, texture and depth, from row 10 to 50
                  {fixed(40), 0},
                  {fixed(20), fixed(0.5)},
                  {0, 0}};
    List slopes(8);
    slopes[0] = {100 << 16 | 0, 0};  // red, and the texture's s
    slopes[4] = {2 << 16 | 0, 0};    // for each row
    // Depth begins at 0x40000000 of 0x80000000, that is 0.5, and grows by 0x00100000, or 0x1p-11,
    // in each row.
    commands = commands + slopes + slopes + List{{0x40000000, 0}, {0x00100000, 0}, {0x29000000, 0}, {0x3F10013F, depth}};
    commands = commands + List{{0x3F10013F, picture}, {0x36000000 | 9 << 14 | 9 << 2, 0}, {0x29000000, 0}};
    write(free, commands);
    const u32 end = free + u32(commands.size()) * 8;
    // The first two pieces end within the triangle, which takes 22 commands, so what has come of
    // it must be kept until the third brings the rest.
    state.runRDPCommands(free, free + 64);
    state.runRDPCommands(free + 64, free + 128);
    EXPECT_TRUE(workloads.empty());
    state.runRDPCommands(free + 128, end);

    ASSERT_EQ(workloads.size(), 2) << "it goes on behind a sync";
    EXPECT_EQ(onlyCall(workloads[1]).triangleCount, 2);
    const Workload& workload = workloads[0];
    EXPECT_EQ(onlyCall(workload).triangleCount, 1);
    ASSERT_EQ(workload.rdpTriPositions.size(), 3);
    EXPECT_EQ(workload.rdpTriPositions[0], (Float4{20, 10, 0.5f, 1}));
    EXPECT_EQ(workload.rdpTriPositions[1], (Float4{40, 50, 0x1p-1f + 40 * 0x1p-11f, 1}));
    EXPECT_EQ(workload.rdpTriPositions[2][0], 40);
    EXPECT_FLOAT_EQ(workload.rdpTriColors[1][0], (100 + 40 * 2) / 255.0f);
    EXPECT_FLOAT_EQ(workload.rdpTriTexcoords[2][0], (100 + 20 * 2) / 16.0f);
    EXPECT_EQ(workload.framebufferPairs[0].drawColorArea, (FixedRect{20 * 4, 10 * 4, 40 * 4, 50 * 4}));
}

TEST_F(Lists, TellWhenTheyHaveTheirTextures)
{
    int ended = 0;
    state.endOfListCallback = [&] { ++ended; };
    for (const bool isPipelined : {false, true}) {
        ended = 0;
        state.settings.pipelinedSync = isPipelined;
        write(free, {full_sync, end});
        run(scene() + List{triangle(0, 1, 2), full_sync, call(free), end});
        EXPECT_EQ(ended, 0) << "no sync is its last command";
        record(scene() + List{triangle(0, 1, 2)});
        // A pipelined sync holds the news back until completeSync(), and without pipelining that
        // call must not tell it twice.
        EXPECT_EQ(ended, isPipelined ? 0 : 1);
        state.completeSync();
        EXPECT_EQ(ended, 1);
    }
}

}
