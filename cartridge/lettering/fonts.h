// The game's sixteen fonts: words and large numbers with a dark rim, and times and speeds as a display shows them.
#pragma once

#include "cartridge/lettering/shapes.h"

#include <map>

namespace cartridge {

constexpr Display large_display{10, 17, 3}, middle_display{6, 10, 2}, small_display{4, 7, 1};  // fonts 4, 1 and 2

using Letters = std::map<char, Image>;  // of one height

struct Lettering {
    Letters letters{};
    s32 space, letter_spacing;
    s32 line_gap = 0, line_spacing = 0;
    std::function<Letters()> finer{};  // the same with finer texels
};
const Lettering& lettering_of(s32 font);

}
