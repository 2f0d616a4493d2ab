// The mouse and the keyboard on their way from the window to Dear ImGui, which lives on another thread.
#pragma once

#include "base/mailbox.h"
#include "renderer/present/shared.h"

#include <array>
#include <imgui.h>
#include <string>

#include <SDL_events.h>

namespace Vantor {

#if IMGUI_VERSION_NUM < 18700  // it knew few keys yet
inline constexpr auto ImGuiKey_F4 = ImGuiKey(ImGuiKey_COUNT), ImGuiKey_KeypadEnter = ImGuiKey(ImGuiKey_KeyPadEnter);
#endif

class OverlayInput {
public:
    // On the thread of the events. True: the inspector keeps the event for itself.
    bool take(const SDL_Event& event);
    void leave();  // it is closed

    // On the thread of its windows. What is pressed and released at once takes two frames, or nobody would see it.
    void connect(ImGuiIO& io);
    void feed(ImGuiIO& io);
    void noteWishes(const ImGuiIO& io);  // after each frame

private:
    void serveDesktop();
    bool apply(const SDL_Event& event, float pixelsPerPoint, ImGuiIO& io, bool& hasChanged);

    base::Mailbox<SDL_Event> events;
    std::optional<SDL_Event> next;
    std::array<bool, SDL_NUM_SCANCODES> isHeld{};
    std::atomic<bool> wantsMouse = false, wantsKeyboard = false, wantsText = false, hidesCursor = false;
    std::atomic<int> windowWidth = 0;  // in the points of the mouse's events
    bool hasStartedText = false;
    Shared<std::optional<std::string>> copied;  // for the desktop's clipboard
    std::string clipboard;
};

}
