/*
 * Checks the game's sines, roots, random numbers, matrices and axes against the PC's maths library
 * and glm. The fixture loads the cartridge into memory before each test and hands out random
 * numbers and vectors, with which most comparisons are repeated many times within a small
 * tolerance. Fixed cases cover the edges, such as vectors without length, angles that are too
 * large and values that do not fit their type.
 */
#include "cartridge/image.h"
#include "game/library/maths.h"
#include "game/library/matrices.h"
#include "game/library/vector.h"
#include "tests/game/game.h"

#include <cmath>
#include <random>

#include <glm/glm.hpp>
#include <glm/gtc/matrix_transform.hpp>

using namespace game;

class Maths : public Game {
    std::minstd_rand random_number;

protected:
    void SetUp() override
    {
        Game::SetUp();
        cartridge::write_to_memory();
    }

    f32 number(f32 from, f32 to) { return std::uniform_real_distribution(from, to)(random_number); }
    Vec3 vector() { return {number(-9, 9), number(-9, 9), number(-9, 9)}; }
};

TEST_F(Maths, AnglesAgreeWithTheCLibrary)
{
    for (int i = 0; i < 100000; ++i) {
        // The random exponent gives tiny and huge angles an equal share, up to 8192 either way.
        const f32 angle = number(-1, 1) * std::exp2(number(-20, 13));
        EXPECT_NEAR(game_sinf(angle), std::sin(f64(angle)), 1e-5) << angle;
        EXPECT_NEAR(game_cosf(angle), std::cos(f64(angle)), 1e-5) << angle;
        EXPECT_NEAR(fast_atanf(angle), std::atan(f64(angle)), 1e-6) << angle;
        const f32 x = number(-1, 1), y = number(-1, 1);
        EXPECT_NEAR(fast_atan2f(y, x), std::atan2(f64(y), f64(x)), 1e-6) << y << ' ' << x;
        EXPECT_EQ(game_sqrtf(std::abs(angle)), std::sqrt(std::abs(angle)));
    }
    // A tiny angle comes back unchanged, and one beyond the range that can be reduced gives 0.
    EXPECT_EQ(game_sinf(0.0001f), 0.0001f);
    EXPECT_EQ(game_sinf(3e8f), 0);
    EXPECT_TRUE(std::isnan(game_cosf(std::nanf(""))) && std::isnan(game_sqrtf(-1)));
    EXPECT_EQ(fast_atan2f(1, 1e-9f), f32(M_PI / 2));
    EXPECT_EQ(fast_atan2f(0, 0), 0);
}

TEST_F(Maths, NumbersAreSplitTowardsZero)
{
    for (const f32 value : {2.75f, -2.75f, 0.25f, -0.25f, 0.0f, -3.0f, 1e9f, -1e9f, HUGE_VALF}) {
        f32 whole = 0, expected = 0;
        EXPECT_EQ(game_modff(value, whole), std::modf(value, &expected)) << value;
        EXPECT_EQ(whole, expected) << value;
        const Local<f64> wide;
        // The two parts must add up to the very value, which also holds for infinity, as its
        // fraction is 0.
        EXPECT_EQ(game_modf(value, wide) + *wide, value);
    }
}

TEST_F(Maths, RandomNumbersAreTheStandardsExample)
{
    // These are the first five numbers from the starting seed, so nothing may draw a random number
    // before this loop.
    for (const s32 expected : {16838, 5758, 10113, 17515, 31051}) EXPECT_EQ(random_int(), expected);
    for (int i = 0; i < 10000; ++i) {
        const f32 value = random_float(3);
        EXPECT_TRUE(value >= 0 && value < 3);
    }
}

// Both sides use the same pair of indexes, although glm's first one picks a column and ours a row.
// The game's matrices are therefore compared as the transposes of glm's.
static void expect_near(const glm::mat4& expected, const Mat4& matrix)
{
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column)
            EXPECT_NEAR(matrix.rows[row][column], expected[row][column], 1e-4) << row << ' ' << column;
}

