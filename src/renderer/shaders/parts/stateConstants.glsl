// Makes a template of a shader that is SPECIALIZED: the optimiser fills in its state.
layout(constant_id = constantOtherModeL) const uint rpOtherModeL = 0;
layout(constant_id = constantOtherModeH) const uint rpOtherModeH = 0;
layout(constant_id = constantColorCombinerL) const uint rpColorCombinerL = 0;
layout(constant_id = constantColorCombinerH) const uint rpColorCombinerH = 0;
layout(constant_id = constantFlags) const uint rpFlagsValue = 0;

RenderParams getRenderParams()
{
    return RenderParams(rpColorCombinerL, rpColorCombinerH, rpOtherModeL, rpOtherModeH, rpFlagsValue);
}
