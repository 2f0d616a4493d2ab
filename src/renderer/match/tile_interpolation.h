// Follows a texture that scrolls by the corners of its tile.
#pragma once

#include "renderer/shaders/parts/records.h"

namespace Vantor {

class TileInterpolation {
public:
    // Goes on from what it knows of the previous tile. Gives whether there is a way between the two.
    bool follow(const RDPTile& previous, const RDPTile& current);
    void interpolate(RDPTile& tile, f32 weight) const;

private:
    // One coordinate of one corner, in quarter texels.
    struct Coordinate {
        f32 start = 0, end = 0;  // of its way in this frame
        f32 delta = 0;           // the step that it is taken to make

        // What scrolls slowly stands still in some frames. It is shown at an even speed, a little behind.
        f32 historySum = 0, historyMax = 0, correction = 0;
        u16 historyCount = 0, historyBits = 0;  // frames, and in which of them it moved

        void estimateStep(f32 previous, f32 current, s32 mask, bool wraps);
        void remember(f32 step);
        bool isSteady() const;
        Float2 smooth(f32 step);  // how far start and end lie behind the tile
    };
    using Axis = std::array<Coordinate, 2>;  // the upper left corner, and the lower right one

    static void follow(Axis& axis, const Float2& previous, const Float2& current, s32 mask, bool wraps);

    Axis s, t;
};

// Whether two corners go on as they went. One of them may stand still.
bool tileDeltasAgree(const Float2& deltas, const Float2& lastDeltas);

}
