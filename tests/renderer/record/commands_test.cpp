// Commands word for word, as the game's own code writes them, and the record that each gives. No two fields have the same value.
#include "tests/renderer/record/recorder.h"

namespace Vantor {

namespace {

using Numbers = std::vector<f64>;

// A value, or all of a list.
void add(Numbers& all, const auto& value)
{
    // Calls itself for each element, so vectors in a list end up as one flat row of numbers. The
    // branch is chosen at compile time, as a plain number has no begin.
    if constexpr (requires { std::begin(value); })
        for (const auto& element : value) add(all, element);
    else all.push_back(f64(value));
}

// Joins values of different types in the order given, so that one comparison serves every case.
Numbers numbers(const auto&... values)
{
    Numbers all;
    (add(all, values), ...);
    return all;
}

// The commands run between the common scene and a last triangle; read then picks its numbers from
// the workload in the order of expected. It is a plain function pointer, so its lambdas cannot
// capture anything.
struct Case {
    const char* name;
    List commands;
    Numbers (*read)(const Workload& workload);
    Numbers expected;
};

// The call that the last triangle went into, with the state the tested commands left behind.
const DrawCall& lastCall(const Workload& workload)
{
    return workload.framebufferPairs.back().projections.back().drawCalls.back();
}

Numbers modes(const Workload& w) { return numbers(lastCall(w).otherMode.high, lastCall(w).otherMode.low); }
// Indices into the workload's vertices, not the slots that the commands name.
Numbers faces(const Workload& w) { return numbers(w.faceIndices); }
Numbers lastCorner(const Workload& w) { return numbers(w.transformedPositions.back()); }
// Takes the workload's first load. at throws if the commands made none, so a missing load cannot
// pass unseen.
Numbers lastLoad(const Workload& w)
{
    const auto source = w.loadOperations.at(0).source();
    return numbers(source.start, source.stride, source.rows, source.words, w.loadOperations[0].tile.tmem);
}

class Commands : public Recorder {
protected:
    // What the commands point to.
    void SetUp() override
    {
        Recorder::SetUp();
        // The texture coordinates have five fractional bits, so 64 and 320 are 2 and 10. The first
        // case scales them by 0x8000 and 0x4000, a half and a quarter, which gives 1 and 2.5.
        write(0x200000, {1, 2, 3, 0, 64, 320, 0x1020, 0x3040});                   // a vertex
        // The colour bytes 0x33, 0x66 and 0x99 are 0.2, 0.4 and 0.6 of 255. The direction is 3, 0,
        // 4 with length 5, so as a look-at it becomes 0.6, 0, 0.8.
        write(0x200010, {0x3366, 0x9900, 0x3366, 0x9900, 0x0300, 0x0400, 0, 0});  // a light
        write(0x200020, {0, 0, 0, 0, 0x007F, 0, 0, 0});                           // another
        // The sizes on the screen are in quarters of a pixel and the depths in parts of 1024, so
        // this reads as 100, 50, 0.5 and 200, 150, 0.25.
        write(0x200030, {400, 200, 512, 0, 800, 600, 256, 0});                    // a viewport
        // The vertex at 1, 2, 3 moves to 11, 22, 33. If the scale below is multiplied in, it acts
        // first: 2, 6, 12 becomes 12, 26, 42.
        write(0x200040, Matrix4::translation(10, 20, 30));
        write(0x200080, Matrix{{{{2, 0, 0, 0}, {0, 3, 0, 0}, {0, 0, 4, 0}, {0, 0, 0, 1}}}});
        write(0x2000C0, identity);
        // Sizes are stored as one less: 63 stands for 64 words here, and 15 for 16 colours in the
        // palette.
        write(0x200100, {0, 0x1033, 0x20, 0x1000, 8, 63, 0x200, 0, 0, 1, -1, -1});  // a sprite's texture, as a block
        write(0x200120, {0, 0x0030, 0x20, 0x1000, 0x110, 15, 0, 0, 0, 1, -1, -1});  // as a palette
        // Both sizes are in quarters less one: 15 gives 4 words a row and 19 gives 5 rows.
        write(0x200140, {0xFC, 0x1034, 0x20, 0x1000, 9, 15, 19, 0, 0, 1, -1, -1});  // as rows
        // The recorder is told which microcode to use by the address of such a text, which the
        // commands give before they load it.
        writeBytes(0x200200, "RSP Gfx ucode S2DEX  2.07\n");
        writeBytes(0x200240, "RSP S2DEX 1.07\n");
        writeBytes(0x200280, "RSP F3DEX 1.23\n");
    }

