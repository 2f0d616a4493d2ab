// The shaders for one state of the console's rasteriser.
#pragma once

#include "renderer/shaders/parts/records.h"
#include "renderer/spirv/optimizer.h"

#include <string>

namespace Vantor {

template <class Code> struct RasterStages {
    Code vertex, pixel;
};
using RasterModules = RasterStages<std::vector<u32>>;

// What shaders must know of the GPU and of what they draw into.
struct RasterForm {
    bool isMultisampled = false;
    bool hasOneSource = false;  // without dual-source blending
};

std::span<const u32> findGeneralPixelShader(RasterForm form);

// Smooth shading has templates of its own, which pass no flat colour from the vertices to the pixels.
RasterStages<std::span<const u32>> findRasterTemplates(bool isSmooth, RasterForm form);

// The templates of one form. Threads may share it.
class RasterShaderSources {
public:
    explicit RasterShaderSources(RasterForm form);

    // False when the optimiser refuses a template; the log says why.
    [[nodiscard]] bool specialize(const RenderParams& state, RasterModules& modules) const;

private:
    std::array<RasterStages<SpirvOptimizer>, 2> optimizers;  // flat, then smooth
    bool isParsed = true;
};

// The same shaders as text, for people to study. It includes the files of src/renderer/shaders.
RasterStages<std::string> generateGlsl(const RenderParams& state);

}
