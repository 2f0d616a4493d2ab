#include "renderer/tools/inspector/view/overlay_input.h"

#include <SDL_clipboard.h>
#include <SDL_keyboard.h>
#include <SDL_mouse.h>
#include <algorithm>
#include <utility>

namespace Vantor {

// Such things of the desktop belong to its thread.
void OverlayInput::serveDesktop()
{
    if (wantsText && !SDL_IsTextInputActive()) {
        SDL_StartTextInput();
        hasStartedText = true;
    } else if (!wantsText && std::exchange(hasStartedText, false)) {
        SDL_StopTextInput();
    }
    copied.change([](std::optional<std::string>& text) {
        if (text) SDL_SetClipboardText(text->c_str());
        text.reset();
    });
    hidesCursor = SDL_ShowCursor(SDL_QUERY) == SDL_DISABLE;
}

// Who has seen a key or button go down sees it go up, too.
bool OverlayInput::take(const SDL_Event& event)
{
    const bool isInput = event.type >= SDL_KEYDOWN && event.type <= SDL_MOUSEWHEEL;
    if (!isInput) return false;  // the rest may come on any thread
    serveDesktop();
    int width = 0;
    SDL_GetWindowSize(SDL_GetWindowFromID(event.window.windowID), &width, nullptr);
    windowWidth = width;
    switch (event.type) {
    case SDL_MOUSEMOTION:
    case SDL_MOUSEWHEEL:
    case SDL_MOUSEBUTTONDOWN: events.push(event); return wantsMouse;
    case SDL_KEYDOWN: events.push(event); return wantsKeyboard;
    case SDL_TEXTINPUT: events.push(event); return wantsText;
    case SDL_MOUSEBUTTONUP:
    case SDL_KEYUP: events.push(event); return false;
    default: return false;
    }
}

void OverlayInput::leave()
{
    wantsMouse = wantsKeyboard = wantsText = false;
    serveDesktop();
}

constexpr std::pair<ImGuiKey, SDL_Scancode> keys[] = {
    {ImGuiKey_Tab, SDL_SCANCODE_TAB},
    {ImGuiKey_LeftArrow, SDL_SCANCODE_LEFT},
    {ImGuiKey_RightArrow, SDL_SCANCODE_RIGHT},
    {ImGuiKey_UpArrow, SDL_SCANCODE_UP},
    {ImGuiKey_DownArrow, SDL_SCANCODE_DOWN},
    {ImGuiKey_PageUp, SDL_SCANCODE_PAGEUP},
    {ImGuiKey_PageDown, SDL_SCANCODE_PAGEDOWN},
    {ImGuiKey_Home, SDL_SCANCODE_HOME},
    {ImGuiKey_End, SDL_SCANCODE_END},
    {ImGuiKey_Delete, SDL_SCANCODE_DELETE},
    {ImGuiKey_Backspace, SDL_SCANCODE_BACKSPACE},
    {ImGuiKey_Space, SDL_SCANCODE_SPACE},
    {ImGuiKey_Enter, SDL_SCANCODE_RETURN},
    {ImGuiKey_Escape, SDL_SCANCODE_ESCAPE},
    {ImGuiKey_KeypadEnter, SDL_SCANCODE_KP_ENTER},
    {ImGuiKey_F4, SDL_SCANCODE_F4},
    {ImGuiKey_A, SDL_SCANCODE_A},
    {ImGuiKey_C, SDL_SCANCODE_C},
    {ImGuiKey_V, SDL_SCANCODE_V},
    {ImGuiKey_X, SDL_SCANCODE_X},
    {ImGuiKey_Y, SDL_SCANCODE_Y},
    {ImGuiKey_Z, SDL_SCANCODE_Z},
};

static void tell(ImGuiIO& io, const SDL_Keysym& pressed, bool isDown)
{
    const auto key = std::ranges::find(keys, pressed.scancode, &std::pair<ImGuiKey, SDL_Scancode>::second);
#if IMGUI_VERSION_NUM < 18700
    io.KeyCtrl = pressed.mod & KMOD_CTRL;
    io.KeyShift = pressed.mod & KMOD_SHIFT;
    io.KeyAlt = pressed.mod & KMOD_ALT;
    if (key != std::end(keys)) io.KeysDown[key->first] = isDown;
#else
    io.AddKeyEvent(ImGuiMod_Ctrl, pressed.mod & KMOD_CTRL);
    io.AddKeyEvent(ImGuiMod_Shift, pressed.mod & KMOD_SHIFT);
    io.AddKeyEvent(ImGuiMod_Alt, pressed.mod & KMOD_ALT);
    if (key != std::end(keys)) io.AddKeyEvent(key->first, isDown);
#endif
}

void OverlayInput::connect(ImGuiIO& io)
{
#if IMGUI_VERSION_NUM < 18700
    for (int key = 0; key < ImGuiKey_COUNT; ++key) io.KeyMap[key] = key;
#endif
    io.ClipboardUserData = this;
    io.SetClipboardTextFn = [](void* self, const char* text) {
        auto& input = *static_cast<OverlayInput*>(self);
        input.clipboard = text;
        input.copied.set(input.clipboard);
    };
    io.GetClipboardTextFn = [](void* self) { return static_cast<OverlayInput*>(self)->clipboard.c_str(); };
    while (events.try_pop()) {}
    next.reset();
    isHeld = {};
}

// False when the button or key has changed in this frame already.
static bool press(bool& state, bool& hasChanged, bool isDown)
{
    if (state == isDown) return true;
    if (std::exchange(hasChanged, true)) return false;
    state = isDown;
    return true;
}

bool OverlayInput::apply(const SDL_Event& event, float pixelsPerPoint, ImGuiIO& io, bool& hasChanged)
{
    constexpr int buttons[] = {ImGuiMouseButton_Left, ImGuiMouseButton_Middle, ImGuiMouseButton_Right};
    switch (event.type) {
    case SDL_MOUSEMOTION:
        if (hasChanged) return false;  // a click stays where it was
        io.MousePos = {float(event.motion.x) * pixelsPerPoint, float(event.motion.y) * pixelsPerPoint};
        return true;
    case SDL_MOUSEWHEEL:
        io.MouseWheel += event.wheel.preciseY;
        io.MouseWheelH += event.wheel.preciseX;
        return true;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
        if (event.button.button < SDL_BUTTON_LEFT || event.button.button > SDL_BUTTON_RIGHT) return true;
        if (!press(io.MouseDown[buttons[event.button.button - 1]], hasChanged, event.type == SDL_MOUSEBUTTONDOWN)) return false;
        io.MousePos = {float(event.button.x) * pixelsPerPoint, float(event.button.y) * pixelsPerPoint};
        return true;
    case SDL_TEXTINPUT: io.AddInputCharactersUTF8(event.text.text); return true;
    default:
        if (!press(isHeld[event.key.keysym.scancode], hasChanged, event.type == SDL_KEYDOWN)) return false;
        tell(io, event.key.keysym, event.type == SDL_KEYDOWN);
        return true;
    }
}

void OverlayInput::feed(ImGuiIO& io)
{
    io.MouseDrawCursor = hidesCursor;
    const float pixelsPerPoint = windowWidth > 0 ? io.DisplaySize.x / float(windowWidth) : 1;
    io.FontGlobalScale = pixelsPerPoint;
    bool hasChanged = false;
    do {
        if (next && !apply(*next, pixelsPerPoint, io, hasChanged)) return;
        next = events.try_pop();
    } while (next);
}

void OverlayInput::noteWishes(const ImGuiIO& io)
{
    wantsMouse = io.WantCaptureMouse;
    wantsKeyboard = io.WantCaptureKeyboard;
    wantsText = io.WantTextInput;
}

}
