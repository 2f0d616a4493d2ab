/*
 * Works out from a draw's mode whether the GPU's own blending can do what the console's blender
 * does. analyzeBlender finds how many cycles are computed, has analyzePass judge each, and looks
 * for an approximation only if two cycles don't come down to one simple blend.
 */
#include "renderer/record/rdp/blender_analysis.h"

namespace Vantor {

static BlenderAnalysis::Pass analyzePass(const BlenderCycle& inputs)
{
    const auto& [color, weight, otherColor, otherWeight] = inputs;
    const bool passesThrough = (color == otherColor && otherWeight == BlenderCycle::OneMinusA) ||
                               otherWeight == BlenderCycle::Zero || weight == BlenderCycle::Zero;
    // Weights that don't add up to one can go past it: 0.75 and 1 make 1.75.
    return {passesThrough, !passesThrough && otherWeight != BlenderCycle::OneMinusA, inputs.readsMemory()};
}

static u32 chooseApproximation(const OtherMode& mode)
{
    constexpr u32 blends_memory_twice = 0x0050;
    const BlenderCycle first = mode.blender(0), second = mode.blender(1);
    if (mode.low >> 16 == blends_memory_twice) return 1;
    const bool endsInMemory = first.otherColor == BlenderCycle::Memory && second.otherColor == BlenderCycle::Memory;
    return endsInMemory && first.color != BlenderCycle::Memory && !first.otherWeight && !second.otherWeight && !second.color
               ? 2
               : 0;
}

BlenderAnalysis analyzeBlender(const OtherMode& mode)
{
    BlenderAnalysis result;
    result.cyclesUsed = mode.cycle() == Cycle::One ? 1 : mode.cycle() == Cycle::Two ? 2 : 0;
    // Unless blending is forced, the last cycle is left out: two become one, and one becomes none.
    result.cyclesComputed = mode.forcesBlend() || !result.cyclesUsed ? result.cyclesUsed : result.cyclesUsed - 1;
    for (u32 i = 0; i < result.cyclesComputed; ++i) result.passes[i] = analyzePass(mode.blender(int(i)));

    const auto& [first, second] = result.passes;
    const auto overflowsMemory = [](const BlenderAnalysis::Pass& pass) { return pass.usesFramebuffer && pass.mayOverflow; };
    if (result.cyclesComputed == 1) result.isSimple = !overflowsMemory(first);
    if (result.cyclesComputed < 2) return result;
    // GPU blending comes once, after the shader, so only the second cycle may mix in the
    // framebuffer.
    result.isSimple = !(first.usesFramebuffer && !first.passesThrough) && !overflowsMemory(second);
    if (!result.isSimple) result.approximation = chooseApproximation(mode);
    return result;
}

}
