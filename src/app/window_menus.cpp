#include "app/window_menus.h"

#include "app/window.h"
#include "runtime/start.h"
#include "ui/dialogs/file_dialog.h"

namespace dravik {

// Drawing the artwork takes about as long as starting the renderer, so both are done side by side.
WindowMenus::WindowMenus(zarninput::Input& input, zarn::mods::ModContext& mods, const zarn::GameEntry& game)
    : interface(input, mods, game)
{
    zarnui::own_file_dialogs(window);
    int width = 0, height = 0;
    SDL_GetWindowSizeInPixels(window, &width, &height);
    first_picture = std::async(std::launch::async, [this, size = zarnui::Point{float(width), float(height)}] {
        interface.update(size, std::chrono::steady_clock::now());
    });
}

void WindowMenus::serve_desktop()
{
    int width = 0;
    SDL_GetWindowSize(window, &width, nullptr);
    interface.window_width = width;
    interface.presenter.serve_desktop();
}

bool WindowMenus::open_quit_game_prompt()
{
    if (!zarn::is_game_started()) return false;
    // Or nobody would see the question.
    if (SDL_GetWindowFlags(window) & SDL_WINDOW_MINIMIZED) bring_back_window();
    SDL_RaiseWindow(window);
    interface.ask_before_quitting();
    return true;
}

void WindowMenus::destroy()
{
    first_picture.wait();
    interface.presenter.destroy();
}

void WindowMenus::draw(rhi::RenderCommandList& list, const rhi::RenderFramebuffer& target)
{
    first_picture.wait();
    const auto [width, height] = target.size();
    interface.update({float(width), float(height)}, std::chrono::steady_clock::now());
    interface.presenter.draw(list, target);
}

}
