// What the console's modes mean for the GPU's fixed functions.
#pragma once

#include "renderer/draw/pipelines/shader_library.h"

namespace Vantor {

// Antialiasing needs samples that lie where the shaders expect them, which not every GPU has.
rhi::Multisampling createMultisampling(u32 sampleCount, bool samplePositions);

// All but layout, shaders, constants and multisampling, which the caller fills in. With one source the shader's alpha tells
// how much of the picture goes. The picture's own alpha, which is its coverage, can then only stay or grow by that.
rhi::GraphicsPipelineDesc createRasterPipelineDesc(const RenderParams& params, bool hasOneSource = false);

}
