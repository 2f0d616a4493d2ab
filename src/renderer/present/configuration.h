// Everything that can be set about the renderer. Only the player's part of it is stored.
#pragma once

#include "renderer/present/user_configuration.h"

namespace Vantor {

enum class PresentationMode {
    Console,        // at the retrace, what the video interface shows
    SkipBuffering,  // at the retrace, the newest picture that it will show
    PresentEarly,   // that picture as soon as it is drawn
};

struct Configuration {
    UserConfiguration user = {};
    EmulatorConfiguration emulator = {};
    EnhancementConfiguration enhancement = {};
    PresentationMode presentationMode = PresentationMode::SkipBuffering;
    bool removeBlackBorders = true;  // else the picture is a part of the console's whole screen
    u32 presentRateCap = 0;          // frames a second, whatever the player has chosen; 0 for no limit

    // The keys of the developer mode.
    bool ubershadersOnly = false;     // no state gets a shader of its own
    bool ubershadersVisible = false;  // what has none stands out
    bool presentFromRam = false;      // the screen shows what the console's memory holds
    bool ignoresPacks = false;        // the game's own textures are drawn
};

}
