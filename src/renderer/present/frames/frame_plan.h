#pragma once

#include <algorithm>
#include <chrono>
#include <cstdint>

namespace Vantor {

// Spreads the frames that a display shows over those that the game makes. Rates are in frames a second.
class FramePlan {
    u32 game = 0, display = 0;
    u64 owed = 0;  // in parts of a frame: one of the display's is `game` long, one of the game's `display`

public:
    // For each frame of the game: gives how many are shown of it. A display that fell behind gets one less.
    u32 begin(u32 gameRate, u32 displayRate, bool isBehind)
    {
        const bool isSpread = gameRate && displayRate > gameRate;
        if (!isSpread || gameRate != game || displayRate != display) owed = 0;
        game = isSpread ? gameRate : 1;
        display = isSpread ? displayRate : 1;
        owed += display;
        if (isBehind && owed >= 2 * game) owed -= game;
        return u32(owed / game);
    }

    // How far the next one lies between the game's frame before and this one.
    float takeFrame()
    {
        owed -= game;
        return std::clamp(1 - float(owed) / float(display), 0.0f, 1.0f);
    }

    // Between the frames that are shown. None when each of the game's is shown once, as it comes.
    std::chrono::nanoseconds interval() const
    {
        return display > game ? std::chrono::nanoseconds(std::chrono::seconds(1)) / display : std::chrono::nanoseconds(0);
    }
};

}
