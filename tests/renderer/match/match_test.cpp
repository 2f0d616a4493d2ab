/*
 * Tests how the matcher finds out which object, camera, vertex or texture of one frame is which in
 * the next, and what it then shows between the two. The first tests take single pairs of matrices;
 * those of Matching play whole made-up frames, where each call of play matches a new workload with
 * the one before and returns the frame halfway. Matcher and workloads live on through a test, so
 * cases follow on from one another unless an empty frame is played between them. A wrong pair
 * shows as a wrong halfway position, and no pair at all as a frame equal to the current one.
 */
#include "renderer/record/order/see_through.h"
#include "tests/renderer/match/made_up.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <numbers>
#include <numeric>

namespace Vantor {

using Matrix4::rotationX, Matrix4::rotationY, Matrix4::sumAbsDifference, Matrix4::translation;
using Components = TransformInterpolation::Components;

constexpr f32 degree = std::numbers::pi_v<f32> / 180;
constexpr Components all{true, true, true, true, true};
// With this ordering, objects of the same id are paired by their turn in the frame and not by
// their likeness.
constexpr TransformGroup marked(u32 id) { return {.matrixId = id, .ordering = TransformGroup::InOrder}; }

static Matrix scaling(f32 x, f32 y, f32 z) { return {{{{x, 0, 0, 0}, {0, y, 0, 0}, {0, 0, z, 0}, {0, 0, 0, 1}}}}; }
// When there is no way between the two matrices, value() throws, and the test fails there.
static Matrix halfway(const Matrix& from, const Matrix& to, Components moving = all, bool decomposes = true)
{
    return TransformInterpolation::between(from, to, moving, decomposes).value().interpolate(0.5f);
}

// The margin grows with the expected matrix: for the identity, whose entries add up to 4, the
// differences may add up to 0.0004.
MATCHER_P(IsNear, expected, testing::PrintToString(expected.rows))
{
    *result_listener << testing::PrintToString(arg.rows);
    return sumAbsDifference(arg, expected) <= 1e-4f * sumAbsDifference({}, expected);
}

TEST(TransformInterpolation, BeginsAtOneMatrixAndEndsAtTheOther)
{
    std::mt19937 random(1);
    const auto some = [&](f32 most) { return std::uniform_real_distribution(-most, most)(random); };
    const auto turn = [&] { return rotationX(some(4)) * rotationY(some(4)) * rotationX(some(4)); };
    const auto anyMatrix = [&] {
        Matrix skew = identity;
        skew[1][0] = some(1), skew[2][0] = some(1), skew[2][1] = some(1);
        // Half of them are mirrored by the -2, so many pairs lead from a mirrored matrix to one
        // that isn't. No scale comes near 0, so none of them is flat.
        Matrix matrix =
            scaling(random() % 2 ? 1 : -2, 2 + some(1), 2 + some(1)) * skew * turn() * translation(some(9), some(9), some(9));
        // Every fourth one also bends w, as a lens does, and so is no mere sum of scale, skew,
        // turn and step.
        if (random() % 4 == 0) matrix[0][3] = some(0.1f), matrix[2][3] = some(0.1f);
        return matrix;
    };
    for (int i = 0; i < 1000; ++i) {
        const Matrix from = anyMatrix(), to = anyMatrix();
        const auto way = TransformInterpolation::between(from, to, all, true).value();
        ASSERT_THAT(way.interpolate(0), IsNear(from));
        ASSERT_THAT(way.interpolate(0.999999f), IsNear(to));
        // The end must be met exactly and not just nearly, since isCurrent compares bits.
        ASSERT_EQ(way.interpolate(1), to);

        // Halfway lies the square root of a turn, and of its two roots the one that turns less.
        const Matrix whole = turn(), half = halfway(identity, whole);
        ASSERT_THAT(half * half, IsNear(whole));
        // The diagonal of a turn adds up to 1 + 2 cos(angle), which is at least 1 up to 90
        // degrees. For a whole of 200 degrees the root of -80 gives 1.35, and the one of 100 only
        // 0.65.
        ASSERT_GE(half[0][0] + half[1][1] + half[2][2], 0.999f);
    }
}

TEST(TransformInterpolation, MovesWhatItIsAskedTo)
{
    const Matrix to = scaling(3, 3, 3) * rotationY(90 * degree) * translation(8, 0, 0);
    EXPECT_THAT(halfway(identity, to), IsNear(scaling(2, 2, 2) * rotationY(45 * degree) * translation(4, 0, 0)));
    // Parts that aren't asked for take their final value at once: the scale is 3 and the place 8,
    // while the turn is halfway.
    EXPECT_THAT(halfway(identity, to, {.rotation = true}),
                IsNear(scaling(3, 3, 3) * rotationY(45 * degree) * translation(8, 0, 0)));
    EXPECT_THAT(halfway(identity, to, all, false), IsNear(Matrix4::lerp(identity, to, 0.5f)));
    // Even when it isn't taken apart, a matrix can have its translation moved alone: 8 - 4 = 4,
    // with everything else as at the end.
    EXPECT_THAT(halfway(identity, to, {.translation = true}, false), IsNear(to * translation(-4, 0, 0)));
    EXPECT_THAT(halfway(plain_lens, scaling(3, 1, 1) * plain_lens), IsNear(scaling(2, 1, 1) * plain_lens)) << "it has no parts";
    // The scale in y goes from 3 to -1 and is 1 halfway. Taking the mirroring for a turn would
    // give something else.
    EXPECT_THAT(halfway(scaling(1, 3, 1), scaling(1, -1, 1)), IsNear(identity)) << "it begins to be mirrored, and doesn't turn";
    const Matrix tiny = scaling(1e-3f, 1e-3f, 1e-3f);
    // Compares the inverses because of IsNear's margin. The corner's 1 outweighs the tiny entries,
    // so it would let them be off by 0.0001, a tenth of their size. In the inverse they are up to
    // 1000 and make up the margin themselves.
    EXPECT_THAT(inverse(halfway(tiny, tiny * rotationY(90 * degree))), IsNear(inverse(tiny * rotationY(45 * degree))));
}

class Matching : public testing::Test {
protected:
    FrameMatcher matcher;
    Workload workload = makeUp({}), previous;