    // Commands of an older microcode in the midst of the game's own.
    List inOlder(u32 microcode, const List& commands) const
    {
        // The way back is written in the older opcodes, because the older microcode is the one
        // that reads it. What follows is the game's own encoding again.
        return List{{0xE1000000, microcode}, {0xDD0007FF, text}} + commands + List{{0xB4000000, ucode}, {0xAF0007FF, text}};
    }

    // Slots are given doubled: the vertex command loads one vertex that ends before slot 1, and
    // the triangle takes slots 0, 1 and 2. So a vertex loaded by a test becomes a corner of the
    // last triangle.
    static constexpr DisplayListCommand vertex{0x01001002, 0x200000}, triangle{0x05000204, 0};
};

}

TEST_F(Commands, GiveTheirRecords)
{
    // The first word's mask keeps all bits that are set, and the second adds lighting and
    // generated texture coordinates, without which lights and look-ats would not matter.
    const DisplayListCommand lit{0xD9FFFFFF, 0x00060000}, textured{0xFCFFFFFF, 0xFFFCF279};
    // The scene leaves vertices 0 to 3 in their slots. Two more, 4 and 5, go into slots 2 and 3,
    // so a triangle of slots 3, 2, 0 reads 5, 4, 0 and the last one 0, 1, 4. For the geometry
    // mode, 0x210005 is masked with 0xFEFFFB to 0x200001, and 0x400 is added.
    const Case cases[] = {
        {"vertex",
         {{0xD7000002, 0x80004000}, vertex},
         [](const Workload& w) { return numbers(w.positions.back(), w.texcoords.back(), w.colors.back()); },
         {1, 2, 3, 1, 2.5, 0x10, 0x20, 0x30, 0x40}},
        {"vertices into slots 2 and 3", {{0x01002008, 0x200000}, {0x05060400, 0}}, faces, {5, 4, 0, 0, 1, 4}},
        {"two triangles", {{0x06060402, 0x00020006}}, faces, {3, 2, 1, 1, 0, 3, 0, 1, 2}},
        {"segment",
         {{0xDB060018, 0x1FFF00}, {0x01001002, 0x06000100}},
         [](const Workload& w) { return numbers(w.positions.back()); },
         {1, 2, 3}},
        {"geometry mode",
         {{0xD9000000, 0x00210005}, {0xD9FEFFFB, 0x00000400}},
         [](const Workload& w) { return numbers(lastCall(w).geometryMode); },
         {0x00200401}},
        {"low field of the other mode", {{0xEF123456, 0xFFFFFFFF}, {0xE200001C, 0x00552078}}, modes, {0x123456, 0x0055207F}},
        {"high field of the other mode", {{0xEF0FFFFF, 0x12345678}, {0xE3001201, 0x00002000}}, modes, {0x0FEFFF, 0x12345678}},
        {"combiner",
         {{0xFC127E24, 0xFFFFF9FC}},
         [](const Workload& w) { return numbers(w.renderParams.back().ccL, w.renderParams.back().ccH); },
         {0xFC127E24, 0xFFFFF9FC}},
        {"primitive colour",
         {{0xFA001020, 0x336699CC}},
         [](const Workload& w) { return numbers(w.rdpParams.back().primColor, w.rdpParams.back().primLOD); },
         {0.2, 0.4, 0.6, 0.8, 0.125, 0.5}},
        {"other colours",
         {{0xFB000000, 0x33000000}, {0xF8000000, 0x66000000}, {0xF9000000, 0x99000000}, {0xF7000000, 77}},
         [](const Workload& w) {
             // Each colour has only red set, with a value of its own, so one taken for another
             // shows. The fill colour stays a raw word, since its meaning depends on the pixel
             // size.
             const RDPParams& colors = w.rdpParams.back();
             return numbers(colors.envColor[0], colors.fogColor[0], colors.blendColor[0], lastCall(w).fillColor);
         },
         {0.2, 0.4, 0.6, 77}},
        {"blend colour that stands for coverage",
         {{0xF9000000, 0xFFFFFFFF}, {0xEF000000, 0x00002001}},
         [](const Workload& w) { return numbers(w.rdpParams.back().blendColor); },
         {1, 1, 1, 0}},
        {"primitive depth",
         {{0xEE000000, 0x2000FFFF}},
         [](const Workload& w) { return numbers(w.rdpParams.back().primDepth); },
         {0.25, 1}},
        {"keys",
         {{0xEB000000, 0x00003366}, {0xEA000000, 0x99CCFF00}},
         [](const Workload& w) { return numbers(w.rdpParams.back().keyCenter, w.rdpParams.back().keyScale); },
         {0.2, 0.6, 1, 0.4, 0.8, 0}},
        {"scissor",
         {{0xED010020, 0x00400300}},
         [](const Workload& w) {
             // Each word holds x in its upper and y in its lower 12 bits, and both stay in
             // quarters of a pixel.
             const FixedRect& rect = lastCall(w).scissor.rect;
             return numbers(rect.ulx, rect.uly, rect.lrx, rect.lry);
         },
         {0x10, 0x20, 0x400, 0x300}},
        {"tile",
         {textured, {0xD7000302, 0}, {0xF5480A20, 0x03795D4E}, {0xF2004008, 0x0307C03C}},
         [](const Workload& w) {
             // Line and address count words of 8 bytes, so 5 and 0x20 become 40 and 256. Masks of
             // 4 and 5 bits become the sizes 16 and 32. A shift up to 10 goes right, so 7 is 2 to
             // the power of -7; larger ones go left by 16 less the value, so 14 is 4.
             const RDPTile& tile = w.rdpTiles.back();
             return numbers(tile.fmt, tile.siz, tile.stride, tile.address, tile.palette, tile.cms, tile.masks, tile.shifts,
                            tile.cmt, tile.maskt, tile.shiftt, tile.uls, tile.ult, tile.lrs, tile.lrt);
         },
         {ColorIndex, Bits8, 40, 256, 7, addressMirror, 16, 4, addressClamp, 32, 0x1p-7, 4, 8, 0x7C, 0x3C}},
        {"tile load",
         {{0xFD10003F, 0x201000}, {0xF5100809, 0x07000000}, {0xF4020008, 0x0705C018}},
         lastLoad,
         {0x201000 + 2 * 128 + 8 * 2, 128, 5, 4, 9}},
        {"block load",
         {{0xFD100000, 0x201000}, {0xF5100009, 0x07000000}, {0xF3000000, 0x070FF200}},
         lastLoad,
         {0x201000, 2, 1, 64, 9}},
        {"palette load",
         {{0xFD100000, 0x201000}, {0xF5000110, 0x07000000}, {0xF0000000, 0x0703C000}},
         lastLoad,
         {0x201000, 2, 1, 16, 0x110}},
        {"sprite's texture",
         {{0xE1000000, 0x200200}, {0xDD0007FF, text}, {0x05000017, 0x200100}, {0xE1000000, ucode}, {0xDD0007FF, text}},
         lastLoad,
         {0x201000, 128, 1, 64, 8}},
        {"sprite's texture that is there already",
         {{0xE1000000, 0x200200}, {0xDD0007FF, text}, {0x05000017, 0x200100}, {0x05000017, 0x200100}},
         [](const Workload& w) { return numbers(w.loadOperations.size()); },
         {1}},
        {"sprite's palette", inOlder(0x200240, {{0xC1000017, 0x200120}}), lastLoad, {0x201000, 32, 1, 16, 0x110}},
        {"sprite's texture in rows", inOlder(0x200240, {{0xC1000017, 0x200140}}), lastLoad, {0x201000, 32, 5, 4, 9}},
        {"texture rectangle",
         {{0xE4050060, 0x00010040}, {0xE1000000, 0x00200060}, {0xF1000000, 0x04000800}},
         [](const Workload& w) { return numbers(w.rdpTriTexcoords.at(0), w.rdpTriTexcoords.at(3)); },
         {1, 3, 17, 19}},
        {"viewport",
         {{0xDC080008, 0x200030}, vertex},
         [](const Workload& w) { return numbers(w.viewports.back().scale, w.viewports.back().translate); },
         {100, 50, 0.5, 200, 150, 0.25}},
        {"clip ratios",
         {{0xDB040004, 3}, {0xDB04000C, 4}, {0xDB040014, 0xFFFB}, {0xDB04001C, 0xFFFA}, vertex},
         [](const Workload& w) { return numbers(w.clipRatios.back()); },
         {3, 4, -5, -6}},
        {"fog",
         {{0xDB080000, 0x1900E800}, {0xD9FFFFFF, 0x00010000}, vertex},
         [](const Workload& w) { return numbers(w.fogs.at(0).mul, w.fogs.at(0).offset, w.fogIndices.back()); },
         {6400, -6144, 1}},
        {"a vertex's new texture coordinates",
         {vertex, {0x02140000, 0x00400090}},
         [](const Workload& w) { return numbers(w.texcoords.back()); },
         {2, 4.5}},
        {"second light",
         {lit, {0xDB020000, 48}, {0xDC08090A, 0x200010}, vertex},
         [](const Workload& w) { return numbers(w.lights.size(), w.lights.at(1).col, w.lights.at(1).posDir); },
         {3, 0.2, 0.4, 0.6, 3, 0, 4}},
        {"its colour",
         {lit, {0xDB020000, 48}, {0xDB0A0018, 0xCC996600}, vertex},
         [](const Workload& w) { return numbers(w.lights.at(1).col); },
         {0.8, 0.6, 0.4}},
        {"look-at",
         {lit, {0xDC08000A, 0x200010}, {0xDC08030A, 0x200020}, vertex},
         [](const Workload& w) { return numbers(w.lookAts.at(0).x, w.lookAts.at(0).y); },
         {0.6, 0, 0.8, 0, 1, 0}},
        {"forced matrix", {{0xDC38000E, 0x200040}, {0xDB0C0000, 0x00010000}, vertex}, lastCorner, {11, 22, 33, 1}},
        {"forced matrix, also after a sync",
         {{0xDC38000E, 0x200040}, {0xDB0C0000, 0x00010000}, list::full_sync, vertex},
         lastCorner,
         {11, 22, 33, 1}},
        {"elements of the whole matrix",
         {{0xDC38000E, 0x200040}, {0xDB000018, 0x00050006}, {0xDB000038, 0x80004000}, vertex},
         lastCorner,
         {6.5, 8.25, 33, 1}},
        {"elements of the projection",
         {{0xDB00FFD8, 0x00050006}, vertex},
         [](const Workload& w) { return numbers(w.viewProjTransforms.back()[3]); },
         {5, 6, 0, 1}},
        {"elements of the model view",
         {{0xDA380007, 0x2000C0}, {0xDB00FF98, 0x00050006}, {0xDB0C0000, 0}, vertex},
         lastCorner,
         {6, 8, 3, 1}},
        {"multiplied projection", {{0xDA380007, 0x200040}, {0xDA380005, 0x200080}, vertex}, lastCorner, {12, 26, 42, 1}},
    };
    // In the cases that write matrix elements, offset 0x18 holds the whole parts of the move in x
    // and y and 0x38 their fractions: 5 and 6 with 0x8000 and 0x4000 make 5.5 and 6.25, and the
    // vertex at 1, 2 lands on 6.5, 8.25. z keeps its 33 from the forced matrix.
    for (const Case& test : cases) {
        // The triangle comes last because state reaches a draw call only when something is drawn
        // with it.
        const Workload& workload = record(scene() + test.commands + List{triangle});
        // Pointwise also fails when the lengths differ. The tolerance is for fractions such as
        // 0.2, which floats cannot hold exactly.
        EXPECT_THAT(test.read(workload), testing::Pointwise(testing::DoubleNear(1e-5), test.expected)) << test.name;
    }
}

TEST_F(Commands, GiveTheirRecordsInOlderMicrocodesToo)
{
    // The older encoding has the count from bit 10 and the size in bytes less one below it, so
    // 0x040F is one vertex of 16 bytes, again for slot 0.
    constexpr DisplayListCommand oldVertex{0x0400040F, 0x200000};
    // The same records must come from other words. Two lights are 48 in the newer count, 24 for
    // each, but 0x60 here, 32 for each and one more; with the ambient light both give 3. A vertex
    // takes 40 bytes in the address of the texture coordinates, so slot 2 is 0x50, and 0x14 into
    // it makes 0x64.
    const Case cases[] = {
        {"segment",
         {{0xBC001C06, 0x1FFF00}, {0x0400040F, 0x07000100}},
         [](const Workload& w) { return numbers(w.positions.back()); },
         {1, 2, 3}},
        {"clip ratios",
         {{0xBC000404, 3}, {0xBC000C04, 4}, {0xBC001404, 0xFFFB}, {0xBC001C04, 0xFFFA}, oldVertex},
         [](const Workload& w) { return numbers(w.clipRatios.back()); },
         {3, 4, -5, -6}},
        {"fog",
         {{0xBC000008, 0x1900E800}, {0xB7000000, 0x00010000}, oldVertex},
         [](const Workload& w) { return numbers(w.fogs.at(0).mul, w.fogs.at(0).offset, w.fogIndices.back()); },
         {6400, -6144, 1}},
        {"second light and its colour",
         {{0xB7000000, 0x00020000}, {0xBC000002, 0x80000060}, {0x0388000F, 0x200010}, {0xBC00200A, 0xCC996600}, oldVertex},
         [](const Workload& w) { return numbers(w.lights.size(), w.lights.at(1).col, w.lights.at(1).posDir); },
         {3, 0.8, 0.6, 0.4, 3, 0, 4}},
        {"new texture coordinates of the vertex in slot 2",
         {{0xBC00640C, 0x00400090}},
         [](const Workload& w) { return numbers(w.texcoords.at(2)); },
         {2, 4.5}},
        {"forced matrix, in four quarters",
         {{0x039E000F, 0x200040}, {0x039E000F, 0x200050}, {0x039E000F, 0x200060}, {0x039E000F, 0x200070}, oldVertex},
         lastCorner,
         {11, 22, 33, 1}},
    };
    for (const Case& test : cases) {
        // The triangle is read by the game's own microcode again, so the vertices must outlast the
        // change of microcode.
        const Workload& workload = record(scene() + inOlder(0x200280, test.commands) + List{triangle});
        EXPECT_THAT(test.read(workload), testing::Pointwise(testing::DoubleNear(1e-5), test.expected)) << test.name;
    }
}

// Until the next frame, others may have loaded their textures over them.
TEST_F(Commands, LoadTheTexturesOfSpritesInEachFrame)
{
    for (int frame = 0; frame < 2; ++frame)
        EXPECT_EQ(record(inOlder(0x200240, {{0xC1000017, 0x200100}})).loadOperations.size(), 1) << frame;

    // Now the sprite microcode stays loaded, so the second load must come from the new frame and
    // not from a change of microcode.
    useMicrocode("RSP S2DEX 1.07\n");
    for (int frame = 0; frame < 2; ++frame) {
        // The list ends with the older microcode's own command, since no switch back to the newer
        // one comes before it.
        run({{0xC1000017, 0x200100}, list::full_sync, {0xB8000000, 0}});
        EXPECT_EQ(workloads.back().loadOperations.size(), 1) << frame;
    }
}

TEST_F(Commands, PushMultiplyAndPopMatrices)
{
    // In the lowest byte, 4 means the projection, 2 loads instead of multiplying, and a clear
    // lowest bit pushes first. A pop counts bytes, 64 for each matrix.
    const DisplayListCommand plainProjection{0xDA380007, 0x2000C0}, loadMove{0xDA380003, 0x200040},
        pushAndScale{0xDA380000, 0x200080}, scale{0xDA380001, 0x200080}, pushAndLoad{0xDA380002, 0x2000C0},
        popOne{0xD8380002, 64}, popTwo{0xD8380002, 128};
    // Popping one returns to the matrix scaled twice. Then one more is pushed and both are popped,
    // which leaves the moved matrix. The last pop finds the stack empty and must change nothing.
    const Workload& workload = record({plainProjection, loadMove, vertex, pushAndScale, vertex, scale, vertex, pushAndLoad,
                                       vertex, popOne, vertex, pushAndScale, popTwo, vertex, popOne, vertex});
    // Each scale acts before what is there already: 1, 2, 3 becomes 2, 6, 12 and then 4, 18, 48,
    // and the move adds 10, 20, 30.
    const Float4 moved{11, 22, 33, 1}, scaledFirst{12, 26, 42, 1}, scaledTwice{14, 38, 78, 1}, plain{1, 2, 3, 1};
    EXPECT_THAT(workload.transformedPositions,
                testing::ElementsAre(moved, scaledFirst, scaledTwice, plain, scaledTwice, moved, moved));
    for (std::size_t i = 0; i < workload.positions.size(); ++i)
        EXPECT_EQ(transform(workload.positions[i], workload.worldTransforms[workload.worldIndices[i]]),
                  workload.transformedPositions[i]);
}

// A mod's floats lie at multiples of 4, where the console reads only from those of 8.
TEST_F(Commands, ReadExtendedMemoryWhereItIsNamed)
{
    const auto extended = [](ExtendedGbiCommand command) { return u32(extended_opcode) << 24 | u32(command); };
    // The memory is an array of 32-bit words, so the address is divided by 4 and each float fills
    // one word.
    std::ranges::copy(std::bit_cast<std::array<u32, 3>>(Float3{1.5f, 2.5f, 3.5f}), &memory[0x201004 / 4]);
    // The first vertex is asked for at 0x200004 but must be read from 0x200000, as its position 1,
    // 2, 3 shows; from the address itself it would begin with 3, 0, 64. For the second, the
    // position source names 0x201004, and there the 4 must not be dropped.
    const Workload& workload = record({{0xE0000000 | extended_escape, 1u << 28 | extended_opcode},
                                       {extended(ExtendedGbiCommand::SetExtendedRdram), 1},
                                       {0x01001002, 0x200004},
                                       {extended(ExtendedGbiCommand::SetVertexPositionSource), 1},
                                       {0x80201004, 0x200000},
                                       vertex});
    EXPECT_THAT(workload.positions, testing::ElementsAre(Float3{1, 2, 3}, Float3{1.5f, 2.5f, 3.5f}));
}

}
