// The file by which the game finds what is solid.
#pragma once

#include "cartridge/data.h"
#include "cartridge/tracks/faces.h"

namespace cartridge {

File collision_file(const std::vector<Face>& faces);

}
