/*
 * Compares each workload with the one before it and records how cameras, matrices, tiles and
 * look-at entries have moved. match() splits both workloads into scenes, pairs these, and lets a
 * Match write what it learns about them into Findings, which mergeFindings then joins.
 * interpolate() applies those findings to a copy of the workload, so it needs the very workload
 * that was matched last: the findings are indices into its lists. Two GameFrames carry the steps
 * over from one call to the next, since a jump shows only against the step before.
 */
#include "renderer/match/frame_matcher.h"

#include "renderer/match/vertex_motion.h"

namespace Vantor {

using Components = TransformInterpolation::Components;

// Matches one scene after the other. Each matrix and each tile is paired once, also where they share some.
class FrameMatcher::Match {
public:
    Match(FrameMatcher& matcher, Findings& found, Workload& workload, const Workload& previous)
        : frame(matcher.frame),
          previousFrame(matcher.previousFrame),
          found(found),
          workload(workload),
          previous(previous),
          pairing(workload, previous, previousFrame.worlds),
          pairedTiles(workload.rdpTiles.size(), previous.rdpTiles.size())
    {}

    void matchScene(GameScene& scene, const GameScene& previousScene);

private:
    bool matchCamera(GameScene& scene, const GameScene& previousScene, std::span<const IndexPair> transforms);
    void matchWorldTransform(IndexPair transform, bool isCut);
    void matchTextures(const DrawnParts& parts, const DrawnParts& previousParts);
    Float3 stepOf(IndexPair transform) const
    {
        return positionOf(workload.worldTransforms[transform.current]) -
               positionOf(previous.worldTransforms[transform.previous]);
    }

