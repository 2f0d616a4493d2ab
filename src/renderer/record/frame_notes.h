// What the port knows about a frame that its display lists don't say.
#pragma once

#include "renderer/record/wanted_images.h"

#include <memory>

namespace Vantor {

struct FrameNotes {
    bool fillsWindow = false;  // what is anchored to an edge goes all the way there, whatever the player has chosen
    u32 lastPixels = 0;        // what shows the picture at this physical address is drawn last; 0 for nothing
    std::shared_ptr<const WantedImages> wantedImages;  // null when there are none
};

}
