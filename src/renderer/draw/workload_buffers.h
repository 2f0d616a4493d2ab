// What a workload holds, on the GPU: its shaders' records, and its vertices as the console's signal processor makes them.
#pragma once

#include "renderer/draw/buffer_uploader.h"
#include "renderer/draw/pipelines/shader_library.h"
#include "renderer/record/workload.h"

namespace Vantor {

// Places, normals and motions in the world, since the frame that was drawn before. Four numbers each for every vertex.
struct WorldVertices {
    std::unique_ptr<rhi::RenderBuffer> positions, normals, velocities;
};

class WorkloadBuffers {
public:
    // What comes from elsewhere.
    struct Records {
        const FrameParams& frame;
        const MovingRecords& moving;
        const std::vector<GPUTile>& tiles;
        const std::vector<RenderIndices>& indices;
        const std::vector<std::array<u8, Tmem::size>>& tmemPool;
    };

    // Copies everything. False when the GPU has no room.
    [[nodiscard]] bool prepare(rhi::RenderDevice& device, const Workload& workload, const Records& records);

    void recordUploads(rhi::RenderCommandList& list) { uploader.record(list); }

    // Then moves and lights the vertices, as they were when this share of the way from the previous frame was done.
    void record(rhi::RenderCommandList& list, const ShaderLibrary& library, float prevFrameWeight, float frameWeight);

    const WorldVertices* worldVertices() const { return findsWorld ? &world : nullptr; }

    enum class Vertices { None, Indexed, Tested, Rasterised };
    void bindVertices(rhi::RenderCommandList& list, Vertices kind) const;
    rhi::RenderBuffer& tested() const { return *testedFaces; }

    std::unique_ptr<rhi::RenderDescriptorSet> common, tmem, vertexTest;  // commonSet, tmemPoolSet, vertexTestZSet

private:
    bool makeRoom(rhi::RenderDevice& device, const Workload& workload);
    bool createSets(rhi::RenderDevice& device);
    bool uploadArrays(rhi::RenderDevice& device, const Workload& workload, const Records& records);
    void recordWorld(rhi::RenderCommandList& list, const ShaderLibrary& library, const RSPProcessCB& vertices);

    BufferUploader uploader;
    std::vector<BufferPair> bound;  // the arrays that shaders find in sets
    BufferPair faces, rectPositions, rectTexcoords, rectColors;

    // The device writes them.
    std::unique_ptr<rhi::RenderBuffer> screenPositions, screenTexcoords, screenColors, testedFaces;
    WorldVertices world;
    std::unique_ptr<rhi::RenderDescriptorSet> processSet, worldSet, modifySet;
    u32 vertexCount = 0, editCount = 0;
    bool findsWorld = false;
};

}
