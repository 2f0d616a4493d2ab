#include "app/window_menus.h"

#include "app/window.h"
#include "runtime/start.h"

namespace dravik {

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
    if (SDL_GetWindowFlags(window) & SDL_WINDOW_MINIMIZED) SDL_RestoreWindow(window);  // or nobody would see the question
    interface.ask_before_quitting();
    return true;
}

void WindowMenus::draw(rhi::RenderCommandList& list, const rhi::RenderFramebuffer& target)
{
    const auto [width, height] = target.size();
    interface.update({float(width), float(height)}, std::chrono::steady_clock::now());
    interface.presenter.draw(list, target);
}

}
