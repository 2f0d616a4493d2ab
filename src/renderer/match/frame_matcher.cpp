#include "renderer/match/frame_matcher.h"

#include "renderer/match/vertex_motion.h"

namespace Vantor {

using Components = TransformInterpolation::Components;

// The matching of one workload, scene by scene.
class FrameMatcher::Match {
public:
    Match(FrameMatcher& matcher, Workload& workload, const Workload& previous)
        : frame(matcher.frame),
          previousFrame(matcher.previousFrame),
          motions(matcher.motions),
          matches(matcher.matches),
          workload(workload),
          previous(previous),
          pairing(workload, previous, previousFrame.worlds),
          pairedTiles(workload.rdpTiles.size(), previous.rdpTiles.size()),
          pairedLookAts(workload.lookAts.size(), previous.lookAts.size())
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

    GameFrame& frame;
    const GameFrame& previousFrame;
    Motions& motions;
    Matches& matches;
    Workload& workload;
    const Workload& previous;
    TransformPairing pairing;
    Pairing pairedTiles, pairedLookAts;
};

void FrameMatcher::Match::matchScene(GameScene& scene, const GameScene& previousScene)
{
    if (!scene.parts.shareAnythingWith(previousScene.parts)) return;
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
    const auto [leader, before] = std::ranges::mismatch(indices, previousIndices, isStill);
    if (leader == indices.end() || before == previousIndices.end()) return true;

    for (const u32 index : std::span(leader, indices.end())) matches.cameras.push_back({index, *before});
    const Camera from = cameraOf(previous, *before), to = cameraOf(workload, *leader);
    if (!isInvertible(from.view * from.projection) || !isInvertible(to.view * to.projection)) return false;
    const TransformGroup& group = workload.groupOfViewProj(*leader);
    const bool isMarked = group.matrixId != TransformGroup::automatic;
    if (!isMarked && scene.type == Projection::Perspective) {
        std::vector<Float3> steps;
        for (const IndexPair transform : transforms) steps.push_back(stepOf(transform));
        const CameraStep step = CameraStep::measure(from, to, steps);
        scene.cameraMovement = step.distance;
        if (step.isCut(previousScene.cameraMovement)) return false;
    }

    scene.cameraStep = positionOf(inverse(to.view)) - positionOf(inverse(from.view));
    const Components moving = isMarked ? Components::of(group, !translationTest(scene.cameraStep, previousScene.cameraStep))
                                       : Components::of({}, false);
    if (const auto way = CameraInterpolation::between(from, to, moving, !isMarked || group.mode))
        for (const u32 index : std::span(leader, indices.end())) motions.cameras.emplace_back(index, *way);
    return true;
}

// Also across a cut its step is noted: what is fast would else seem to jump in the next frame.
void FrameMatcher::Match::matchWorldTransform(IndexPair transform, bool isCut)
{
    WorldInterpolation& record = frame.worlds[transform.current];
    record.step = stepOf(transform);
    record.hasJumped = !translationTest(record.step, previousFrame.worlds[transform.previous].step);
    matches.worlds.push_back({transform, record.hasJumped});
    if (isCut) return;

    const TransformGroup& group = workload.groupOfWorld(transform.current);
    if (const auto way = TransformInterpolation::between(previous.worldTransforms[transform.previous],
                                                         workload.worldTransforms[transform.current],
                                                         Components::of(group, record.hasJumped), group.mode))
        motions.worlds.emplace_back(transform.current, *way);
    if (!record.hasJumped || group.position != TransformGroup::Decide) matchVertices(workload, previous, transform);
}

void FrameMatcher::Match::matchTextures(const DrawnParts& parts, const DrawnParts& previousParts)
{
    for (const IndexPair tile : pairInOrder(parts.tiles, previousParts.tiles)) {
        if (!pairedTiles.take(tile)) continue;
        matches.tiles.push_back(tile);
        TileInterpolation& way = frame.tiles[tile.current] = previousFrame.tiles[tile.previous];
        if (way.follow(previous.rdpTiles[tile.previous], workload.rdpTiles[tile.current]))
            motions.tiles.push_back(tile.current);
    }
    for (const IndexPair lookAt : pairInOrder(parts.lookAts, previousParts.lookAts)) {
        const RSPLookAt &from = previous.lookAts[lookAt.previous], &to = workload.lookAts[lookAt.current];
        if (pairedLookAts.take(lookAt) && (from.x != to.x || from.y != to.y) && isFinite(from.x + from.y))
            motions.lookAts.emplace_back(lookAt.current, from);
    }
}

void FrameMatcher::GameFrame::set(const Workload& workload)
{
    id = workload.id;
    scenes = findScenes(workload);
    worlds.assign(workload.worldTransforms.size(), {});
    tiles.assign(workload.rdpTiles.size(), {});
}

template <class Velocity> static bool hasSpeed(const std::vector<Velocity>& velocities)
{
    return std::ranges::any_of(velocities, [](const Velocity& velocity) { return velocity != Velocity{}; });
}

bool FrameMatcher::match(Workload& workload, const Workload& previous)
{
    if (frame.id != previous.id) frame.set(previous);
    std::swap(frame, previousFrame);
    frame.set(workload);
    const auto lists = std::tie(motions.cameras, motions.worlds, motions.tiles, motions.lookAts);
    std::apply([](auto&... list) { (list.clear(), ...); }, lists);
    matches.workload = workload.id;
    matches.previous = previous.id;
    matches.cameras.clear();
    matches.tiles.clear();
    matches.worlds.clear();

    Match match(*this, workload, previous);
    for (const auto [now, before] : pairScenes(workload, frame.scenes, previous, previousFrame.scenes))
        match.matchScene(frame.scenes[now], previousFrame.scenes[before]);
    return std::apply([](const auto&... list) { return (!list.empty() || ...); }, lists) || hasSpeed(workload.velocities) ||
           hasSpeed(workload.texcoordVelocities);
}

const MovingRecords& FrameMatcher::interpolate(const Workload& workload, f32 weight, std::optional<f32> prevWeight)
{
    between = workload;
    if (weight < 1)
        for (const auto& [index, way] : motions.cameras) between.viewProjTransforms[index] = way.interpolate(weight);
    for (const auto& [index, way] : motions.worlds) between.worldTransforms[index] = way.interpolate(weight);
    if (prevWeight) {
        between.prevWorldTransforms = workload.worldTransforms;
        for (const auto& [index, way] : motions.worlds) between.prevWorldTransforms[index] = way.interpolate(*prevWeight);
    }
    for (const u32 index : motions.tiles) frame.tiles[index].interpolate(between.rdpTiles[index], weight);
    for (const auto& [index, from] : motions.lookAts) {
        RSPLookAt& lookAt = between.lookAts[index];
        lookAt.x = lerp(lookAt.x, from.x, 1 - weight);
        lookAt.y = lerp(lookAt.y, from.y, 1 - weight);
    }
    return between;
}

}
