// What a workload holds, on the GPU: its shaders' records, and its vertices as the console's signal processor makes them.
#pragma once

#include "renderer/draw/buffer_uploader.h"
#include "renderer/draw/shader_library.h"
#include "renderer/record/workload.h"

namespace Vantor {

class WorkloadBuffers {
    BufferUploader uploader;
    std::array<BufferPair, 19> vertexSources;  // by their binding in rspProcessSet
    BufferPair edits, faces, rectPositions, rectTexcoords, rectColors;
    std::array<BufferPair, 7> drawSources;  // by their binding in commonSet
    BufferPair tmemPool;

    // The device writes them.
    std::unique_ptr<rhi::RenderBuffer> screenPositions, screenTexcoords, screenColors, testedFaces;
    std::unique_ptr<rhi::RenderDescriptorSet> processSet, modifySet;
    uint32_t vertexCount = 0, editCount = 0;

    bool makeRoom(rhi::RenderDevice& device, const Workload& workload);
    bool bind(rhi::RenderDevice& device, const ShaderLibrary& library);

public:
    // What comes from elsewhere.
    struct Records {
        const FrameParams& frame;
        const std::vector<GPUTile>& tiles;
        const std::vector<RenderIndices>& indices;
        const std::vector<std::array<u8, 4096>>& tmemPool;
    };

    // Copies everything. False when the GPU has no room.
    [[nodiscard]] bool prepare(rhi::RenderDevice& device, const ShaderLibrary& library, const Workload& workload,
                               const Records& records);

    // Moves and lights the vertices, as they were when this share of the way from the previous frame was done.
    void record(rhi::RenderCommandList& list, const ShaderLibrary& library, float frameWeight);

    enum class Vertices { None, Indexed, Tested, Rasterised };
    void bindVertices(rhi::RenderCommandList& list, Vertices kind) const;
    rhi::RenderBuffer& tested() const { return *testedFaces; }

    std::unique_ptr<rhi::RenderDescriptorSet> common, tmem, vertexTest;  // commonSet, tmemPoolSet, vertexTestZSet
};

}
