// Opens contexts on the game's threads. Only one of those runs at a time, so whoever waits must let the holder go on.
#pragma once

#include "ui/elements/context.h"

namespace zarnui {

void open_context(ContextId context);  // with none open

}
