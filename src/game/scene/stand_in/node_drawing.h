// The nodes of one view.
#pragma once

#include "game/scene/stand_in/canvas.h"

namespace game {

void draw_sky(Canvas& canvas);    // without depth or fog
void draw_nodes(Canvas& canvas);  // all others, in the order of their tree

}
