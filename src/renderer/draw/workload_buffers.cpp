/*
 * Brings a workload's arrays to the GPU and runs the compute passes that turn its vertices into
 * screen vertices. prepare sizes the output buffers, creates the descriptor sets, submits the
 * uploads and binds everything; then recordUploads and record go into the command list in that
 * order, and bindVertices serves the draws after them. The vertex and edit counts and findsWorld
 * are set by prepare and steer the later steps, so a failed prepare must not be followed by
 * record.
 */
#include "renderer/draw/workload_buffers.h"

namespace Vantor {

using rhi::BufferAccess;

namespace {

// An array of the workload, and where a shader finds it.
struct BoundArray {
    template <class T> BoundArray(rhi::RenderDescriptorSet& set, u32 binding, const std::vector<T>& values, u32 usage,
                                  rhi::Format format = rhi::Format::Unknown)
        : set(set), binding(binding), format(format), upload{values.data(), 0, values.size(), sizeof(T), usage, nullptr}
    {}

    rhi::RenderDescriptorSet& set;
    u32 binding;
    rhi::Format format;  // unknown: it holds records
    // Has no target yet: uploadArrays sets it once the elements of bound have their final
    // addresses.
    BufferUploader::Upload upload;
};

}

template <class T> static BufferUploader::Upload upload(const std::vector<T>& values, u32 usage, BufferPair& target)
{
    return {values.data(), 0, values.size(), sizeof(T), usage, &target};
}

// Keeps a buffer that is already large enough, so buffers grow but do not shrink. A new buffer
// starts without the old contents, and descriptor sets still point at the old one, which is why
// prepare binds the outputs again for each workload. After a failure the pointer is null and the
// next call tries again.
static bool growBuffer(rhi::RenderDevice& device, std::unique_ptr<rhi::RenderBuffer>& buffer, u64 size, u32 usage)
{
    if (buffer && size <= buffer->size) return true;
    buffer = device.createBuffer({capacityFor(size), rhi::Heap::Device, usage});
    return buffer != nullptr;
}

bool WorkloadBuffers::makeRoom(rhi::RenderDevice& device, const Workload& workload)
{
    constexpr u32 usage = rhi::Storage | rhi::Vertex;
    // Without earlier world matrices the size is 0, so world buffers that exist are kept as they
    // are and only missing ones are created.
    const u64 worldSize = findsWorld ? vertexCount * sizeof(Float4) : 0;
    return growBuffer(device, screenPositions, vertexCount * sizeof(Float4), usage) &&
           growBuffer(device, screenTexcoords, vertexCount * sizeof(Float2), usage) &&
           growBuffer(device, screenColors, vertexCount * sizeof(Float4), usage) &&
           growBuffer(device, testedFaces, workload.testZIndexCount * sizeof(u32), rhi::Storage | rhi::Index) &&
           growBuffer(device, world.positions, worldSize, usage) && growBuffer(device, world.normals, worldSize, usage) &&
           growBuffer(device, world.velocities, worldSize, usage);
}

bool WorkloadBuffers::createSets(rhi::RenderDevice& device)
{
    // Sets are made once and reused; after a partial failure the next call creates just the
    // missing ones.
    const auto create = [&](std::unique_ptr<rhi::RenderDescriptorSet>& set, const rhi::DescriptorSetDesc& desc) {
        if (!set) set = device.createDescriptorSet(desc);
        return set != nullptr;
    };
    return create(processSet, rspProcessSet) && create(worldSet, rspWorldSet) && create(modifySet, rspModifySet) &&
           create(common, commonSet) && create(tmem, tmemPoolSet) && create(vertexTest, vertexTestZSet);
}

bool WorkloadBuffers::prepare(rhi::RenderDevice& device, const Workload& workload, const Records& records)
{
    // makeRoom sizes by vertexCount and findsWorld, and uploadArrays reads findsWorld, so they are
    // set first.
    vertexCount = u32(workload.positions.size());
    editCount = u32(workload.modifyPositions.size());
    findsWorld = !records.moving.prevWorldTransforms.empty();
    // The order matters: uploadArrays writes into sets that createSets makes, and the device
    // buffer of faces, bound below, has to be that of this upload.
    if (!makeRoom(device, workload) || !createSets(device) || !uploadArrays(device, workload, records)) return false;
    processSet->setBuffer(bindScreenPositions, *screenPositions);
    processSet->setBuffer(bindScreenTexcoords, *screenTexcoords);
    processSet->setBuffer(bindScreenColors, *screenColors);
    modifySet->setBuffer(bindEditedPositions, *screenPositions);
    vertexTest->setBuffer(bindTestedPositions, *screenPositions);
    vertexTest->setBuffer(bindFaces, *faces.deviceBuffer);
    vertexTest->setBuffer(bindTestedFaces, *testedFaces);
    if (!findsWorld) return true;
    worldSet->setBuffer(bindWorldPositions, *world.positions);
    worldSet->setBuffer(bindWorldNormals, *world.normals);
    worldSet->setBuffer(bindWorldVelocities, *world.velocities);
    return true;
}

bool WorkloadBuffers::uploadArrays(rhi::RenderDevice& device, const Workload& workload, const Records& records)
{
    using enum rhi::Format;
    using enum rhi::BufferUsage;
    // The uploads hold pointers to the values, not the values, so this copy is a local that lives
    // until submit has returned.
    const std::vector<FrameParams> frame{records.frame};
    const BoundArray arrays[] = {
        {*processSet, bindPositions, workload.positions, Storage},
        {*processSet, bindVelocities, workload.velocities, Storage},
        {*processSet, bindTexcoords, workload.texcoords, Storage},
        {*processSet, bindTexcoordVelocities, workload.texcoordVelocities, Storage},
        {*processSet, bindColors, workload.colors, Storage},
        {*processSet, bindViewProjIndices, workload.viewProjIndices, Storage},
        {*processSet, bindWorldIndices, workload.worldIndices, Storage},
        {*processSet, bindFogIndices, workload.fogIndices, Storage},
        {*processSet, bindLightIndices, workload.lightIndices, Storage},
        {*processSet, bindLightCounts, workload.lightCounts, Storage},
        {*processSet, bindLookAtIndices, workload.lookAtIndices, Storage},
        {*processSet, bindViewports, workload.viewports, Storage},
        {*processSet, bindFogs, workload.fogs, Storage},
        {*processSet, bindLights, workload.lights, Storage},
        {*processSet, bindLookAts, records.moving.lookAts, Storage},
        {*processSet, bindViewProjTransforms, records.moving.viewProjTransforms, Storage},
        {*processSet, bindWorldTransforms, records.moving.worldTransforms, Storage},
        {*worldSet, bindPrevWorldTransforms, records.moving.prevWorldTransforms, Storage},
        {*modifySet, bindEdits, workload.modifyPositions, Formatted, R32_UINT},
        {*common, bindFrameParams, frame, Constant},
        {*common, bindRDPParams, workload.rdpParams, Storage},
        {*common, bindRDPTiles, records.moving.rdpTiles, Storage},
        {*common, bindGPUTiles, records.tiles, Storage},
        {*common, bindRenderIndices, records.indices, Storage},
        {*common, bindRenderParams, workload.renderParams, Storage},
        {*tmem, bindTmemPool, records.tmemPool, Storage},
    };
    std::vector uploads{
        upload(workload.faceIndices, Index | Storage, faces), upload(workload.rdpTriPositions, Vertex, rectPositions),
        upload(workload.rdpTriTexcoords, Vertex, rectTexcoords), upload(workload.rdpTriColors, Vertex, rectColors)};
    // Resized before addresses are taken, since a later resize could move the elements. Entry i of
    // bound belongs to entry i of arrays.
    bound.resize(std::size(arrays));
    for (std::size_t i = 0; i < bound.size(); ++i) uploads.emplace_back(arrays[i].upload).target = &bound[i];
    if (!uploader.submit(device, std::move(uploads))) return false;

    for (std::size_t i = 0; i < bound.size(); ++i) {
        const BoundArray& array = arrays[i];
        if (array.format == Unknown) array.set.setBuffer(array.binding, *bound[i].deviceBuffer);
        else array.set.setBuffer(array.binding, *bound[i].deviceBuffer, array.format);
        // The world pass can read the same arrays as the vertex pass. Where rspWorldSet lists the
        // binding number too, the buffer is bound a second time instead of being uploaded twice,
        // so a shared array must have the same number in both sets.
        const bool isShared = findsWorld && &array.set == processSet.get() &&
                              std::ranges::count(rspWorldSet, array.binding, &rhi::DescriptorRange::binding);
        if (isShared) worldSet->setBuffer(array.binding, *bound[i].deviceBuffer);
    }
    return true;
}

constexpr u32 group = 64;  // of a pass over vertices

void WorkloadBuffers::recordWorld(rhi::RenderCommandList& list, const ShaderLibrary& library, const RSPProcessCB& vertices)
{
    rhi::RenderBuffer* const results[] = {world.positions.get(), world.normals.get(), world.velocities.get()};
    for (rhi::RenderBuffer* const result : results) list.barrier(*result, BufferAccess::Write, rhi::Compute);
    list.setPipeline(*library.rspWorld);
    list.setDescriptorSet(0, *worldSet);
    list.setPushConstants(vertices);
    // Rounds up to whole groups: 64 vertices take 1 group, 65 take (65 + 63) / 64 = 2.
    list.dispatch((vertexCount + group - 1) / group);
    for (rhi::RenderBuffer* const result : results) list.barrier(*result, BufferAccess::Read, rhi::Graphics | rhi::Compute);
}

void WorkloadBuffers::record(rhi::RenderCommandList& list, const ShaderLibrary& library, float prevFrameWeight,
                             float frameWeight)
{
    if (vertexCount == 0) return;
    const RSPProcessCB vertices{0, vertexCount, prevFrameWeight, frameWeight};
    if (findsWorld) recordWorld(list, library, vertices);
    rhi::RenderBuffer* const results[] = {screenPositions.get(), screenTexcoords.get(), screenColors.get()};
    for (rhi::RenderBuffer* const result : results) list.barrier(*result, BufferAccess::Write, rhi::Compute);
    list.setPipeline(*library.rspProcess);
    list.setDescriptorSet(0, *processSet);
    list.setPushConstants(vertices);
    list.dispatch((vertexCount + group - 1) / group);

    if (editCount) {
        // The edits go over positions that the pass above has just written, so this barrier stands
        // between the two dispatches. Without it an edit could be overwritten.
        list.barrier(*screenPositions, BufferAccess::Write, rhi::Compute);
        list.setPipeline(*library.rspModify);
        list.setDescriptorSet(0, *modifySet);
        list.setPushConstants(RSPModifyCB{editCount});
        list.dispatch((editCount + group - 1) / group);
    }
    // Comes after the edits, so one change to reading covers both passes. Compute stays among the
    // readers, as the vertexTest set binds screenPositions too.
    for (rhi::RenderBuffer* const result : results) list.barrier(*result, BufferAccess::Read, rhi::Graphics | rhi::Compute);
}

// Slots 0, 1 and 2 hold positions, texture coordinates and colours for both sources, so a draw can
// switch between them. Rasterised sets no index buffer and has to be drawn without indices; Tested
// differs from Indexed only in its faces, which come from testedFaces.
void WorkloadBuffers::bindVertices(rhi::RenderCommandList& list, Vertices kind) const
{
    if (kind == Vertices::Rasterised) {
        list.setVertexBuffer(0, *rectPositions.deviceBuffer);
        list.setVertexBuffer(1, *rectTexcoords.deviceBuffer);
        list.setVertexBuffer(2, *rectColors.deviceBuffer);
        return;
    }
    list.setVertexBuffer(0, *screenPositions);
    list.setVertexBuffer(1, *screenTexcoords);
    list.setVertexBuffer(2, *screenColors);
    list.setIndexBuffer(kind == Vertices::Tested ? *testedFaces : *faces.deviceBuffer);
}

}
