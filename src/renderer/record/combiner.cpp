/*
 * Unpacks the bit fields of a combiner's two cycles into their inputs and searches those for a
 * texture's code; the draw's cycle type decides which cycles are searched.
 */
#include "renderer/record/combiner.h"

#include <algorithm>

namespace Vantor {

namespace {

// What goes into the sums (a - b) * c + d of one cycle. Codes 1 and 2 are the textures.
struct Inputs {
    std::array<u32, 4> color, alpha;

    bool has(u32 code) const
    {
        // The color's third input, the factor c, has codes for a texture's alpha too: 8 for the
        // first texture and 9 for the second.
        const u32 alphaOfIt = code + 7;
        return std::count(color.begin(), color.end(), code) || std::count(alpha.begin(), alpha.end(), code) ||
               color[2] == alphaOfIt;
    }
};

}

static Inputs firstCycle(const Combiner& c)
{
    return {{c.w0 >> 20 & 15, c.w1 >> 28, c.w0 >> 15 & 31, c.w1 >> 15 & 7},
            {c.w0 >> 12 & 7, c.w1 >> 12 & 7, c.w0 >> 9 & 7, c.w1 >> 9 & 7}};
}

static Inputs secondCycle(const Combiner& c)
{
    return {{c.w0 >> 5 & 15, c.w1 >> 24 & 15, c.w0 & 31, c.w1 >> 6 & 7},
            {c.w1 >> 21 & 7, c.w1 >> 3 & 7, c.w1 >> 18 & 7, c.w1 & 7}};
}

bool combinerUsesTexel(const Combiner& combine, const OtherMode& mode, u32 texel, bool forceCycleTwo)
{
    const Inputs second = secondCycle(combine);
    switch (mode.cycle()) {
    case Cycle::Copy: return texel == 0;
    case Cycle::Fill: return false;
    // Without `forceCycleTwo` either texture code means texel 0, and texel 1 is unused.
    case Cycle::One: return forceCycleTwo ? second.has(texel + 1) : texel == 0 && (second.has(1) || second.has(2));
    case Cycle::Two: return firstCycle(combine).has(texel + 1) || second.has(2 - texel);  // there they have changed places
    }
    return false;
}

}
