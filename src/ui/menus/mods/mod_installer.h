// Leads the player through the installation of files that were dropped on the window or chosen in a dialog.
#pragma once

#include "mods/installer.h"
#include "ui/menus/errand.h"
#include "ui/menus/mods/mod_library.h"
#include "ui/menus/prompt.h"

namespace zarnui {

class ModInstaller {
public:
    ModInstaller(ModLibrary& mods, Prompt& prompt, std::function<void()> open_mods_tab)
        : mods(mods), prompt(prompt), open_mods_tab(std::move(open_mods_tab))
    {}

    void drop_files(const std::vector<base::Path>& paths);  // from any thread; a running game ignores them
    void ask_for_files();
    void show_mods_folder();
    void update();  // once a frame

private:
    using Paths = std::vector<base::Path>;

    void stage(Paths paths);
    void review();
    void commit();
    void discard();

    ModLibrary& mods;
    Prompt& prompt;
    const std::function<void()> open_mods_tab;

    std::mutex mutex;
    Paths dropped;                        // they wait while others are being staged
    Errand<std::optional<Paths>> dialog;  // nothing on a PC without one
    Errand<bool> folder_view;             // whether the desktop could show the folder
    Errand<zarn::mods::ModInstallation> staging;
    zarn::mods::ModInstallation staged;
};

}
