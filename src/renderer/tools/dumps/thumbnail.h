#pragma once

#include "renderer/present/frames/frame_watcher.h"

namespace Vantor {

// A picture that is at most 640 pixels wide, with red, green and blue of each.
struct Thumbnail {
    u32 width, height;
    std::vector<u8> pixels;
};
Thumbnail shrink(const ShownPixels& picture);

}
