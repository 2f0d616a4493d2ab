// Translated code may wait in a loop for a device or for another thread, without any call. On the console an interrupt lets the
// others in; here, once it has run for some milliseconds, it makes the call that it lacks.
#pragma once

#include "guest/interruption.h"

namespace miravon {

using namespace guest;

// For translated code that has found the flag set.
void interrupt_thread();

// Puts what the devices have sent into the queues, without waiting.
void deliver_external_messages();

}