    // The game's next frame. Gives the one halfway before it.
    MovingRecords play(const std::vector<View>& views)
    {
        previous = std::exchange(workload, makeUp(views));
        matcher.match(workload, previous);
        return matcher.interpolate(workload, 0.5f);
    }
    MovingRecords playObjects(std::vector<Object> objects) { return play({{.objects = std::move(objects)}}); }
    // Compares bytes, so that a NaN equals itself. With == a frame holding one would never count
    // as current.
    bool isCurrent(const MovingRecords& frame) const
    {
        const auto same = [](const auto& a, const auto& b) {
            return std::ranges::equal(std::as_bytes(std::span(a)), std::as_bytes(std::span(b)));
        };
        return same(frame.worldTransforms, workload.worldTransforms) &&
               same(frame.viewProjTransforms, workload.viewProjTransforms);
    }
};

TEST_F(Matching, UndoesAShuffle)
{
    std::mt19937 random(1);
    // Once with a call for each object, and once with a single call in which only the world
    // indices tell the objects apart.
    for (const bool sharesCall : {false, true}) {
        const std::vector<Object> before = scatter(200, random);
        std::vector<Object> moved = before, shuffled;
        moveALittle(moved, random);
        std::vector<std::size_t> order(before.size());
        std::iota(order.begin(), order.end(), 0);
        std::ranges::shuffle(order, random);
        order.resize(190);  // the others are out of sight now
        for (const std::size_t i : order) shuffled.push_back(moved[i]);

        play({});
        play({{.objects = before, .sharesCall = sharesCall}});
        play({{.objects = shuffled, .sharesCall = sharesCall}});
        const MovingRecords start = matcher.interpolate(workload, 0);
        // At weight 0 each object must stand where it was in the frame before, which shows its
        // partner directly. The + 1 skips the matrix that each workload has at index 0.
        for (std::size_t i = 0; i < order.size(); ++i)
            ASSERT_THAT(start.worldTransforms[i + 1], IsNear(before[order[i]].world)) << i;
        EXPECT_TRUE(isCurrent(matcher.interpolate(workload, 1)));
    }
}

TEST_F(Matching, PairsAllThatStandOnOneSpot)
{
    playObjects(std::vector<Object>(100));
    // All hundred are equal, so it doesn't matter which goes with which, but each must get a
    // partner of its own: one left over would stand at 2 and not at 1.
    const MovingRecords frame = playObjects(std::vector<Object>(100, {translation(2, 0, 0)}));
    EXPECT_THAT(std::span(frame.worldTransforms).subspan(1), testing::Each(IsNear(translation(1, 0, 0))));
}

TEST_F(Matching, TellsApartWhatStandsOnOneSpotByItsDirectionAndSize)
{
    for (const Matrix& other : {rotationY(90 * degree), scaling(2, 2, 2)}) {
        const Matrix step = translation(2, 0, 0);
        play({});
        playObjects({{}, {other}});
        // The two come in the opposite order now. Pairing by order would blend the turned or
        // larger one with the plain one.
        const MovingRecords frame = playObjects({{other * step}, {step}});
        EXPECT_THAT(frame.worldTransforms[1], IsNear(other * translation(1, 0, 0)));
        EXPECT_THAT(frame.worldTransforms[2], IsNear(translation(1, 0, 0)));
    }
}

TEST_F(Matching, LeavesAloneWhatAPresetStills)
{
    playObjects({{}, {}});
    // Does by hand what play does, because the call has to be changed after makeUp and before
    // match.
    previous = std::exchange(workload, makeUp({{.objects = {{translation(2, 0, 0)}, {translation(2, 0, 0)}}}}));
    workload.pair().projections[0].drawCalls[1].presetVisible = false;
    matcher.match(workload, previous);
    const MovingRecords frame = matcher.interpolate(workload, 0.5f);
    EXPECT_THAT(frame.worldTransforms[1], IsNear(translation(1, 0, 0)));
    EXPECT_THAT(frame.worldTransforms[2], IsNear(translation(2, 0, 0)));
}

TEST_F(Matching, ExpectsThingsToGoOnAsTheyMoved)
{
    // In the end each post of the row comes nearer to where its neighbour was than to where it was itself.
    f32 place = 0;
    for (const f32 speed : {0.0f, 4.0f, 7.0f, 9.0f}) {
        // The row moves to 0, 4, 11 and 20. In the last step the third post goes from 31 to 40,
        // while its neighbour stood at 41. Going on by 7 it was expected at 38 and the neighbour
        // at 48, which settles it.
        place += speed;
        std::vector<Object> posts;
        for (int i = 0; i < 8; ++i) posts.push_back({translation(place + 10 * f32(i), 0, -50)});
        EXPECT_THAT(playObjects(posts).worldTransforms[3], IsNear(translation(place + 20 - speed / 2, 0, -50))) << speed;
    }
}

TEST_F(Matching, KnowsAChangedModelByItsWay)
{
    // After 0 and 3 it is expected at 6. There, a thing with another look is taken for the same
    // one and shown at 4.5; at 4 it isn't, and appears where it is.
    for (const auto& [place, shown] : {std::pair{6.0f, 4.5f}, {4.0f, 4.0f}}) {
        // Stays the same through all frames, far from the rest, so that the scenes have something
        // in common even when the other object has changed.
        const Object anchor{translation(0, 0, -1000), 2};
        play({});
        playObjects({{}, anchor});
        playObjects({{translation(3, 0, 0)}, anchor});
        EXPECT_THAT(playObjects({{translation(place, 0, 0), 1}, anchor}).worldTransforms[1], IsNear(translation(shown, 0, 0)));
    }
}

TEST_F(Matching, FollowsMarksBeforeLooks)
{
    const struct {
        const char* what;
        TransformGroup first, second;
        f32 shown;
    } cases[] = {{"no marks: the nearest", {}, {}, 4},
                 {"ids", marked(1), marked(2), 2},
                 {"one id, in order", marked(1), marked(1), 2},
                 {"one id, by similarity", {.matrixId = 1}, {.matrixId = 1}, 4}};
    for (const auto& [what, first, second, shown] : cases) {
        // The first object goes from 0 to 4 and the second comes back the other way. Followed by
        // its mark, the first is at 2 halfway; paired with the nearest, it seems to have stood at
        // 4 all along.
        playObjects({{identity, 0, first}, {translation(4, 0, 0), 0, second}});
        const MovingRecords frame = playObjects({{translation(4, 0, 0), 0, first}, {identity, 0, second}});
        EXPECT_THAT(frame.worldTransforms[1], IsNear(translation(shown, 0, 0))) << what;
    }
}

TEST_F(Matching, ShowsWhatCannotBeFollowedAsItIsNow)
{
    // Finite as it stands, but the product of two such entries is beyond what a float can hold.
    Matrix no_number = identity, huge = scaling(1e38f, 1e38f, 1e38f);
    no_number[3][1] = NAN;
    const Object moved{translation(1, 0, 0)};
    const struct {
        const char* what;
        Object from, to;
    } cases[] = {{"a jump", {}, {rotationY(1) * translation(50, 0, 0)}},
                 {"another model", {.look = 1}, moved},
                 {"its mirror image", {scaling(-1, 1, 1)}, moved},
                 {"no id", {.group = marked(0)}, {moved.world, 0, marked(0)}},
                 {"another id", {.group = marked(1)}, {moved.world, 0, marked(2)}}};
    const Object anchor{translation(0, 0, -1000), 2};
    for (const auto& [what, from, to] : cases) {
        play({});
        playObjects({from, anchor});
        EXPECT_TRUE(isCurrent(playObjects({to, anchor}))) << what;
    }

    // No number, an overflow, a matrix flat in y, an infinite one and one of zeros. The flat and
    // the zero one can't be inverted.
    for (const Matrix& wrong : {no_number, huge, scaling(1, 0, 1), scaling(INFINITY, 1, 1), Matrix{}}) {
        for (const TransformGroup& group :
             {TransformGroup{}, marked(1), TransformGroup{.matrixId = 1, .mode = 0, .position = 1}}) {
            play({});
            // The wrong matrix comes second and the good one returns third, so both the way in and
            // the way out are tried.
            for (const Matrix& world : {moved.world, wrong, moved.world})
                EXPECT_TRUE(isCurrent(playObjects(std::vector<Object>(20, {world, 0, group}))))
                    << testing::PrintToString(wrong.rows);
        }
        play({{}});
        // Now the camera itself is wrong, and then, in the next frame, only the one before it.
        // makeUp inverts it, so the fault reaches the view's matrices as well.
        EXPECT_TRUE(isCurrent(play({{wrong, {moved}}})));
        EXPECT_TRUE(isCurrent(play({{}})));
    }

    play({{identity, {{.look = 1}}}});
    EXPECT_TRUE(isCurrent(play({{translation(1, 0, 0), {{.look = 2}}}}))) << "scenes that have nothing in common";
}

TEST_F(Matching, TellsCutsFromMovements)
{
    const struct {
        // What counts as a cut depends on the steps before. After a step of 3, 11 is still a
        // movement and 13 isn't; 20 after 20 goes on evenly. After standing still 21 degrees are a
        // cut, though 44 pass in a first step that also moves.
        std::vector<f32> steps;  // the last one is judged
        f32 angle;
        bool isCut;
    } cases[] = {{{1}, 44, false},   {{1}, 46, true},      {{7}, 0, false},          {{9}, 0, true},     {{3, 11}, 0, false},
                 {{3, 13}, 0, true}, {{20, 20}, 0, false}, {{0.01f, 4.5f}, 0, true}, {{0, 3}, 0, false}, {{0, 0}, 21, true}};
    for (const auto& [steps, angle, isCut] : cases) {
        play({});
        View view{translation(100, 0, 0), {{.group = marked(1)}}};
        MovingRecords frame = play({view});
        for (const f32& step : steps) {
            // The turn comes first, so the camera turns on the spot even though it stands at 100.
            // It turns in the last step only.
            view.camera = rotationY(&step == &steps.back() ? angle * degree : 0) * view.camera * translation(step, 0, 0);
            // Keeps the object moving. If it stood still, its matrix would be the same in any
            // frame, and isCurrent could not tell whether it was followed.
            view.objects[0].world[3][1] += 1;
            frame = play({view});
        }
        EXPECT_EQ(frame.viewProjTransforms == workload.viewProjTransforms, isCut) << steps.back() << " and " << angle;
        EXPECT_EQ(isCurrent(frame), isCut) << "a cut holds for all that the camera sees";
    }

    for (const u32 id : {1, 2}) {
        // Turning by 90 degrees would be a cut, but with the same id the view is followed all the
        // same, and with another id it isn't.
        play({{.group = {.matrixId = 1}}});
        EXPECT_EQ(isCurrent(play({{.camera = rotationY(90 * degree), .group = {.matrixId = id}}})), id == 2)
            << "ids say it themselves";
    }
}

TEST_F(Matching, FindsCutsOfACameraThatStaysAtTheOrigin)
{
    // Such objects are followed however far they jump, so the frame can only be current if the
    // jump was taken for the camera's.
    constexpr TransformGroup always_moves{.position = TransformGroup::Always};
    for (const auto& [count, step, isCut] : {std::tuple{5u, 10.0f, true}, {3u, 10.0f, false}, {5u, 6.0f, false}}) {
        play({});
        MovingRecords frame;
        for (const f32 place : {0.0f, step}) {
            std::vector<Object> objects;
            // Each has a look of its own, so there is no doubt which is which. All move by the
            // same step, as if the camera had moved the other way: five of them by 10 make a cut,
            // but three are too few and 6 is too short.
            for (u32 i = 0; i < count; ++i) objects.push_back({translation(place, f32(i), -50), i, always_moves});
            frame = playObjects(objects);
        }
        EXPECT_EQ(isCurrent(frame), isCut) << count << " by " << step;
    }
}

TEST_F(Matching, FindsCutsOfACameraThatIsPartOfItsLens)
{
    for (const auto& [turn, isCut] : {std::pair{44.0f, false}, {46.0f, true}}) {
        play({});
        for (const f32 angle : {90.0f, 90 + turn}) {
            const Matrix camera = rotationY(angle * degree) * translation(100, 0, 0);
            previous = std::exchange(workload, makeUp({{camera, {{.group = marked(1)}}}}));
            // Moves the camera's matrix into the projection and leaves the view empty. Their
            // product stays as it was, so the cut has to be found without the view matrix.
            workload.projTransforms[1] = workload.viewProjTransforms[1];
            workload.viewTransforms[1] = identity;
            matcher.match(workload, previous);
        }
        EXPECT_EQ(isCurrent(matcher.interpolate(workload, 0.5f)), isCut) << turn;
    }
}

TEST_F(Matching, KeepsStillWhatRidesWithTheCamera)
{
    const Matrix icon = translation(1, 1, -2);
    MovingRecords frame;
    // The icon keeps its place before the camera while both are far from the origin, where floats
    // lie 0.00024 apart. Blending the two apart from each other would make it tremble on the
    // screen.
    for (const Matrix& camera : {translation(3000, 0, 0), rotationY(5 * degree) * translation(3000, 0, -4)})
        frame = play({{camera, {{icon * camera}}}});
    const Float4 place = transform({}, frame.worldTransforms[1] * frame.viewProjTransforms[1]);
    EXPECT_FALSE(isCurrent(frame));
    // In front of the camera the icon is at x = 1 and z = -2. The lens makes w = 2, so it must
    // stay at 1 / 2.
    EXPECT_NEAR(place[0] / place[3], 0.5f, 0.002f);
}

// The second player is where the first one was.
TEST_F(Matching, KeepsSplitScreensApart)
{
    const auto split = [](f32 first, f32 second) {
        const auto half = [](f32 place, f32 middle) {
            return View{translation(place, 0, 0), {{translation(place, 0, -9)}}, {160, middle}, {160, 60}};
        };
        return std::vector{half(first, 60), half(second, 180)};
    };
    for (const f32 second : {-4.0f, 0.0f}) {
        play({});
        play(split(0, second));
        // From -4 the second player goes to 0, where the first one was, and from 0 to 2. Halfway
        // that is -2 and 1, or second × 0.75 + 1. Only the viewports tell the two views apart.
        const MovingRecords frame = play(split(4, second / 2 + 2));
        for (const auto& [index, place] : {std::pair{1u, 2.0f}, {2u, second * 0.75f + 1}}) {
            EXPECT_THAT(frame.viewProjTransforms[index], IsNear(translation(-place, 0, 0) * plain_lens));
            EXPECT_THAT(frame.worldTransforms[index], IsNear(translation(place, 0, -9)));
            EXPECT_THAT(matcher.interpolate(workload, 0).viewProjTransforms[index], IsNear(previous.viewProjTransforms[index]));
        }
    }
}

// The second camera sees one of the first one's two objects, and then the other.
TEST_F(Matching, PairsOnceWhatTwoCamerasSee)
{
    for (const u32 seen : {0, 1}) {
        const View first{.objects = {{translation(f32(seen), 0, 0)}, {translation(f32(seen) + 3, 0, 0)}}, .middle = {160, 60}};
        previous = std::exchange(workload, makeUp({first, {.objects = {}, .middle = {160, 180}}}));
        auto& projections = workload.pair().projections;
        // The second view shares a call, and with it an object, with the first one, so the same
        // object comes up twice in matching.
        projections[1].drawCalls.push_back(projections[0].drawCalls[seen]);
        matcher.match(workload, previous);
    }
    // The second object goes from 3 to 4. Had the second camera paired what it sees anew, it would
    // have joined the object at 0 to the one at 4 and shown 2.
    EXPECT_THAT(matcher.interpolate(workload, 0.5f).worldTransforms[2], IsNear(translation(3.5f, 0, 0)));
}

// What they see had two lights and two textures, and now has one of each.
TEST_F(Matching, FollowsOnceTheLightAndTheTextureThatTwoCamerasShare)
{
    const auto makeViews = [](const Float3& light) {
        return makeUp({{.objects = {{.tile = RDPTile{}, .lookAt = light}}, .middle = {160, 60}},
                       {.objects = {{.tile = RDPTile{}, .lookAt = Float3{0, 0, 1}}}, .middle = {160, 180}}});
    };
    previous = makeViews({1, 0, 0});
    workload = makeViews({0, 1, 0});
    // From here on both objects use the first reflection and the first tile. The records of the
    // second are still there, but nothing points at them.
    std::ranges::fill(workload.lookAtIndices, workload.lookAtIndices.front());
    workload.pair().projections[1].drawCalls[0].firstTile = 0;
    matcher.match(workload, previous);
    // Halfway between the first view's two directions. A pair made for the second view would mix
    // in its (0, 0, 1).
    EXPECT_EQ(matcher.interpolate(workload, 0.5f).lookAts[0].x, (Float3{0.5f, 0.5f, 0}));
    EXPECT_EQ(matcher.lastMatches().tiles.size(), 1);
}

TEST(Scenes, AreWhatOneCameraSeesInOnePicture)
{
    for (const auto& [address, count] : {std::pair{0u, 1u}, {64u, 2u}}) {
        Workload workload = makeUp({{}});
        // A copy, since pair() means the new pair from the next line on. Both pairs draw with the
        // view of index 1, so only the address of the picture differs.
        const DrawCall call = workload.pair().projections[0].drawCalls[0];
        workload.addFramebufferPair({address}, 0);
        workload.pair().addProjection(1, Projection::Perspective);
        workload.pair().addDrawCall(call);
        EXPECT_EQ(findScenes(workload).size(), count);
    }
}

TEST_F(Matching, FollowsVerticesOnlyWhereTheyAreTheSame)
{
    std::vector<Float3> row, bent, reversed, away;
    // Twelve points, hence four triangles, in a row along x. The velocity checked below is the
    // first vertex's: its place now less its place before.
    for (f32 x = 0; x < 12; ++x) {
        row.push_back({x, 0, 0});
        bent.push_back({x, 0.25f, 0});
        reversed.push_back({11 - x, 0, 0});
        away.push_back({x, 12, 0});
    }
    std::vector<Float3> wrong = bent;
    wrong[0][1] = NAN;
    constexpr TransformGroup follows{.matrixId = 1, .vertices = TransformGroup::Always};
    const struct {
        TransformGroup group;
        std::vector<Float3> vertices;
        // Without a mark the small bend is followed, but neither the reversed row nor the jump by
        // 12. A mark alone doesn't follow vertices; Always does, however far they go, except where
        // one is no number.
        Float3 velocity;
    } cases[] = {{{}, bent, {0, 0.25f, 0}}, {{}, reversed, {}},          {{}, away, {}},
                 {marked(1), bent, {}},     {follows, away, {0, 12, 0}}, {follows, wrong, {}}};
    for (const auto& [group, vertices, velocity] : cases) {
        playObjects({{.group = group, .vertices = row}});
        playObjects({{.group = group, .vertices = vertices}});
        EXPECT_EQ(workload.velocities[0], velocity) << testing::PrintToString(vertices);
    }
    for (const auto& [position, velocity] :
         {std::pair{TransformGroup::Decide, Float3{}}, {TransformGroup::Always, Float3{0, 0.25f, 0}}}) {
        const TransformGroup group{.matrixId = 1, .position = position, .vertices = TransformGroup::Always};
        play({});
        playObjects({{.group = group, .vertices = row}});
        // The world matrix jumps by 1000. When the matcher may decide, it drops the movement, and
        // the vertices' with it; when it always follows, both go on.
        playObjects({{translation(1000, 0, 0), 0, group, bent}});
        EXPECT_EQ(workload.velocities[0], velocity) << "what jumps takes its new shape at once";
    }

    for (const auto& [vertices, velocity] : {std::pair{row, Float2{192, 3}}, {bent, Float2{}}}) {
        constexpr TransformGroup slides{.texcoords = TransformGroup::Decide};
        playObjects({{.group = slides, .vertices = row, .texcoord = {8000, 0}}});
        playObjects({{.group = slides, .vertices = vertices, .texcoord = {100, 3}}});
        EXPECT_EQ(workload.texcoordVelocities[0], velocity) << "round the short way, unless the shape has changed";
    }
}

TEST_F(Matching, ScrollsTextures)
{
    // Of a texture that comes round after 128 quarters. Gives its way in the last frame.
    const auto scroll = [&](const std::vector<f32>& places) {
        play({});
        RDPTile tile{};
        // 32 texels of four quarters each, hence the 128. A tile that shows them all ends 31
        // texels, or 124, after its start.
        tile.masks = 32;
        for (const f32 place : places) {
            tile.uls = place;
            tile.lrs = place + 124;
            playObjects({{.tile = tile}});
        }
        return Float2{matcher.interpolate(workload, 0).rdpTiles[0].uls, matcher.interpolate(workload, 1).rdpTiles[0].uls};
    };
    EXPECT_EQ(scroll({0, 8}), (Float2{8, 8})) << "one step may be a jump";
    EXPECT_EQ(scroll({0, 8, 16}), (Float2{8, 16}));
    // From 120 the next step of 8 leads to 128, which is 0 again. The way therefore starts at -8,
    // not at 120, or the texture would run back through its whole length.
    EXPECT_EQ(scroll({104, 112, 120, 0}), (Float2{-8, 0}));
    EXPECT_EQ(scroll({0, 8, 16, 60}), (Float2{60, 60}));
    // The step is as long as those before but goes back, so it doesn't count as going on.
    EXPECT_EQ(scroll({0, 8, 16, 8}), (Float2{8, 8}));
    EXPECT_EQ(scroll({123, 124, 125, 126, 127, 0}), (Float2{-1, 0}));
    EXPECT_NE(scroll({4, 3, 3, 2, 2, 1, 1, 0, 0, 127, 127})[0], 127) << "what creeps backwards goes on when it has come round";

    std::vector<f32> slow;
    for (int frame = 0; frame < 24; ++frame) slow.push_back(f32(frame / 3));
    // Each round adds a frame and plays the whole history again. A way must begin exactly where
    // the last one ended, and cover about a third of a unit although the tile itself jumps by 1
    // and then rests twice.
    for (f32 end = scroll(slow)[1]; slow.size() < 30;) {
        slow.push_back(f32(slow.size() / 3));
        const Float2 way = scroll(slow);
        EXPECT_FLOAT_EQ(way[0], std::exchange(end, way[1]));
        EXPECT_NEAR(way[1] - way[0], 1 / 3.0f, 0.15f) << "what moves in every third frame moves evenly";
    }
}

TEST_F(Matching, ScrollsOnlyWhatIsStillTheSameTexture)
{
    const auto texture = [](u64 id, u64 copied = 0) {
        DrawCallTile tile;
        tile.hash = id;
        tile.usesTileCopy = copied;
        tile.copyHash = copied;
        return tile;
    };
    const struct {
        const char* what;
        std::array<DrawCallTile, 3> textures;
        // The tile goes from 0 to 8 to 16. A start of 8 means that its last step is followed, and
        // 16 that it is shown as it is.
        f32 start;
    } cases[] = {{"one texture", {texture(1), texture(1), texture(1)}, 8},
                 {"another one in the end", {texture(1), texture(1), texture(2)}, 16},
                 {"copies of a picture, with another id in each frame", {texture(1, 9), texture(2, 9), texture(1, 9)}, 8}};
    for (const auto& [what, textures, start] : cases) {
        play({});
        RDPTile tile{};
        tile.masks = 32;
        for (const DrawCallTile& texture : textures) {
            playObjects({{.tile = tile, .texture = texture}});
            tile.uls += 8;
            tile.lrs += 8;
        }
        EXPECT_EQ(matcher.interpolate(workload, 0).rdpTiles[0].uls, start) << what;
    }
}

// Something else moves to and fro among four triangles of water, so the order cuts their draw call elsewhere in each frame.
TEST_F(Matching, ScrollsWhatIsCutToBeSorted)
{
    constexpr u32 see_through = 0x4810;
    play({});
    RDPTile tile{};
    tile.masks = 32;
    for (int frame = 0; frame < 6; ++frame) {
        previous =
            std::exchange(workload, makeUp({{.objects = {{.vertices = std::vector<Float3>(12), .tile = tile}, {.look = 1}}}}));
        // Depths for the sorting, in w, with three equal corners for each triangle; makeUp fills
        // in none. The water lies at 9, 7, 5 and 3. The other triangle at 8 cuts it into one and
        // three, and at 6 into two and two, so there are always three calls.
        for (const f32 depth : {9.0f, 7.0f, 5.0f, 3.0f, frame % 2 ? 8.0f : 6.0f})
            workload.transformedPositions.insert(workload.transformedPositions.end(), 3, {0, 0, 0, depth});
        std::vector<DrawCall>& calls = workload.pair().projections[0].drawCalls;
        for (DrawCall& call : calls) {
            call.otherMode.low = see_through;
            call.minListDepth = 1;
        }
        // Has to come before the matching, which then meets the calls as they were cut.
        sortSeeThrough(workload, 1);
        ASSERT_EQ(calls.size(), 3);
        matcher.match(workload, previous);
        const f32 shown = matcher.interpolate(workload, 0.5f).rdpTiles[0].uls;
        // The first frame has none before it and the second's step may be a jump. From the third
        // on the tile is shown halfway through its step of 8.
        EXPECT_EQ(shown, frame > 1 ? tile.uls - 4 : tile.uls) << frame;
        tile.uls += 8;
        tile.lrs += 8;
    }
}

TEST_F(Matching, TurnsReflections)
{
    playObjects({{.lookAt = Float3{1, 0, 0}}});
    playObjects({{.lookAt = Float3{0, 1, 0}}});
    // A plain blend that isn't brought back to a length of 1: this one is 0.79 long.
    EXPECT_EQ(matcher.interpolate(workload, 0.25f).lookAts[0].x, (Float3{0.75f, 0.25f, 0}));
}

TEST_F(Matching, GoesOnFromWhateverWorkloadWasShownLast)
{
    const auto at = [](f32 place) { return makeUp({{.objects = {{translation(place, 0, 0)}}}}); };
    const Workload shown = at(0);
    Workload leftOut = at(1), next = at(4);
    matcher.match(leftOut, shown);
    // Matched with the workload at 0, although another was matched in between. A quarter of the
    // way from 0 to 4 is 1; from the one left out it would be 1.75.
    matcher.match(next, shown);
    EXPECT_THAT(matcher.interpolate(next, 0.25f).worldTransforms[1], IsNear(translation(1, 0, 0)));
}

}
