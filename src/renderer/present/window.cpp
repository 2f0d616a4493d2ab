#include "renderer/present/window.h"

#include <utility>

namespace Vantor {

ApplicationWindow::ApplicationWindow(SDL_Window* window, Listener listener) : window(window), listener(std::move(listener))
{
    detectRefreshRate();
    SDL_GetEventFilter(&previousFilter, &previousData);
    SDL_SetEventFilter(filterEvent, this);
}

ApplicationWindow::~ApplicationWindow() { SDL_SetEventFilter(previousFilter, previousData); }

void ApplicationWindow::detectRefreshRate()
{
    SDL_DisplayMode mode;
    if (SDL_GetCurrentDisplayMode(SDL_GetWindowDisplayIndex(window), &mode) == 0 && mode.refresh_rate > 0)
        rate = roundRefreshRate(uint32_t(mode.refresh_rate));
}

int ApplicationWindow::filterEvent(void* self, SDL_Event* event)
{
    ApplicationWindow& window = *static_cast<ApplicationWindow*>(self);
    const auto happens = [event](SDL_WindowEventID what) {
        return event->type == SDL_WINDOWEVENT && event->window.event == what;
    };
    const bool hasNewSize = happens(SDL_WINDOWEVENT_SIZE_CHANGED);
    if (hasNewSize || happens(SDL_WINDOWEVENT_EXPOSED)) window.isExposed = true;
    const bool mayHaveMoved = hasNewSize || happens(SDL_WINDOWEVENT_MOVED) || happens(SDL_WINDOWEVENT_DISPLAY_CHANGED);
    if (mayHaveMoved || event->type == SDL_DISPLAYEVENT) window.detectRefreshRate();
    if (window.listener && window.listener(*event)) return 0;
    return window.previousFilter ? window.previousFilter(window.previousData, event) : 1;
}

}
