// All of the program's screens, and their frame. Other threads only leave notes for the one that draws, and never wait for it.
#pragma once

#include "ui/exports/mod_interface.h"
#include "ui/menus/launcher.h"
#include "ui/menus/menu_keys.h"

namespace zarnui {

class UserInterface {
public:
    UserInterface(zarninput::Input& input, zarn::mods::ModContext& mod_manager, const zarn::GameEntry& game);
    ~UserInterface();

    // For the thread that draws.
    void update(Point window_size, MenuKeys::Time now);
    Presenter presenter{"InterVariable.ttf"};

    // For the main thread.
    void queue_event(const SDL_Event& event);
    void note_mouse_motion() { last_mouse_motion = std::chrono::steady_clock::now(); }
    bool should_show_cursor() const;
    void drop_files(const std::vector<base::Path>& paths) { installer.drop_files(paths); }
    void ask_before_quitting() { is_quit_requested = true; }
    base::Outcome save_open_page() { return settings.open_page.save(); }
    std::atomic<int> window_width = 0;  // in the points of the mouse's events

private:
    void interrupt();
    void open_quit_game_prompt();
    void open_mods_tab();

    Screens screens;
    Prompt prompt{screens};
    ModInterface mod_interface{presenter.images()};
    ModLibrary mods;
    ModInstaller installer{mods, prompt, [this] { open_mods_tab(); }};
    ConfigModal settings{screens, prompt, mods, installer};
    Launcher launcher;
    MenuKeys keys{screens, presenter, [this] { settings.open_modal(); }};

    std::mutex events_mutex;
    std::vector<SDL_Event> queued_events;
    bool is_toggle_queued = false;
    std::atomic<bool> is_quit_requested = false;
    std::atomic<bool> mouse_in_use = true;  // until something else has been
    MenuKeys::Time last_mouse_motion;
};

}
