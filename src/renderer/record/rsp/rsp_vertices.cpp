/*
 * Loads vertices into slots, together with the transforms, lights and fog that hold for them, and
 * answers the commands that edit or test loaded ones. The loaders bring different layouts into one
 * form and pass it to processVertices, which first writes the records that changed, then appends
 * the vertices to the workload's parallel arrays and projects them. A slot is just an index into
 * those arrays. Edits, depth branches and list culling then work on the recorded vertices.
 */
#include "renderer/record/limits.h"
#include "renderer/record/rsp/rsp.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace Vantor {

// Bits of the geometry mode.
constexpr u32 has_fog = 0x10000, has_lighting = 0x20000, generates_texcoords = 0x40000, generates_linearly = 0x80000,
              has_point_lights = 0x400000;

// Each vertex names the records that hold for it. They are written when they have changed and are needed.

void RSP::updateWorldTransform()
{
    // Comes before the early return, and before the index is noted with a new transform below.
    modelViewGroups.update(workload);
    if (!modelViewProjChanged && !modelViewProjInserted) return;
    Matrix world;
    // A change of the stacks wins over an inserted product: the rebuild overwrites it and clears
    // both flags.
    if (modelViewProjChanged) {
        rebuildModelViewProjection();
        world = modelView->matrix * extWorldMatrix;
    } else {
        modelViewProjInserted = false;
        // Only the product is known here, so the projection is taken out of it again.
        // updateProjection puts the inverse of extWorldMatrix into its record, so that multiplying
        // the two records gives the inserted product back.
        world = modelViewProj * inverse(projection->matrix) * extWorldMatrix;
    }
    // The index of the record that is about to be added. The world arrays run in parallel and must
    // each get one entry here.
    worldIndex = u16(workload.worldTransforms.size());
    workload.worldKeyMap.emplace(modelView->physicalAddress, worldIndex);
    workload.worldTransforms.push_back(world);
    workload.worldGroupIndices.push_back(modelViewGroups.index);
    workload.worldSegmentedAddresses.push_back(modelView->segmentedAddress);
    workload.worldPhysicalAddresses.push_back(modelView->physicalAddress);
    workload.worldFirstVertices.push_back(u32(workload.positions.size()));
}

void RSP::updateLights()
{
    if (!has(has_lighting)) {
        // The count of 0 is what marks a vertex as unlit, since index 0 can also be that of the
        // first light.
        lightIndex = vertexLightCount = 0;
        return;
    }
    const bool havePoints = has(has_point_lights) && microcode.pointLighting;
    // The same slots are read differently with point lighting, so switching it makes the written
    // lights stale.
    lightsChanged |= std::exchange(lightsHavePoints, havePoints) != havePoints;
    // The flag stays set while lighting is off, and lights that no vertex needs are not written.
    if (std::exchange(lightsChanged, false)) {
        calls.change(DrawAttribute::Lights);
        workloadLightIndex = u16(workload.lights.size());
        for (const RawLight& light : std::span(lights.slots).first(lights.count + 1)) {
            const Float3 position{f32(light.half(8)), f32(light.half(10)), f32(light.half(12))};
            // With point lighting on, a slot may still hold a directional light. Directions are
            // rotated by extWorldMatrix, while positions are stored as they are.
            if (havePoints && light.isPoint())
                workload.lights.push_back(
                    {position, light.byte(3), light.color(), light.byte(7), light.color(4), light.byte(14)});
            else workload.lights.push_back({rotate(light.direction(), extWorldMatrix), 0, light.color(), 0, light.color(4), 0});
        }
    }
    lightIndex = workloadLightIndex;
    vertexLightCount = u8(lights.count + 1);
}

void RSP::updateFog()
{
    if (!has(has_fog)) {
        fogIndex = 0;
        return;
    }
    if (std::exchange(fogChanged, false)) workload.fogs.push_back(fog);
    // Counts from one, as 0 means no fog: the first fog written gets index 1.
    fogIndex = u16(workload.fogs.size());
}

void RSP::updateLookAt()
{
    if (!has(has_lighting) || !has(generates_texcoords)) {
        lookAtIndex = 0;
        return;
    }
    if (std::exchange(lookAtChanged, false))
        workload.lookAts.push_back({rotate(lookAt[0], extWorldMatrix), 0, rotate(lookAt[1], extWorldMatrix), 0});
    // Bit 0 says that coordinates are generated, bit 1 that they are linear, and the rest is the
    // record's number. The third record gives 2 * 4 + 1 = 9, or 11 when linear. There must be a
    // record by now, or size() - 1 would wrap.
    lookAtIndex = u16((workload.lookAts.size() - 1) * 4 + 1 + (has(generates_linearly) ? 2 : 0));
}

