// Carries what the game saves to the disk, on a thread of its own: a game thread never waits for a file.
#pragma once

#include "base/files.h"

#include <chrono>

namespace base {

// Soon writes what the function gives then, so several requests for a file may become one. When that fails, the player is
// told, and the next request or the program's end tries again. The program's end waits for the function, so no thread may end
// the program while it holds a lock that the function takes.
void save_later(const Path& path, std::function<std::string()> content);

// Waits until everything is on the disk, also what others write. False when it is not.
bool finish_saving(std::chrono::milliseconds limit);

}