// Its columns are our rows.
TEST_F(Maths, ProjectionsAgreeWithGlm)
{
    for (int i = 0; i < 1000; ++i) {
        // The ranges do not touch, so no side of the box can have zero length.
        const f32 left = number(-9, 0), right = number(1, 9), bottom = number(-9, 0), top = number(1, 9);
        const f32 near = number(1, 9), far = number(10, 1000), height = number(10, 120);
        Mat4 matrix{};
        mtxf_ortho(matrix, left, right, bottom, top, near, far, 1);
        expect_near(glm::ortho(left, right, bottom, top, near, far), matrix);

        const Local<u16> normalisation;
        mtxf_perspective(matrix, normalisation, height, 1.5f, near, far, 1);
        expect_near(glm::perspective(glm::radians(height), 1.5f, near, far), matrix);
        // Two divided by near plus far, as a fraction of 65536. With 1 and 10 it is 131072 / 11,
        // cut to 11915.
        EXPECT_EQ(*normalisation, u16(131072 / f64(near + far)));

        const Vec3 eye = vector(), target = vector();
        mtxf_look_at(matrix, eye.x, eye.y, eye.z, target.x, target.y, target.z, 0, 1, 0);
        expect_near(glm::lookAt(glm::vec3(eye.x, eye.y, eye.z), {target.x, target.y, target.z}, {0, 1, 0}), matrix);

        FixedMat4 fixed{};
        Mat4 again{};
        mtxf_to_fixed(matrix, fixed);
        mtx_fixed_to_float(again, fixed);
        // One step of the fraction's 16 bits is the most that the way there and back may lose.
        for (int k = 0; k < 16; ++k) EXPECT_NEAR(again.rows[k / 4][k % 4], matrix.rows[k / 4][k % 4], 0x1p-16);
    }

    const Local<u16> normalisation;
    FixedMat4 fixed{};
    mtx_perspective(fixed, normalisation, 60, 1, 0.5f, 1.5f, 1);
    // Near and far add up to 2, so the result would be 65536, one more than fits, and stays at the
    // highest value.
    EXPECT_EQ(*normalisation, 0xFFFF);
    mtxf_to_fixed({{{1.5f, -1.5f, -0.25f, 1 / 3.0f}}}, fixed);
    // Two numbers share each word, whole parts apart from fractions. 1.5 is 0001.8000 and -1.5 is
    // FFFE.8000, as the whole part is rounded down and the fraction is added to it.
    EXPECT_TRUE(fixed.whole[0] == 0x0001FFFE && fixed.fractions[0] == 0x80008000);
    EXPECT_TRUE(fixed.whole[1] == 0xFFFF0000 && fixed.fractions[1] == 0xC0005555);
}

TEST_F(Maths, DirectionsBecomeAxes)
{
    for (int i = 0; i < 1000; ++i) {
        // The first direction points straight up, where the usual up axis gives no sideways one.
        const Vec3 direction = i ? vector() : Vec3{0, 5, 0};
        Mat3 axes{};
        mat3_from_direction(direction, axes);
        const auto& [right, up, forward] = axes;
        EXPECT_NEAR(dot(forward, direction), vec3_length(direction), 1e-4);
        for (const Vec3& axis : {right, up, forward}) EXPECT_NEAR(vec3_length(axis), 1, 1e-5);
        // Right, up and forward form a right-handed set, so a mirrored result would give -1.
        EXPECT_NEAR(dot(cross(right, up), forward), 1, 1e-5);

        const Vec3 v = vector();
        EXPECT_NEAR(vec3_length(out_of_axes(into_axes(v, axes), axes) - v), 0, 1e-4);

        // Flipping x before and after the usual transformation must equal the game's single
        // mirrored one.
        const Vec3 back = out_of_axes({-v.x, v.y, v.z}, axes);
        Vec3 mirrored{};
        mat3_transform_vec3_flip_x(v, mirrored, axes);
        EXPECT_NEAR(vec3_length(mirrored - Vec3{-back.x, back.y, back.z}), 0, 1e-5);
    }
    Vec3 tiny{1e-7f, 0, 0};
    // Too short to be normalised: the result is 0 and the vector keeps its value.
    EXPECT_EQ(vec3_normalize_in_place(tiny), 0);
    EXPECT_EQ(tiny.x, 1e-7f);
    EXPECT_TRUE(std::isfinite(vec3_inverse_length({0, 0, 0})));
}
