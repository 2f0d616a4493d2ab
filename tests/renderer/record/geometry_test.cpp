/*
 * Checks matrix code and whole display lists against numbers worked out elsewhere, by Python
 * scripts or by hand. The scripts print plain numbers, which have to be read in the order of their
 * printing and are also written into the console's memory as input. Recorder then carries them
 * through a list into a workload, where screen positions, drawn areas and transforms are looked
 * at. The colours and depths at the end are converted without any list.
 */
#include "renderer/record/maths.h"
#include "tests/output_of.h"
#include "tests/renderer/record/recorder.h"

namespace Vantor {

static Matrix readMatrix(std::istream& numbers)
{
    Matrix matrix;
    for (Float4& row : matrix.rows)
        for (f32& element : row) numbers >> element;
    return matrix;
}

static f32 difference(const Matrix& a, const Matrix& b)
{
    f32 largest = 0;
    for (std::size_t i = 0; i < 16; ++i) largest = std::max(largest, std::abs(a[i / 4][i % 4] - b[i / 4][i % 4]));
    return largest;
}

using Geometry = Recorder;

TEST_F(Geometry, CalculatesLikeNumpy)
{
    std::istringstream numbers = output_of("/usr/bin/python3 tests/renderer/record/matrices.py");
    int count = 0;
    // One round takes 32 halves, the 64 bytes of a fixed point matrix, and then four matrices of
    // 16 floats. The loop ends when no further number can be read.
    for (s32 half; numbers >> half; ++count) {
        write(free, {half});
        for (u32 i = 1; i < 32 && numbers >> half; ++i) write(free + 2 * i, {half});
        const Matrix a = readFixedMatrix(*state.rdram.at<FixedMatrix>(free));
        // Declarators are initialised from left to right, so this reads b, then a as floats, then
        // a * b. The inverse of a follows in the last check.
        const Matrix b = readMatrix(numbers), expected = readMatrix(numbers), product = readMatrix(numbers);
        ASSERT_LT(difference(a, expected), 1e-4f) << count;
        ASSERT_LT(difference(a * b, product), 1e-4f) << count;
        ASSERT_LT(difference(inverse(a), readMatrix(numbers)), 1e-4f) << count;
    }
    // Without this a script that printed nothing would pass, as the loop would never run.
    EXPECT_EQ(count, 1000);
}

TEST_F(Geometry, SeesACubeWhereNumpyDoes)
{
    std::istringstream numbers = output_of("/usr/bin/python3 tests/renderer/record/cube.py");
    constexpr u32 matrices = free, corners = free + 128;
    std::array<Float2, 8> expected;
    FixedRect area;
    for (u32 i = 0; i < 8; ++i) {
        s32 x, y, z;
        numbers >> x >> y >> z >> expected[i][0] >> expected[i][1];
        write(corners + 16 * i, {x, y, z, 0, 0, 0, -1, -1});
        const auto edge = [](f32 value) { return s32(std::ceil(value)) * 4; };
        // Left and top are cut to quarter pixels, while right and bottom go up to the next whole
        // pixel: 10.3 gives 41 and 44.
        area.include({s32(expected[i][0] * 4), s32(expected[i][1] * 4), edge(expected[i][0]), edge(expected[i][1])});
    }
    write(matrices, readMatrix(numbers));
    write(matrices + 64, readMatrix(numbers));

    List commands = scene() + List{list::matrix(matrices, list::projection | list::load),
                                   list::matrix(matrices + 64, list::load), list::vertices(corners, 8)};
    for (const auto [a, b, c] :
         {std::array{0, 1, 2}, {1, 3, 2}, {4, 6, 5}, {5, 6, 7}, {0, 4, 1}, {1, 4, 5}, {2, 3, 6}, {3, 7, 6}})
        commands.push_back(list::triangle(u32(a), u32(b), u32(c)));
    const Workload& workload = record(commands);
    // The first triangle starts with corner 0, so its index tells where the eight corners begin,
    // whatever scene() loaded before them.
    const u32 first = workload.faceIndices.at(0);
    for (u32 i = 0; i < 8; ++i)
        for (std::size_t axis = 0; axis < 2; ++axis)
            EXPECT_NEAR(workload.screenPositions.at(first + i)[axis], expected[i][axis], 0.01);
    EXPECT_EQ(workload.framebufferPairs[0].drawColorArea, area);
    EXPECT_EQ(workload.framebufferPairs[0].projections[0].type, Projection::Perspective);
}

// What passes the eye may be seen anywhere, and what lies behind it nowhere.
TEST_F(Geometry, KnowsNoBoundsBesideTheEye)
{
    constexpr u32 lens = free, corners = free + 64;
    write(lens, Matrix{{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, -1, -1}, {0, 0, -2, 0}}}});
    // With this lens w is -z, so corner 0 at z = -9 has w = 9 and lies in front of the eye, while
    // the others at z = 9 have w = -9 and lie behind it.
    for (u32 i = 0; i < 4; ++i) write(corners + 16 * i, {s32(i), 0, i ? 9 : -9, 0, 0, 0, -1, -1});
    const auto areaOf = [&](u32 first) {
        return record(scene() + List{list::matrix(lens, list::projection | list::load), list::vertices(corners, 4),
                                     list::triangle(first, 2, 3)})
            .framebufferPairs[0]
            .drawColorArea;
    };
    constexpr s32 width = 320 * 4, height = 240 * 4;
    EXPECT_EQ(areaOf(0), (FixedRect{0, 0, width * 3 / 2, height * 3 / 2})) << "half a screen beyond its edges";
    EXPECT_TRUE(areaOf(1).isEmpty());
}

