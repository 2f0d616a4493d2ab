// Describes the flat elements that screens are made of.
#pragma once

#include "cartridge/data.h"
#include "game/text/elements.h"

namespace cartridge {

using game::ElementDescriptor;

// At the screen's corner, opaque, with the size of its image and all of it shown.
inline ElementDescriptor& describe(ElementDescriptor& descriptor, Ptr<u8> image, Ptr<game::UpdateElement> callback,
                                   s32 detail = 0)
{
    descriptor.image_name = image;
    descriptor.width = descriptor.height = -1;
    descriptor.top = descriptor.bottom = descriptor.left = descriptor.right = -1;
    descriptor.alpha = 255;
    descriptor.callback = callback;
    descriptor.detail = detail;
    return descriptor;
}

}
