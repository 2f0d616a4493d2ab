// Workloads of made-up objects, as the recorder would leave them.
#pragma once

#include "renderer/match/frame_matcher.h"

#include <random>

namespace Vantor {

// The members' order matters, since tests fill them by position, as in {world, look, group}.
struct Object {
    Matrix world = identity;
    u32 look = 0;  // those with the same one are drawn alike
    TransformGroup group = {};
    std::vector<Float3> vertices = {{0, 0, 0}, {4, 0, 0}, {0, 4, 0}};
    Float2 texcoord = {};
    std::optional<RDPTile> tile = {};
    DrawCallTile texture = {};
    std::optional<Float3> lookAt = {};
};

// Looks along -z, from a near plane at 1.
constexpr Matrix plain_lens{{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, -1, -1}, {0, 0, -2, 0}}}};

struct View {
    Matrix camera = identity;  // where it stands
    std::vector<Object> objects = {{}};
    Float2 middle{160, 120}, halfSize{160, 120};
    TransformGroup group = {};
    // With this the call takes its look from the last object, and its tile from the last one that
    // has any.
    bool sharesCall = false;  // all objects are drawn by one
};

// Appends the object's data to the workload and widens the call to cover it. A call must get its
// objects one right after the other, because it keeps only a first and a last world index, a first
// face and a count.
inline void addObject(Workload& workload, const Object& object, DrawCall& call)
{
    const u16 world = u16(workload.worldTransforms.size());
    workload.worldTransforms.push_back(object.world);
    workload.worldGroupIndices.push_back(u32(workload.transformGroups.size()));
    workload.transformGroups.push_back(object.group);
    // Where the object's vertices begin, so it has to be noted before they are added.
    workload.worldFirstVertices.push_back(u32(workload.positions.size()));
    if (object.lookAt) workload.lookAts.push_back({*object.lookAt, 0, {}, 0});
    for (const Float3& vertex : object.vertices) {
        workload.faceIndices.push_back(u32(workload.positions.size()));
        workload.positions.push_back(vertex);
        workload.velocities.emplace_back();
        workload.texcoords.push_back(object.texcoord);
        workload.texcoordVelocities.emplace_back();
        workload.worldIndices.push_back(world);
        // The index stands above two bits of flags, the lowest of which turns the reflection on:
        // the first record gives 1 × 4 - 3 = 1, the second 5. 0 means none.
        workload.lookAtIndices.push_back(object.lookAt ? u16(workload.lookAts.size() * 4 - 3) : 0);
    }
    // Only the call's first object sets where it begins. Each vertex has one face index of its
    // own, so the first vertex's number is the first face index too.
    if (!call.triangleCount) {
        call.minWorldIndex = world;
        call.firstFaceIndex = workload.worldFirstVertices.back();
    }
    call.maxWorldIndex = world;
    // Whole triangles only: the vertices are expected in threes.
    call.triangleCount += u32(object.vertices.size() / 3);
    call.combine.w0 = object.look;
    if (!object.tile) return;
    call.firstTile = u32(workload.rdpTiles.size());
    call.tileCount = 1;
    workload.rdpTiles.push_back(*object.tile);
    workload.drawCallTiles.push_back(object.texture);
    workload.drawCallTiles.back().used = true;
}

// Its first view and its first object have the index 1.
inline Workload makeUp(const std::vector<View>& views)
{
    // Gives each workload a number of its own, counting from 1 through all tests of the program.
    static u64 count = 0;
    Workload workload;
    workload.reset(++count);
    workload.addFramebufferPair({}, 0);
    for (const View& view : views) {
        // Takes the index that the view's matrices are about to get, so it must come before they
        // are added.
        workload.pair().addProjection(u32(workload.viewTransforms.size()), Projection::Perspective);
        workload.viewTransforms.push_back(inverse(view.camera));
        workload.projTransforms.push_back(plain_lens);
        // The inverse of where the camera stands brings the world to the camera. It comes first,
        // as vertices are rows.
        workload.viewProjTransforms.push_back(inverse(view.camera) * plain_lens);
        workload.viewports.push_back({{view.halfSize[0], view.halfSize[1], 1}, 0, {view.middle[0], view.middle[1], 0}, 0});
        workload.viewProjGroupIndices.push_back(u32(workload.transformGroups.size()));
        workload.transformGroups.push_back(view.group);
        DrawCall call;
        for (const Object& object : view.objects) {
            addObject(workload, object, call);
            // Compares addresses, not contents, as objects may be equal. The call is handed over
            // after the last object, and the exchange leaves an empty one for the next.
            if (view.sharesCall && &object != &view.objects.back()) continue;
            call.callIndex = workload.drawCallCount++;
            workload.pair().addDrawCall(std::exchange(call, {}));
        }
    }
    return workload;
}

// Many that look alike and stand apart, on a plain.
inline std::vector<Object> scatter(u32 count, std::mt19937& random)
{
    // For 200 objects that is 14 columns and a 15th row begun. They stand 30 apart and are shifted
    // by 5 at most, so neighbours keep at least 20 between them along the grid.
    const u32 columns = u32(std::sqrt(count));
    std::uniform_real_distribution<f32> some(-5, 5);
    std::vector<Object> objects;
    for (u32 i = 0; i < count; ++i)
        objects.push_back(
            {Matrix4::rotationY(some(random)) * Matrix4::translation(f32(i % columns) * 30 + some(random), some(random),
                                                                     -20 - f32(i / columns) * 30 + some(random))});
    return objects;
}

// A race of four, each with as many in sight.
inline std::vector<View> splitScreen(u32 count, std::mt19937& random)
{
    std::vector<View> views;
    // The middles of the quarters of a 320 × 240 screen. All four cameras stand at the origin, so
    // only the viewports tell the views apart.
    for (const Float2 middle : {Float2{80, 60}, Float2{240, 60}, Float2{80, 180}, Float2{240, 180}})
        views.push_back({.objects = scatter(count, random), .middle = middle, .halfSize = {80, 60}});
    return views;
}

// The turn, of 0.2 radians at most, comes before the world matrix and so goes round the object's
// own origin. The step, of at most 2 along each axis, is far smaller than the gaps that scatter
// leaves.
inline void moveALittle(std::vector<Object>& objects, std::mt19937& random)
{
    std::uniform_real_distribution<f32> some(-2, 2);
    for (Object& object : objects)
        object.world = Matrix4::rotationX(some(random) / 10) * object.world *
                       Matrix4::translation(some(random), some(random), some(random));
}

}