// Cameras that games put into the projection come out again.
TEST_F(Geometry, TakesProjectionsApart)
{
    Matrix lens = identity;
    lens[0][0] = 1.5f;
    lens[2] = {0, 0, -1.25f, -1};
    lens[3] = {0, 0, -20, 0};
    const Matrix camera = Matrix4::rotationY(0.5f) * Matrix4::translation(3, 4, -50);
    const auto [view, projection] = Matrix4::decompose(camera * lens);
    EXPECT_LT(difference(view, camera), 1e-4f);
    EXPECT_LT(difference(projection, lens), 1e-4f);
    EXPECT_EQ(Matrix4::decompose(Matrix{}).view, identity) << "there is no camera in it";

    write(free, lens);
    write(free + 64, camera);
    // Without the load flag the second matrix is multiplied onto the first, so the list's
    // projection becomes camera * lens as above.
    const Workload& workload =
        record(scene() + List{list::matrix(free, list::projection | list::load), list::matrix(free + 64, list::projection),
                              list::vertices(0x8200, 3), list::triangle(0, 1, 2)});
    EXPECT_LT(difference(workload.viewTransforms.back(), camera), 1e-3f);
    EXPECT_LT(difference(workload.projTransforms.back(), lens), 1e-3f);
}

TEST(Colors, ArePackedAsTheConsoleHasThem)
{
    // 0.5 * 255 = 127.5 rounds up to 0x80, and what lies outside 0 to 1 is clamped to 00 or FF.
    EXPECT_EQ(colorToRGBA8({0.5f, 1.2f, -0.1f, 1}), 0x80FF00FF);
    EXPECT_EQ(colorToRGBA8(colorFromRGBA8(0x01234567)), 0x01234567);
    EXPECT_EQ(colorToRGBA8(colorFromRGBA5551(0xF83F)), 0xFF00FFFF);
    EXPECT_EQ(decodeDepth16(0), 0);
    EXPECT_EQ(decodeDepth16(0xFFFF), 1);
    EXPECT_FLOAT_EQ(decodeDepth16(0x2000), 0x20000 / 262143.0f) << "halfway, where the bits become finer";
}

}
