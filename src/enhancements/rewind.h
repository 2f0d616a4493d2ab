// A race in one view runs backwards while a button is held, for up to a minute, and goes on from where it is let go.
#pragma once

#include <cstddef>
#include <functional>

namespace dravik {

constexpr int longest_rewind = 3600;  // in ticks
constexpr std::size_t most_rewind_bytes = 128'000'000;

// While the option is on. The game's frame thread asks for the button.
void offer_rewind(std::function<bool()> is_held);

}
