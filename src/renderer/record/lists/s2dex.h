// The microcode for sprites: backgrounds, which it cuts into strips that fit texture memory, and the textures of sprites.
#pragma once

#include "renderer/record/lists/gbi.h"

namespace Vantor {

// Which textures are loaded already, as the game numbers them.
struct ObjectTextures {
    std::array<u32, 4> status{};
    std::array<u32, 64> record{};  // the last one; a command may replace only its start
};

void loadObjectTexture(Machine& machine, Cursor& cursor);
void drawBackgroundCopy(Machine& machine, Cursor& cursor);
void drawBackground1Cycle(Machine& machine, Cursor& cursor);

}
