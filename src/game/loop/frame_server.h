// What the main thread does once all other threads run: it lets frames begin, and has them drawn.
#pragma once

#include "guest/routine.h"

namespace game {

[[noreturn]] void serve_frames();

}