void RSP::updateProjection()
{
    // Projection and viewport share a record, so a change of either writes both. A changed
    // projection group waits for this too.
    if (!projectionChanged && !viewportChanged) return;
    projectionChanged = viewportChanged = false;
    projectionGroups.update(workload);
    viewProjIndex = u16(workload.viewTransforms.size());
    workload.worldKeyMap.emplace(projection->physicalAddress, viewProjIndex);
    // The inverses cancel the extended matrices that the world transforms are multiplied with.
    workload.viewTransforms.push_back(inverse(extViewMatrix) * projection->view);
    workload.projTransforms.push_back(inverse(extProjMatrix) * projection->lens);
    workload.viewProjTransforms.push_back(inverse(extWorldMatrix) * projection->matrix);
    workload.viewProjGroupIndices.push_back(projectionGroups.index);
    workload.viewports.push_back(viewport->viewport);
    workload.viewportLeftOrigins.push_back(viewport->leftOrigin);
    workload.viewportRightOrigins.push_back(viewport->rightOrigin);
    workload.clipRatios.push_back(clipRatios);
    // The first area is the viewport itself, the second reaches as far as the clip ratios allow.
    // extendAreas uses both for the triangles to come.
    viewportArea = computeViewportRect(viewport->viewport, {1, 1, -1, -1});
    clipArea = computeViewportRect(viewport->viewport, clipRatios);
}

bool RSP::accepts(u32 first, u32 count) const
{
    // Subtracting instead of adding keeps a huge count from overflowing, and the first test keeps
    // the difference from wrapping. The budget is spent last, so a range that doesn't fit costs
    // nothing.
    return first < vertex_slots && count <= vertex_slots - first && cursor.spend(count * cost_of_vertex);
}

static std::array<u8, 4> bytesOf(const Small<u8> (&bytes)[4]) { return {bytes[0], bytes[1], bytes[2], bytes[3]}; }

void RSP::loadVertices(u32 address, u32 count, u32 first)
{
    const auto* const raw = find<RawVertex>(address, count);
    // A load is taken whole or not at all: the slots keep their vertices if it is refused.
    if (!raw || !accepts(first, count)) return;
    std::array<SourceVertex, vertex_slots> vertices;
    for (u32 i = 0; i < count; ++i)
        vertices[i] = {
            {f32(s16(raw[i].x)), f32(s16(raw[i].y)), f32(s16(raw[i].z))}, {}, raw[i].s, raw[i].t, bytesOf(raw[i].color)};
    processVertices(first, std::span(vertices).first(count), fromSegmentedMasked(address), sizeof(RawVertex));
}

void RSP::loadVerticesColorIndexed(u32 address, u32 count, u32 first)
{
    struct Raw {
        Small<s16> x, y, z;
        Small<u8> unused, color;
        Small<s16> s, t;
    };
    static_assert(sizeof(Raw) == 12);
    const u32 place = fromSegmentedMasked(address, alignof(u32));
    const auto* const raw = rdram.at<Raw>(place, count);
    if (!raw || !accepts(first, count)) return;
    std::array<SourceVertex, vertex_slots> vertices;
    for (u32 i = 0; i < count; ++i) {
        std::array<u8, 4> color;
        // The colour byte of a vertex is an offset in bytes from the base, not the number of a
        // colour.
        for (u32 k = 0; k < 4; ++k) color[k] = rdram.byte(vertexColorBase + raw[i].color + k);
        vertices[i] = {{f32(s16(raw[i].x)), f32(s16(raw[i].y)), f32(s16(raw[i].z))}, {}, raw[i].s, raw[i].t, color};
    }
    processVertices(first, std::span(vertices).first(count), place, sizeof(Raw));
}

void RSP::loadVerticesExtended(u32 address, u32 count, u32 first)
{
    struct Raw {
        RawVertex vertex;
        Small<s16> x, y, z, unused;  // where it was a frame before
    };
    static_assert(sizeof(Raw) == 24);
    const auto* const raw = find<Raw>(address, count);
    if (!raw || !accepts(first, count)) return;
    std::array<SourceVertex, vertex_slots> vertices;
    for (u32 i = 0; i < count; ++i) {
        const RawVertex& vertex = raw[i].vertex;
        // Widened before subtracting, because the difference of two 16-bit positions may need 17
        // bits. A vertex at x 100 that was at 90 gets a velocity of 10.
        const s32 x = vertex.x, y = vertex.y, z = vertex.z;
        vertices[i] = {{f32(x), f32(y), f32(z)},
                       {f32(x - raw[i].x), f32(y - raw[i].y), f32(z - raw[i].z)},
                       vertex.s,
                       vertex.t,
                       bytesOf(vertex.color)};
    }
    processVertices(first, std::span(vertices).first(count), fromSegmentedMasked(address), sizeof(Raw));
}

