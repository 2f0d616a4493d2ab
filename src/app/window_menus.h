// The interface in the program's window: the renderer draws it, and the main thread brings it the events.
#pragma once

#include "app/menus.h"
#include "renderer/present/overlay.h"
#include "ui/menus/user_interface.h"

namespace dravik {

class WindowMenus : public Menus, public Vantor::Overlay {
    zarnui::UserInterface interface;
    std::future<void> first_picture;  // until it is painted, the interface belongs to the thread that does that

public:
    WindowMenus(zarninput::Input& input, zarn::mods::ModContext& mods, const zarn::GameEntry& game);

    void serve_desktop();  // the main thread, in each round of its events
    base::Outcome save_open_page() { return interface.save_open_page(); }

    void queue_event(const SDL_Event& event) override { interface.queue_event(event); }
    void note_mouse_motion() override { interface.note_mouse_motion(); }
    bool should_show_cursor() override { return interface.should_show_cursor(); }
    bool open_quit_game_prompt() override;
    void drop_files(const std::vector<base::Path>& paths) override { interface.drop_files(paths); }

    void create(rhi::RenderDevice& device) override { interface.presenter.create(device); }
    void destroy() override;
    void draw(rhi::RenderCommandList& list, const rhi::RenderFramebuffer& target) override;
};

}
