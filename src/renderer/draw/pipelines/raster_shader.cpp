/*
 * Chooses and prepares the shaders that draw one render state. RasterShaderSources parses the flat
 * and smooth templates once, and specialize then writes the state into them as constants, giving
 * modules for both stages. The general pixel shader is instead looked up ready-made by its form.
 * generateGlsl puts the same state into source text.
 */
#include "renderer/draw/pipelines/raster_shader.h"

#include "renderer/shaders/compiled.h"

namespace Vantor {

using namespace shaders;

std::span<const u32> findGeneralPixelShader(RasterForm form)
{
    // The truth values serve as indices: multisampled with one source is [1][1], the last entry.
    constexpr std::span<const u32> shaders[2][2] = {{rasterPixel, rasterPixelOneSource},
                                                    {rasterPixelMS, rasterPixelMSOneSource}};
    return shaders[form.isMultisampled][form.hasOneSource];
}

RasterStages<std::span<const u32>> findRasterTemplates(bool isSmooth, RasterForm form)
{
    constexpr std::span<const u32> vertices[2] = {rasterVertexFlat, rasterVertexSmooth};
    constexpr std::span<const u32> pixels[2][2][2] = {
        {{rasterPixelFlat, rasterPixelFlatOneSource}, {rasterPixelFlatMS, rasterPixelFlatMSOneSource}},
        {{rasterPixelSmooth, rasterPixelSmoothOneSource}, {rasterPixelSmoothMS, rasterPixelSmoothMSOneSource}},
    };
    return {vertices[isSmooth], pixels[isSmooth][form.isMultisampled][form.hasOneSource]};
}

RasterShaderSources::RasterShaderSources(RasterForm form)
{
    for (const bool isSmooth : {false, true}) {
        const auto [vertex, pixel] = findRasterTemplates(isSmooth, form);
        // After one failure the remaining templates aren't parsed, and specialize refuses every
        // state from then on.
        isParsed = isParsed && optimizers[isSmooth].vertex.parse(vertex) && optimizers[isSmooth].pixel.parse(pixel);
    }
}

bool RasterShaderSources::specialize(const RenderParams& state, RasterModules& modules) const
{
    // Both stages get all five words. Smooth shading is also a flag among them, and it must pick
    // the matching templates below.
    const SpecConstant constants[] = {{constantOtherModeL, {state.omL}},
                                      {constantOtherModeH, {state.omH}},
                                      {constantColorCombinerL, {state.ccL}},
                                      {constantColorCombinerH, {state.ccH}},
                                      {constantFlags, {state.flags}}};
    const auto& [vertex, pixel] = optimizers[bool(state.flags & renderSmoothShading)];
    return isParsed && vertex.specialize(constants, modules.vertex) && pixel.specialize(constants, modules.pixel);
}

// The statements that give the state to a variable.
static std::string toGlsl(const RenderParams& state)
{
    using std::to_string;
    // The U suffix matters, since a word with its top bit set, such as 4294967295, doesn't fit a
    // signed GLSL integer.
    return "RenderParams rp;rp.omL = " + to_string(state.omL) + "U;rp.omH = " + to_string(state.omH) +
           "U;rp.ccL = " + to_string(state.ccL) + "U;rp.ccH = " + to_string(state.ccH) +
           "U;rp.flags = " + to_string(state.flags) + "U;";
}

RasterStages<std::string> generateGlsl(const RenderParams& state)
{
    // The version must be the first statement, and the defines must stand before the include that
    // they are to affect.
    std::string start = "#version 460\n#extension GL_GOOGLE_include_directive : require\n#define SPECIALIZED\n";
    if (state.flags & renderSmoothShading) start += "#define SMOOTH\n";
    if (state.flags >> renderSampleCountShift) start += "#define MULTISAMPLED\n";
    // This body goes behind the included file and returns the state as fixed values in place of
    // specialization constants.
    const std::string end = "RenderParams getRenderParams() {" + toGlsl(state) + " return rp; }\n";
    return {start + "#include \"rasterVertex.glsl\"\n" + end, start + "#include \"rasterPixel.glsl\"\n" + end};
}

}
