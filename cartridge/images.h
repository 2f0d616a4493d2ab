// Files of images, which the game finds by their names.
#pragma once

#include "cartridge/data.h"

#include <map>
#include <string>

namespace cartridge {

// As the console's display processor numbers them.
enum class PixelFormat : u8 { Colour, Intensity = 4 };
enum class PixelSize : u8 { Bits4, Bits8, Bits16 };

struct Image {
    u16 width, height;
    PixelFormat format;
    PixelSize pixel_size;
    std::vector<u8> pixels;
};

File image_file(const std::map<std::string, Image>& images);

}
