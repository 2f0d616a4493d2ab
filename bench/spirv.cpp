// Specialising the raster shaders, beside the library of spirv-opt with the passes that do the same.

#include "bench/report.h"
#include "bench/time.h"
#include "renderer/draw/pipelines/raster_shader.h"

#include <spirv-tools/optimizer.hpp>

using namespace Vantor;

// The five words of the state become the defaults of the specialisation constants. Those are then
// frozen and propagated, and the branches and code left dead are removed. An unknown flag or a
// failing pass gives false. The optimizer is built anew in each call, so its set-up is part of the
// time.
static bool specialize_with_peer(std::span<const uint32_t> module, const RenderParams& state, std::vector<uint32_t>& out)
{
    const std::unordered_map<uint32_t, std::vector<uint32_t>> constants{{constantOtherModeL, {state.omL}},
                                                                        {constantOtherModeH, {state.omH}},
                                                                        {constantColorCombinerL, {state.ccL}},
                                                                        {constantColorCombinerH, {state.ccH}},
                                                                        {constantFlags, {state.flags}}};
    spvtools::Optimizer peer(SPV_ENV_VULKAN_1_1);
    peer.RegisterPass(spvtools::CreateSetSpecConstantDefaultValuePass(constants));
    spvtools::OptimizerOptions options;
    // Without this, checking the module would count as optimising it.
    options.set_run_validator(false);
    return peer.RegisterPassesFromFlags(
               {"--freeze-spec-const", "--ccp", "--eliminate-dead-branches", "--eliminate-dead-code-aggressive"}) &&
           peer.Run(module.data(), module.size(), &out, options);
}

// The stages are vectors of 32-bit words: 2560 words in both together are 10 KiB.
static double kilobytes(const auto& stages) { return double(stages.vertex.size() + stages.pixel.size()) * 4 / 1024; }

int main()
{
    constexpr struct {
        const char* name;
        RenderParams state;
    } cases[] = {
        {"shaded", {0xFFFFFF, 0xFFFE793C, 0x00552078, 0x082CF0, renderSmoothShading | renderUpscale}},
        {"one texture", {0x121824, 0xFF33FFFF, 0x00552078, 0x082CF0, renderUsesTexel0 | renderSmoothShading | renderUpscale}},
        {"two textures and fog", {0x262A04, 0x1F0C93FF, 0xC8112078, 0x182CF0, renderUsesTexel0 | renderUsesTexel1}},
    };
    // Each round builds a temporary and drops it. The object below serves all cases, so their
    // times do not include building it.
    report("parsing the templates of shaders, once", program_milliseconds([] { RasterShaderSources{{}}; }, 5), "ms");
    const RasterShaderSources sources({});
    // One failure makes this false for good, and the program then returns 1. The &= still calls
    // its right side after a failure, so later rounds do their work too.
    bool works = true;
    for (const auto& each : cases) {
        // The peer needs the template that suits the case: the third has no smooth shading, unlike
        // the first two.
        const auto templates = findRasterTemplates(each.state.flags & renderSmoothShading, {});
        RasterModules ours, theirs;
        const double own = program_milliseconds([&] { works &= sources.specialize(each.state, ours); }, 200);
        const auto specialize_theirs = [&] {
            works &= specialize_with_peer(templates.vertex, each.state, theirs.vertex) &&
                     specialize_with_peer(templates.pixel, each.state, theirs.pixel);
        };
        const double peer = program_milliseconds(specialize_theirs, 3);
        report("shader, " + std::string(each.name), own, "ms", beside("spirv-opt", peer));
        report("its size", kilobytes(ours), "KiB", beside("spirv-opt", kilobytes(theirs)));
    }
    return !works;
}
