// What the console's modes mean for the GPU's fixed functions.
#pragma once

#include "renderer/draw/pipelines/shader_library.h"

namespace Vantor {

// Antialiasing needs sample positions that can be chosen, which not every GPU has.
rhi::Multisampling createMultisampling(u32 sampleCount, bool samplePositions);

// All but layout, shaders, constants and multisampling, which the caller fills in.
rhi::GraphicsPipelineDesc createRasterPipelineDesc(const RenderParams& params);

}