void RSP::setVertexPositionSource(bool enabled, u32 slot, u32 positions, u32 vertices)
{
    // processVertices takes slot 0 for positions and slot 1 for velocities.
    if (slot < positionSources.size()) positionSources[slot] = {positions, vertices, enabled};
}

// Positions finer than the console's: they lie beside the vertices, in the same order.
void RSP::overridePositions(const PositionSource& source, std::span<Float3> list, u32 address, u32 stride) const
{
    if (!source.enabled) return;
    // The number of the first loaded vertex in its array. With vertices at 0x1000, a load from
    // 0x1040 and a stride of 16, it is 4, so four entries are skipped. The stride must therefore
    // be that of the layout that was loaded.
    const u32 number = (address - fromSegmentedMasked(source.vertices)) / stride;
    const auto* const positions =
        rdram.at<Float3>(fromSegmentedMasked(source.positions) + number * u32(sizeof(Float3)), list.size());
    // If the range can't be read, the values from the vertices themselves stay.
    if (positions) std::copy_n(positions, list.size(), list.begin());
}

void RSP::processVertices(u32 first, std::span<const SourceVertex> vertices, u32 address, u32 stride)
{
    // These set the indices that are given to the new vertices below, and the product that
    // projectVertices uses. They must run before positions grows, since a new transform notes the
    // present size as its first vertex.
    updateWorldTransform();
    updateProjection();
    updateLights();
    updateFog();
    updateLookAt();

    const u32 base = u32(workload.positions.size()), end = base + u32(vertices.size());
    // Resizing fills just the added entries, so earlier vertices keep the records they were loaded
    // with.
    workload.viewProjIndices.resize(end, viewProjIndex);
    workload.worldIndices.resize(end, worldIndex);
    workload.fogIndices.resize(end, fogIndex);
    workload.lightIndices.resize(end, lightIndex);
    workload.lightCounts.resize(end, vertexLightCount);
    workload.lookAtIndices.resize(end, lookAtIndex);
    workload.texcoordVelocities.resize(end);
    for (const SourceVertex& vertex : vertices) {
        vertexIndices[first] = u32(workload.positions.size());
        // The slot now stands for a new vertex that has no edits and no triangles. What was drawn
        // with the old one refers to its index and is not affected.
        vertexMoves[first] = {no_move, no_move};
        usedVertices.reset(first++);
        workload.positions.push_back(vertex.position);
        workload.velocities.push_back(vertex.velocity);
        workload.colors.push_back(vertex.color);
    }
    // Must follow the loop, which adds the entries to replace, and precede the projection, which
    // reads them.
    overridePositions(positionSources[0], std::span(workload.positions).subspan(base), address, stride);
    overridePositions(positionSources[1], std::span(workload.velocities).subspan(base), address, stride);

    // Generated coordinates come from the normals, and are only scaled.
    constexpr f32 texel = 0x1p-21f;  // 1/32 for the coordinate, 1/65536 for the scale
    if (lookAtIndex) {
        // The scale itself is stored in place of a coordinate, without the texel factor.
        workload.texcoords.resize(end, {f32(textureScaleS), f32(textureScaleT)});
    } else {
        // An s of 64 is 2 texels. With a scale of 0x8000 the product is 0x200000, and times the
        // factor that gives 1.
        for (const SourceVertex& vertex : vertices)
            workload.texcoords.push_back({f32(vertex.s * textureScaleS) * texel, f32(vertex.t * textureScaleT) * texel});
    }
    projectVertices(base);
}

// For bounds, culling and branches. What is drawn comes from the GPU's own calculation.
void RSP::projectVertices(u32 first)
{
    const RSPViewport& view = viewport->viewport;
    const u32 end = u32(workload.positions.size());
    for (u32 i = first; i < end; ++i) {
        const Float4 clip = transform(workload.positions[i], modelViewProj);
        const f32 w = clip[3];
        workload.transformedPositions.push_back(clip);
        // Dividing by -w turns y round, as it points up in clip space and down on the screen. A w
        // of 0 gives infinities or NaN here, which extendAreas has to sort out.
        workload.screenPositions.push_back({clip[0] / w * view.scale[0] + view.translate[0],
                                            clip[1] / -w * view.scale[1] + view.translate[1],
                                            clip[2] / w * view.scale[2] + view.translate[2], 0});
    }
}

// Triangles that have the vertex keep it as it was.
void RSP::copyUsedVertex(u32 slot)
{
    // A vertex that no triangle has yet can be edited in place. Otherwise the slot moves on to a
    // copy, which counts as unused.
    if (!usedVertices[slot]) return;
    usedVertices.reset(slot);
    vertexIndices[slot] = workload.copyVertex(vertexIndices[slot]);
    for (const Move kind : {Place, Depth}) {
        // Moves are recorded by vertex index, so the copy needs its own. Clearing the old entry
        // makes moveVertex add a record with the same value, for the index the slot has now.
        const u32 move = std::exchange(vertexMoves[slot][kind], no_move);
        if (move != no_move) moveVertex(slot, kind, workload.modifyPositions[move][1]);
    }
}

