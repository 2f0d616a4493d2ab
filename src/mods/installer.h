// Puts packages, texture packs and zip files of them into the folder of mods, in two steps: nothing there changes until the
// player has agreed.
#pragma once

#include "mods/mod_context.h"

namespace zarn::mods {

struct ModInstallEntry {
    std::string mod_id, display_name;
    base::Version mod_version;
    base::Path mod_path;                       // where it will lie
    std::vector<base::Path> additional_files;  // the libraries that came in its zip file
    std::vector<ModDetails> replaced;          // mods with its id or in its place
    bool needs_overwrite = false;
};

struct ModInstallation {
    std::vector<std::string> errors;  // for the player
    std::vector<ModInstallEntry> entries;
};

// Writes each file beside its place. One of the two functions below must follow, before the next installation.
ModInstallation install_mods(const ModContext& installed, const std::vector<base::Path>& paths);

// Gives a text for each file that can't be put in its place. A scan of the mods must follow.
[[nodiscard]] std::vector<std::string> commit_staged_installation(const ModInstallation& installation);
void discard_staged_installation(const ModInstallation& installation);

}
