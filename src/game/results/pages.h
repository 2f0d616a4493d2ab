// The element that draws whichever page of the results is shown.
#pragma once

#include "game/text/elements.h"

namespace game {

extern Routine<UpdateElement> draw_results_page;

}
