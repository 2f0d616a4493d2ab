// The game that this program is for.
#pragma once

#include "runtime/games.h"

namespace dravik {

extern const zarn::GameEntry game_entry;

}
