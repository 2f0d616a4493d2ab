// The formulas of the colour combiner as text, for people.
#pragma once

#include "renderer/record/workload.h"

namespace Vantor {

// "(C_TEXEL0(1) - C_ZERO(15)) * C_SHADE(4) + C_ZERO(7)": each input by its name, and by the number that the command has.
std::string combinerColorText(const Combiner& combine, u32 cycle);  // 0 or 1
std::string combinerAlphaText(const Combiner& combine, u32 cycle);

}
