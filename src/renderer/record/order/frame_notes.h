// What the port knows about a frame that its display lists don't say.
#pragma once

#include "renderer/record/textures/wanted_images.h"

#include <memory>
#include <optional>
#include <vector>

namespace Vantor {

using namespace guest;

// A part of the console's screen, in its pixels.
struct ScreenArea {
    s32 left, top, right, bottom;

    s32 middle() const { return (left + right) / 2; }

    // What a player reads at x holds to the left edge of his view, its middle or its right edge.
    s32 anchorOf(s32 x) const
    {
        const s32 third = right > left ? (x - left) * 3 / (right - left) : 0;
        return third <= 0 ? left : third == 1 ? middle() : right;
    }
};

struct FrameNotes {
    // What a window shows that is wider than the console's screen.
    enum class Sides : u8 {
        Open,      // more of the world. What lies flat stays in the middle
        Black,     // nothing
        Mirrored,  // the background goes on there
        Shared     // views beside each other widen
    };

    Sides sides = Sides::Open;
    bool fillsWindow = false;          // what is anchored to an edge goes all the way there, wherever the player wants the HUD
    s32 widened = 0;                   // of the screen, from the left, in pixels: what lies right of it keeps its width
    std::vector<ScreenArea> hud = {};  // the views, when what lies flat in them moves with them
    std::vector<ScreenArea> boxes = {};    // what is drawn into one of them stays in it
    s32 menuShift = 0;                     // to the left, in pixels, of what stands in the middle of the screen
    std::optional<ScreenArea> panel = {};  // the place that the views leave free, with a picture and what stands on it
    u32 lastPixels = 0;                    // what shows the picture at this physical address is drawn last; 0 for nothing
    std::shared_ptr<const WantedImages> wantedImages = nullptr;  // null when there are none
};

}
