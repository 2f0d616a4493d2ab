// Queues, threads and timers belong to the machine wherever the game puts them, so no rewind may take them back.
#pragma once

#include "guest/memory.h"

namespace miravon {

void keep_live(guest::Ptr<void> record, u32 size);  // as if it were declared Live

}
