// Files of models, images and palettes, which the game finds by their names of at most 15 characters.
#pragma once

#include "cartridge/models/mesh.h"

#include <map>
#include <string>

namespace cartridge {

// What is drawn of a model with one image. Its corners lie within 2047 units of its origin, in steps of a 16th.
struct Detail {
    Mesh mesh;
    std::string image{};  // of the same file; it multiplies the corners' colours
    f32 distance = 0;     // up to which it is drawn; 0 for any
    bool see_through = false;
    bool lettering = false;  // its image can be read in a mirrored world too
    bool lit = false;        // by its node's light: it holds normals in place of colours
};
using Model = std::vector<Detail>;  // at most four, the finest first

struct ModelFile {
    std::map<std::string, Model> models{};
    std::map<std::string, Image> images{};
    std::map<std::string, std::array<Colour, 256>> palettes{};

    File write() const;
};

inline void put_resource(u32 number, const ModelFile& file) { put_resource(number, file.write(), Bank::Models); }

}