    // Matches on other threads write to the same frame and workload. They don't collide because
    // match() splits the work only when no two pairs of scenes overlap in their matrices or tiles.
    GameFrame& frame;
    const GameFrame& previousFrame;
    Findings& found;
    Workload& workload;
    const Workload& previous;
    // These two remember what is taken for as long as the Match lives, so they keep scenes from
    // pairing an element twice only if the same Match handles them.
    TransformPairing pairing;
    Pairing pairedTiles;
};

void FrameMatcher::Match::matchScene(GameScene& scene, const GameScene& previousScene)
{
    // Scenes with nothing in common get no pairs at all, so everything in the new one is drawn
    // where it is.
    if (!scene.parts.shareAnythingWith(previousScene.parts)) return;
    // The matrices are paired before the camera is matched, since their steps help to measure it,
    // and they are moved after it, since a cut rules that out.
    const std::vector<IndexPair> transforms = pairing.pair(scene, previousScene);
    const bool isCut = !matchCamera(scene, previousScene, transforms);
    for (const IndexPair transform : transforms) matchWorldTransform(transform, isCut);
    if (!isCut) matchTextures(scene.parts, previousScene.parts);
}

// The first projection that may move leads those behind it. False at a cut.
bool FrameMatcher::Match::matchCamera(GameScene& scene, const GameScene& previousScene, std::span<const IndexPair> transforms)
{
    const auto isStill = [&](u32 now, u32 before) {
        const u32 id = workload.groupOfViewProj(now).matrixId;
        return id == TransformGroup::no_id ||
               (id != TransformGroup::automatic && id != previous.groupOfViewProj(before).matrixId);
    };
    const std::vector<u32>&indices = scene.transformsIndices, &previousIndices = previousScene.transformsIndices;
    // Walks both lists side by side past projections that keep still: those without an id, and
    // marked ones whose id isn't that of their counterpart. If either list ends first, no camera
    // moves, and that is no cut.
    const auto [leader, before] = std::ranges::mismatch(indices, previousIndices, isStill);
    if (leader == indices.end() || before == previousIndices.end()) return true;

    // The projections from the leader on all count as the same earlier camera. A scene holds just
    // those whose matrices are nearly equal, so one movement serves them all.
    for (const u32 index : std::span(leader, indices.end())) found.matches.cameras.push_back({index, *before});
    const Camera from = cameraOf(previous, *before), to = cameraOf(workload, *leader);
    if (!isInvertible(from.view * from.projection) || !isInvertible(to.view * to.projection)) return false;
    const TransformGroup& group = workload.groupOfViewProj(*leader);
    const bool isMarked = group.matrixId != TransformGroup::automatic;
    if (!isMarked && scene.type == Projection::Perspective) {
        std::vector<Float3> steps;
        for (const IndexPair transform : transforms) steps.push_back(stepOf(transform));
        const CameraStep step = CameraStep::measure(from, to, steps);
        // Noted before the test, so that the next frame has this distance to compare with even
        // after a cut.
        scene.cameraMovement = step.distance;
        if (step.isCut(previousScene.cameraMovement)) return false;
    }

    scene.cameraStep = positionOf(inverse(to.view)) - positionOf(inverse(from.view));
    // A marked camera is not tested for a cut by its distance, so a jump is judged here by its
    // step against the last one. For the others a jump has already been ruled on above.
    const Components moving = isMarked ? Components::of(group, !translationTest(scene.cameraStep, previousScene.cameraStep))
                                       : Components::of({}, false);
    if (const auto way = CameraInterpolation::between(from, to, moving, !isMarked || group.mode))
        for (const u32 index : std::span(leader, indices.end())) found.cameras.emplace_back(index, *way);
    return true;
}

// Also across a cut its step is noted: what is fast would else seem to jump in the next frame.
void FrameMatcher::Match::matchWorldTransform(IndexPair transform, bool isCut)
{
    WorldInterpolation& record = frame.worlds[transform.current];
    record.step = stepOf(transform);
    record.hasJumped = !translationTest(record.step, previousFrame.worlds[transform.previous].step);
    found.matches.worlds.push_back({transform, record.hasJumped});
    if (isCut) return;

    const TransformGroup& group = workload.groupOfWorld(transform.current);
    if (const auto way = TransformInterpolation::between(previous.worldTransforms[transform.previous],
                                                         workload.worldTransforms[transform.current],
                                                         Components::of(group, record.hasJumped), group.mode))
        found.worlds.emplace_back(transform.current, *way);
    // Vertices are matched even when the matrix itself has nothing to interpolate. They are left
    // out after a jump if the group leaves the position to be decided.
    if (!record.hasJumped || group.position != TransformGroup::Decide) matchVertices(workload, previous, transform);
}

void FrameMatcher::Match::matchTextures(const DrawnParts& parts, const DrawnParts& previousParts)
{
    for (const IndexPair tile : pairInOrder(parts.tiles, previousParts.tiles)) {
        if (!pairedTiles.take(tile)) continue;
        found.matches.tiles.push_back(tile);
        // The tile first takes over the history of its predecessor, then follow() carries it on
        // with the new tile. The assignment must come first, as it overwrites the whole record.
        TileInterpolation& way = frame.tiles[tile.current] = previousFrame.tiles[tile.previous];
        if (way.follow(previous.rdpTiles[tile.previous], workload.rdpTiles[tile.current])) found.tiles.push_back(tile.current);
    }
    std::ranges::copy(pairInOrder(parts.lookAts, previousParts.lookAts), std::back_inserter(found.lookAts));
}

void FrameMatcher::Findings::clear()
{
    // Clearing keeps the memory of the lists for the next frame. The two workload ids in matches
    // are left alone, since mergeFindings sets them just in the joined result.
    std::apply([](auto&... list) { (list.clear(), ...); },
               std::tie(cameras, worlds, tiles, lookAts, matches.cameras, matches.tiles, matches.worlds));
}

template <class Velocity> static bool hasSpeed(const std::vector<Velocity>& velocities)
{
    return std::ranges::any_of(velocities, [](const Velocity& velocity) { return velocity != Velocity{}; });
}

// On several threads where that pays. The largest scene keeps one busy, so the others can only take over the rest.
void FrameMatcher::forEach(std::size_t count, const MatchWorkerPool::Task& task)
{
    u32 all = 0, largest = 0;
    for (const GameScene& scene : frame.scenes) {
        all += scene.worlds.size();
        largest = std::max(largest, scene.worlds.size());
    }
    // Scenes with 3000 and 800 matrices leave 800 beside the largest, so with the default limit of
    // 1000 they are matched on this thread; with 3000 and 1200 the pool takes over.
    if (count > 1 && all - largest >= fewestToShare) return pool.run(u32(count), task);
    for (u32 i = 0; i < count; ++i) task(i);
}

void FrameMatcher::setFrame(const Workload& workload)
{
    frame.id = workload.id;
    // The scenes must be in place before forEach runs, since it weighs the work by their matrices.
    // Each task then fills in the parts of its own scene.
    frame.scenes = findScenes(workload);
    forEach(frame.scenes.size(), [&](u32 i) { frame.scenes[i].parts = findParts(workload, frame.scenes[i]); });
    frame.worlds.assign(workload.worldTransforms.size(), {});
    frame.tiles.assign(workload.rdpTiles.size(), {});
}

bool FrameMatcher::match(Workload& workload, const Workload& previous)
{
    // On the first call, or if another workload was matched last, the earlier frame is built
    // afresh, and its steps start out at their defaults.
    if (frame.id != previous.id) setFrame(previous);
    std::swap(frame, previousFrame);
    setFrame(workload);

    // Scenes that share a matrix or a texture follow each other, since it is paired once.
    const std::vector<IndexPair> pairs = pairScenes(workload, frame.scenes, previous, previousFrame.scenes);
    const bool areApart = shareNothing(pairs, frame.scenes, previousFrame.scenes);
    // Either each pair gets its own Findings and task, or a single task goes through all pairs in
    // turn with one Match. With no pairs there are no findings.
    findings.resize(areApart ? pairs.size() : 1);
    forEach(findings.size(), [&](u32 i) {
        findings[i].clear();
        Match match(*this, findings[i], workload, previous);
        for (const auto [now, before] : areApart ? std::span(pairs).subspan(i, 1) : pairs)
            match.matchScene(frame.scenes[now], previousFrame.scenes[before]);
    });
    mergeFindings(workload, previous);
    return !lookAts.empty() || std::ranges::any_of(findings, &Findings::anyMoves) || hasSpeed(workload.velocities) ||
           hasSpeed(workload.texcoordVelocities);
}

void FrameMatcher::mergeFindings(const Workload& workload, const Workload& previous)
{
    const auto append = [](auto& all, const auto& some) { all.insert(all.end(), some.begin(), some.end()); };
    matches = {workload.id, previous.id, {}, {}, {}};
    lookAts.clear();
    Pairing paired(workload.lookAts.size(), previous.lookAts.size());
    for (const Findings& found : findings) {
        append(matches.cameras, found.matches.cameras);
        append(matches.tiles, found.matches.tiles);
        append(matches.worlds, found.matches.worlds);
        for (const IndexPair lookAt : found.lookAts) {
            const RSPLookAt &from = previous.lookAts[lookAt.previous], &to = workload.lookAts[lookAt.current];
            // take() comes first, so an entry that several scenes have found is claimed once, even
            // if it turns out not to have moved.
            if (paired.take(lookAt) && (from.x != to.x || from.y != to.y) && isFinite(from.x + from.y))
                lookAts.emplace_back(lookAt.current, from);
        }
    }
}

const MovingRecords& FrameMatcher::interpolate(const Workload& workload, f32 weight, std::optional<f32> prevWeight)
{
    between = workload;
    // What isn't among the findings stands still, so its earlier place is its present one. The
    // loop below overwrites those that move.
    if (prevWeight) between.prevWorldTransforms = workload.worldTransforms;
    for (const Findings& found : findings) {
        // At a weight of 1 the cameras keep the matrices that came with the workload, without
        // rounding from taking them apart.
        if (weight < 1)
            for (const auto& [index, way] : found.cameras) between.viewProjTransforms[index] = way.interpolate(weight);
        for (const auto& [index, way] : found.worlds) {
            between.worldTransforms[index] = way.interpolate(weight);
            if (prevWeight) between.prevWorldTransforms[index] = way.interpolate(*prevWeight);
        }
        for (const u32 index : found.tiles) frame.tiles[index].interpolate(between.rdpTiles[index], weight);
    }
    for (const auto& [index, from] : lookAts) {
        RSPLookAt& lookAt = between.lookAts[index];
        // Goes back from the new direction to the old one: a weight of 0.25 covers three quarters
        // of that way, and a weight of 1 none of it.
        lookAt.x = lerp(lookAt.x, from.x, 1 - weight);
        lookAt.y = lerp(lookAt.y, from.y, 1 - weight);
    }
    return between;
}

}
