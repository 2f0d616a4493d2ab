// Where the program and its player keep their files.
#pragma once

#include "base/files.h"

namespace base {

inline constexpr char program_name[] = "Dravik: Zarned";

// Cartridges, settings, saves and mods. Set once, when the program starts.
inline Path data_folder;

// The player's own folder for this program, or the working folder if a "portable.txt" lies there.
Path default_data_folder();

// Until the process ends no other one can claim the folder. False when one has: both would write over what the other saves.
bool claim_folder(const Path& folder);

// Where the player's programs keep their data.
Path shared_data_folder();

Path program_folder();

// One of the program's own files: that of the working folder if there is one, else that beside the program.
Path program_file(const Path& name);

// One of the desktop's folders, like "DOWNLOAD". Nothing when the player has none.
std::optional<Path> user_folder(std::string_view kind);

}
