// Translated code may wait in a loop for a device or for another thread, without any call. On the console an interrupt lets the
// others in; here, once it has run for some milliseconds, it makes the call that it lacks.
#pragma once

#include "guest/interruption.h"

namespace miravon {

using namespace guest;

// For translated code that has found the flag set.
void interrupt_thread();

// The same for a mod's. Whoever wrote it knew that no other thread runs until it makes a call, so it has a second before it
// counts as hanging.
void interrupt_mod();

// Puts what the devices have sent into the queues, without waiting.
void deliver_external_messages();

}
