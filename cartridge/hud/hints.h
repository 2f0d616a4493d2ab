// What the game tells while it drives by itself.
#pragma once

#include <vector>

namespace cartridge {

struct Hint {
    const char* title;
    std::vector<const char*> lines;
};
extern const std::vector<Hint> hints;

}
