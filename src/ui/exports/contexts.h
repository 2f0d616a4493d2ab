// How mods open contexts: for as long as they like, and on the game's threads, of which only one runs at a time. Whatever they do
// wrong ends the program.
#pragma once

#include "ui/elements/context.h"

#include <source_location>

namespace zarnui {

[[noreturn]] void context_error(std::string_view message, std::source_location place = std::source_location::current());

void require_none_open();
void open_context(ContextId context);  // while another thread has it open, that one goes on
void close_context(ContextId context);
void require_open(ContextId context);  // to create something in it

}
