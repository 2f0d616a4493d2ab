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

// Smooth shading has templates of its own, which pass no flat colour from the vertices to the pixels.
RasterStages<std::span<const u32>> findRasterTemplates(bool isSmooth, bool isMultisampled);

// The templates for one kind of target. Threads may share it.
class RasterShaderSources {
public:
    explicit RasterShaderSources(bool isMultisampled);

    // False when the optimiser refuses a template; the log says why.
    [[nodiscard]] bool specialize(const RenderParams& state, RasterModules& modules) const;

private:
    std::array<RasterStages<SpirvOptimizer>, 2> optimizers;  // flat, then smooth
    bool isParsed = true;
};

// The same shaders as text, for people to study. It includes the files of src/renderer/shaders.
RasterStages<std::string> generateGlsl(const RenderParams& state);

}
