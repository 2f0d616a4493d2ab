#include "renderer/draw/workload_buffers.h"

namespace Vantor {

using rhi::BufferAccess;

template <class T> static BufferUploader::Upload upload(const std::vector<T>& values, uint32_t usage, BufferPair& target)
{
    return {values.data(), 0, values.size(), sizeof(T), usage, &target};
}

// It grows like the uploader's buffers.
static bool make_room(rhi::RenderDevice& device, std::unique_ptr<rhi::RenderBuffer>& buffer, uint64_t size, uint32_t usage)
{
    if (buffer && size <= buffer->size) return true;
    buffer = device.createBuffer({std::max<uint64_t>(size * 3 / 2, 256), rhi::Heap::Device, usage});
    return buffer != nullptr;
}

bool WorkloadBuffers::makeRoom(rhi::RenderDevice& device, const Workload& workload)
{
    constexpr uint32_t usage = rhi::Storage | rhi::Vertex;
    return make_room(device, screenPositions, vertexCount * sizeof(Float4), usage) &&
           make_room(device, screenTexcoords, vertexCount * sizeof(Float2), usage) &&
           make_room(device, screenColors, vertexCount * sizeof(Float4), usage) &&
           make_room(device, testedFaces, workload.testZIndexCount * sizeof(u32), rhi::Storage | rhi::Index);
}

bool WorkloadBuffers::prepare(rhi::RenderDevice& device, const ShaderLibrary& library, const Workload& workload,
                              const Records& records)
{
    vertexCount = uint32_t(workload.positions.size());
    editCount = uint32_t(workload.modifyPositions.size());
    auto& [none, positions, velocities, texcoords, texcoordVelocities, colors, normals, viewProjIndices, worldIndices,
           fogIndices, lightIndices, lightCounts, lookAtIndices, viewports, fogs, lights, lookAts, viewProjTransforms,
           worldTransforms] = vertexSources;
    const std::vector<FrameParams> frame{records.frame};
    return makeRoom(device, workload) &&
           uploader.submit(device, {upload(workload.positions, rhi::Formatted, positions),
                                    upload(workload.velocities, rhi::Formatted, velocities),
                                    upload(workload.texcoords, rhi::Formatted, texcoords),
                                    upload(workload.texcoordVelocities, rhi::Formatted, texcoordVelocities),
                                    upload(workload.colors, rhi::Formatted, colors),
                                    upload(workload.viewProjIndices, rhi::Formatted, viewProjIndices),
                                    upload(workload.worldIndices, rhi::Formatted, worldIndices),
                                    upload(workload.fogIndices, rhi::Formatted, fogIndices),
                                    upload(workload.lightIndices, rhi::Formatted, lightIndices),
                                    upload(workload.lightCounts, rhi::Formatted, lightCounts),
                                    upload(workload.lookAtIndices, rhi::Formatted, lookAtIndices),
                                    upload(workload.viewports, rhi::Storage, viewports),
                                    upload(workload.fogs, rhi::Storage, fogs),
                                    upload(workload.lights, rhi::Storage, lights),
                                    upload(workload.lookAts, rhi::Storage, lookAts),
                                    upload(workload.viewProjTransforms, rhi::Storage, viewProjTransforms),
                                    upload(workload.worldTransforms, rhi::Storage, worldTransforms),
                                    upload(workload.modifyPositions, rhi::Formatted, edits),
                                    upload(workload.faceIndices, rhi::Index | rhi::Storage, faces),
                                    upload(workload.rdpTriPositions, rhi::Vertex, rectPositions),
                                    upload(workload.rdpTriTexcoords, rhi::Vertex, rectTexcoords),
                                    upload(workload.rdpTriColors, rhi::Vertex, rectColors),
                                    upload(frame, rhi::Constant, drawSources[1]),
                                    upload(workload.rdpParams, rhi::Storage, drawSources[2]),
                                    upload(workload.rdpTiles, rhi::Storage, drawSources[3]),
                                    upload(records.tiles, rhi::Storage, drawSources[4]),
                                    upload(records.indices, rhi::Storage, drawSources[5]),
                                    upload(workload.renderParams, rhi::Storage, drawSources[6]),
                                    upload(records.tmemPool, rhi::Storage, tmemPool)}) &&
           bind(device, library);
}

static bool create(rhi::RenderDevice& device, std::unique_ptr<rhi::RenderDescriptorSet>& set,
                   const rhi::DescriptorSetDesc& desc)
{
    if (!set) set = device.createDescriptorSet(desc);
    return set != nullptr;
}

bool WorkloadBuffers::bind(rhi::RenderDevice& device, const ShaderLibrary& library)
{
    if (!create(device, processSet, rspProcessSet) || !create(device, modifySet, rspModifySet) ||
        !create(device, common, commonSet(library.commonSamplers())) || !create(device, tmem, tmemPoolSet) ||
        !create(device, vertexTest, vertexTestZSet))
        return false;

    using enum rhi::Format;
    constexpr rhi::Format formats[] = {Unknown,  R32_FLOAT, R32_FLOAT, R32_FLOAT, R32_FLOAT, R8_UINT, R8_SINT,
                                       R16_UINT, R16_UINT,  R16_UINT,  R16_UINT,  R8_UINT,   R16_UINT};
    constexpr uint32_t colors = 5, normals = 6;  // the same bytes
    for (uint32_t binding = 1; binding < vertexSources.size(); ++binding) {
        rhi::RenderBuffer& buffer = *vertexSources[binding == normals ? colors : binding].deviceBuffer;
        if (binding < std::size(formats)) processSet->setBuffer(binding, buffer, formats[binding]);
        else processSet->setBuffer(binding, buffer);
    }
    processSet->setBuffer(19, *screenPositions);
    processSet->setBuffer(20, *screenTexcoords);
    processSet->setBuffer(21, *screenColors);
    modifySet->setBuffer(1, *edits.deviceBuffer, R32_UINT);
    modifySet->setBuffer(2, *screenPositions);
    vertexTest->setBuffer(1, *screenPositions);
    vertexTest->setBuffer(2, *faces.deviceBuffer);
    vertexTest->setBuffer(3, *testedFaces);
    for (uint32_t binding = 1; binding < drawSources.size(); ++binding)
        common->setBuffer(binding, *drawSources[binding].deviceBuffer);
    tmem->setBuffer(0, *tmemPool.deviceBuffer);
    return true;
}

void WorkloadBuffers::record(rhi::RenderCommandList& list, const ShaderLibrary& library, float frameWeight)
{
    constexpr uint32_t group = 64;
    uploader.record(list);
    if (vertexCount == 0) return;
    rhi::RenderBuffer* const results[] = {screenPositions.get(), screenTexcoords.get(), screenColors.get()};
    for (rhi::RenderBuffer* const result : results) list.barrier(*result, BufferAccess::Write, rhi::Compute);
    list.setPipeline(*library.rspProcess);
    list.setDescriptorSet(0, *processSet);
    list.setPushConstants(RSPProcessCB{0, vertexCount, 0, frameWeight});
    list.dispatch((vertexCount + group - 1) / group);

    if (editCount) {
        list.barrier(*screenPositions, BufferAccess::Write, rhi::Compute);
        list.setPipeline(*library.rspModify);
        list.setDescriptorSet(0, *modifySet);
        list.setPushConstants(RSPModifyCB{editCount});
        list.dispatch((editCount + group - 1) / group);
    }
    for (rhi::RenderBuffer* const result : results) list.barrier(*result, BufferAccess::Read, rhi::Graphics | rhi::Compute);
}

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
