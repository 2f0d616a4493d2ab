// The renderer's view of the program's window.
#pragma once

#include "base/numbers.h"

#include <atomic>
#include <cstdint>
#include <functional>
#include <variant>

#include <SDL.h>

namespace Vantor {

// Pictures per second as displays tell them: some say 59 for 59.94.
constexpr u32 roundRefreshRate(u32 rate) { return rate % 10 == 9 ? rate + 1 : rate; }

// The program's window; none, and pictures are only drawn; or one of the renderer's own, for who uses it without the game.
struct OwnWindow {};
using WindowChoice = std::variant<SDL_Window*, OwnWindow>;

class ApplicationWindow {
public:
    // Sees every event before the program does. True: the program doesn't get it. It runs on the thread of the events.
    using Listener = std::function<bool(const SDL_Event& event)>;

    explicit ApplicationWindow(const WindowChoice& choice, Listener listener = {});
    ~ApplicationWindow();
    ApplicationWindow(const ApplicationWindow&) = delete;

    bool isMissing() const { return isOwn && !window; }  // it could not be opened
    SDL_Window* handle() const { return window; }
    u32 refreshRate() const { return rate; }  // of the display that the window is on; 0 when it isn't known
    bool isHidden() const { return hidden; }  // or minimised
    void setFullScreen(bool on);              // on the thread of the events

    // Whether the window has another size, or came to light, since it was last asked for: then it needs its picture again.
    bool takeExposure() { return isExposed.exchange(false); }

private:
    static int filterEvent(void* self, SDL_Event* event);
    static int watchEvent(void* self, SDL_Event* event);
    void detectRefreshRate();

    const bool isOwn;
    SDL_Window* const window;
    const Listener listener;
    std::atomic<u32> rate = 0;
    std::atomic<bool> isExposed = false, hidden = false;
    SDL_EventFilter previousFilter = nullptr;
    void* previousData = nullptr;
};

}
