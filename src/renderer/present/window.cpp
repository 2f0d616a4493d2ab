#include "renderer/present/window.h"

#include "base/log.h"

#include <utility>
#include <vector>

namespace Vantor {

// SDL throws the events that are waiting away when it gets a filter.
static void setFilterKeepingEvents(SDL_EventFilter filter, void* data)
{
    std::vector<SDL_Event> waiting;
    for (SDL_Event event; SDL_PeepEvents(&event, 1, SDL_GETEVENT, SDL_FIRSTEVENT, SDL_LASTEVENT) == 1;)
        waiting.push_back(event);
    SDL_SetEventFilter(filter, data);
    if (!waiting.empty()) SDL_PeepEvents(waiting.data(), int(waiting.size()), SDL_ADDEVENT, 0, 0);
}

static SDL_Window* openWindow()
{
    constexpr int width = 1280, height = 720;
    SDL_Window* const window = SDL_CreateWindow("Vantor", SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, width, height,
                                                SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI | SDL_WINDOW_VULKAN);
    if (!window) base::log("Vantor: no window can be opened: %s", SDL_GetError());
    return window;
}

ApplicationWindow::ApplicationWindow(const WindowChoice& choice, Listener given)
    : isOwn(std::holds_alternative<OwnWindow>(choice)),
      window(isOwn ? openWindow() : std::get<SDL_Window*>(choice)),
      listener(std::move(given))
{
    if (!window) return;
    hidden = SDL_GetWindowFlags(window) & (SDL_WINDOW_HIDDEN | SDL_WINDOW_MINIMIZED);
    detectRefreshRate();
    SDL_AddEventWatch(watchEvent, this);
    if (!listener) return;
    SDL_GetEventFilter(&previousFilter, &previousData);
    setFilterKeepingEvents(filterEvent, this);
}

ApplicationWindow::~ApplicationWindow()
{
    if (!window) return;
    SDL_DelEventWatch(watchEvent, this);
    if (listener) setFilterKeepingEvents(previousFilter, previousData);
    if (isOwn) SDL_DestroyWindow(window);
}

void ApplicationWindow::setFullScreen(bool on) { SDL_SetWindowFullscreen(window, on ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0); }

void ApplicationWindow::detectRefreshRate()
{
    SDL_DisplayMode mode;
    if (SDL_GetCurrentDisplayMode(SDL_GetWindowDisplayIndex(window), &mode) == 0 && mode.refresh_rate > 0)
        rate = roundRefreshRate(u32(mode.refresh_rate));
}

int ApplicationWindow::watchEvent(void* self, SDL_Event* event)
{
    ApplicationWindow& watched = *static_cast<ApplicationWindow*>(self);
    if (event->type == SDL_DISPLAYEVENT) watched.detectRefreshRate();
    if (event->type != SDL_WINDOWEVENT || event->window.windowID != SDL_GetWindowID(watched.window)) return 0;
    switch (event->window.event) {
    case SDL_WINDOWEVENT_HIDDEN:
    case SDL_WINDOWEVENT_MINIMIZED: watched.hidden = true; break;
    case SDL_WINDOWEVENT_SHOWN:
    case SDL_WINDOWEVENT_RESTORED:
    case SDL_WINDOWEVENT_MAXIMIZED:
    case SDL_WINDOWEVENT_FOCUS_GAINED:  // some window systems tell no more of a window that comes back
    case SDL_WINDOWEVENT_EXPOSED:
        watched.hidden = false;
        watched.isExposed = true;
        break;
    case SDL_WINDOWEVENT_SIZE_CHANGED: watched.isExposed = true; [[fallthrough]];
    case SDL_WINDOWEVENT_MOVED:
    case SDL_WINDOWEVENT_DISPLAY_CHANGED: watched.detectRefreshRate();
    }
    return 0;
}

int ApplicationWindow::filterEvent(void* self, SDL_Event* event)
{
    const ApplicationWindow& window = *static_cast<ApplicationWindow*>(self);
    if (window.listener(*event)) return 0;
    return window.previousFilter ? window.previousFilter(window.previousData, event) : 1;
}

}
