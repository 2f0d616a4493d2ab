#pragma once

#include "rhi/device.h"

namespace Vantor {

// What is drawn over the game's picture.
class Overlay {
public:
    virtual ~Overlay() = default;

    // For each GPU that the program uses, one after the other. Nothing of one may be left after `destroy`.
    virtual void create(rhi::RenderDevice& device) = 0;
    virtual void destroy() = 0;

    // On the thread that shows pictures, for each of them.
    virtual void draw(rhi::RenderCommandList& list, const rhi::RenderFramebuffer& window) = 0;
};

}
