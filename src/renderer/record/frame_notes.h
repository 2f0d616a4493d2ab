// What the port knows about a frame that its display lists don't say.
#pragma once

namespace Vantor {

struct FrameNotes {
    bool fillsWindow = false;  // what is anchored to an edge goes all the way there, whatever the player has chosen
};

}
