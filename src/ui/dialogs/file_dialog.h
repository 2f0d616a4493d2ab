// The desktop's dialog in which the player chooses files, and its window that shows a folder.
#pragma once

#include "base/files.h"

#include <vector>

#include <SDL_video.h>

namespace zarnui {

// Once, before anybody asks: the dialogs stay above this window.
void own_file_dialogs(SDL_Window* window);

enum class FileChoice { One, Several };

// Waits for the player. Nothing comes back from a dialog that was closed, or from a PC that has none.
std::vector<base::Path> ask_desktop_for_files(FileChoice choice);

bool desktop_has_file_dialog();

// Waits for the desktop, which may be as long as the window is open. False when it has no such window.
bool show_folder(const base::Path& folder);

// What the program calls. Tests choose for the player.
inline std::vector<base::Path> (*open_file_dialog)(FileChoice choice) = ask_desktop_for_files;
inline bool can_open_file_dialog() { return open_file_dialog != ask_desktop_for_files || desktop_has_file_dialog(); }

}