// The GPU makes all moves at once, so a vertex has only one of each kind.
void RSP::moveVertex(u32 slot, Move kind, u32 value)
{
    u32& move = vertexMoves[slot][kind];
    if (move == no_move) {
        move = u32(workload.modifyPositions.size());
        // Index and kind are packed into one key, so each vertex has two neighbouring ones. A
        // repeated move finds its record and overwrites the value.
        workload.modifyPositions.push_back({2 * vertexIndices[slot] + kind, 0});
    }
    workload.modifyPositions[move][1] = value;
}

void RSP::modifyVertex(u32 slot, u32 field, u32 value)
{
    enum Field : u32 { Color = 16, Texcoord = 20, ScreenPosition = 24, ScreenDepth = 28 };
    if (slot >= vertex_slots || vertexIndices[slot] == no_vertex) return;
    // Must come before the index is read, as it may give the slot another vertex.
    copyUsedVertex(slot);

    const u32 vertex = vertexIndices[slot];
    const f32 high = s16(value >> 16), low = s16(value);
    switch (field) {
    case Color:
        workload.colors[vertex] = {u8(value >> 24), u8(value >> 16), u8(value >> 8), u8(value)};
        // The new colour is final: without these, light and fog would still be applied to it.
        workload.fogIndices[vertex] = workload.lightIndices[vertex] = workload.lightCounts[vertex] = 0;
        break;
    case Texcoord:
        // The halves are in 1/32 texel and are not scaled: 64 gives 2. Clearing the look-at index
        // stops the coordinates from being generated.
        workload.texcoords[vertex] = {high / 32, low / 32};
        workload.lookAtIndices[vertex] = 0;
        break;
    case ScreenPosition:
        // The move is for the GPU and keeps the raw value. The screen position, in pixels from
        // quarters, is for the bounds and tests made here; transformedPositions is left alone, so
        // tests on w see the loaded vertex.
        moveVertex(slot, Place, value);
        workload.screenPositions[vertex][0] = high / 4;
        workload.screenPositions[vertex][1] = low / 4;
        break;
    case ScreenDepth:
        moveVertex(slot, Depth, value);
        // The value has 16 fraction bits: 0x01FF0000 gives 511.
        workload.screenPositions[vertex][2] = f32(value) / 0x10000;
        break;
    }
}

void RSP::branchOnDepth(u32 target, u32 slot, u32 depth)
{
    if (slot >= vertex_slots || vertexIndices[slot] == no_vertex) return;
    // As the game does: an edited depth has another unit than the one that is compared.
    const f32 vertexDepth = workload.screenPositions[vertexIndices[slot]][2] * 1024;
    // Jumps when the vertex is nearer than the limit. A screen depth of 0.5 becomes 512, which is
    // below a limit of 0x03FF0000, or 1023.
    if (branchesAlways() || f32(depth) / 0x10000 > vertexDepth) cursor.jump(fromSegmentedMasked(target));
}

void RSP::branchOnW(u32 target, u32 slot, u32 w)
{
    if (slot >= vertex_slots || vertexIndices[slot] == no_vertex) return;
    if (branchesAlways() || f32(w) > workload.transformedPositions[vertexIndices[slot]][3])
        cursor.jump(fromSegmentedMasked(target));
}

bool RSP::branchesAlways() const { return forceBranch || settings.enhancement.f3dexForceBranch; }

// Ends a list when all its vertices lie beyond one edge of the picture.
void RSP::cullDisplayList(u32 first, u32 last)
{
    if (first > last || last >= vertex_slots) return;
    constexpr f32 margin = 1.25f, console_aspect = 4.0f / 3;
    // A picture wider than 4:3 shows more at the sides, so its limit grows: 16:9 gives 4/3 * 1.25,
    // about 1.67. Narrower ones are treated as 4:3.
    const f32 sides = std::max(settings.aspectRatio, console_aspect) / console_aspect * margin;
    // One bit for each of five edges, and a bit survives if each vertex is beyond that edge. Left
    // (1) and left with bottom (5) leave 1, so the list ends; left (1) and right (2) leave 0, and
    // it goes on.
    u32 beyond = 31;
    for (u32 slot = first; slot <= last && beyond; ++slot) {
        if (vertexIndices[slot] == no_vertex) return;
        const auto [x, y, z, w] = workload.transformedPositions[vertexIndices[slot]];
        beyond &= u32(x < -sides * w) | u32(x > sides * w) << 1 | u32(y < -margin * w) << 2 | u32(y > margin * w) << 3 |
                  u32(z < -w) << 4;
    }
    if (beyond) cursor.endList();
}

}
