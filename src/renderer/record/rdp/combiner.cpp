/*
 * Unpacks the combiner's two words into the inputs of each cycle and searches them to tell which
 * textures a draw needs.
 */
#include "renderer/record/rdp/combiner.h"

#include <algorithm>

namespace Vantor {

bool CombinerInputs::has(u32 code) const
{
    // In the third colour input a code plus 7 means that input's alpha: 8 is the alpha of texture
    // code 1.
    const u32 alphaOfIt = code + 7;
    return std::count(color.begin(), color.end(), code) || std::count(alpha.begin(), alpha.end(), code) ||
           color[2] == alphaOfIt;
}

CombinerInputs combinerInputs(const Combiner& c, u32 cycle)
{
    if (cycle == 0) {
        return {{c.w0 >> 20 & 15, c.w1 >> 28, c.w0 >> 15 & 31, c.w1 >> 15 & 7},
                {c.w0 >> 12 & 7, c.w1 >> 12 & 7, c.w0 >> 9 & 7, c.w1 >> 9 & 7}};
    }
    return {{c.w0 >> 5 & 15, c.w1 >> 24 & 15, c.w0 & 31, c.w1 >> 6 & 7},
            {c.w1 >> 21 & 7, c.w1 >> 3 & 7, c.w1 >> 18 & 7, c.w1 & 7}};
}

bool combinerUsesTexel(const Combiner& combine, const OtherMode& mode, u32 texel, bool forceCycleTwo)
{
    const CombinerInputs second = combinerInputs(combine, 1);
    switch (mode.cycle()) {
    case Cycle::Copy: return texel == 0;
    case Cycle::Fill: return false;
    // With one cycle, either code stands for the first texture, unless the half is taken as it
    // stands.
    case Cycle::One: return forceCycleTwo ? second.has(texel + 1) : texel == 0 && (second.has(1) || second.has(2));
    case Cycle::Two:
        return combinerInputs(combine, 0).has(texel + 1) || second.has(2 - texel);  // there they have changed places
    }
    return false;
}

}
