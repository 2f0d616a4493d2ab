// Where the game holds back what it could do: saving ghosts, races of four, the position in a wreck, the large map.
#pragma once

namespace dravik {

void lift_race_limits();  // each while its option says so

}
