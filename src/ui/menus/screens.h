// Which screens are shown, and what they all look at. It belongs to the thread that draws.
#pragma once

#include "input/input.h"
#include "ui/elements/events.h"

namespace zarnui {

class Screens {
public:
    explicit Screens(zarninput::Input& input) : input(input) {}

    zarninput::Input& input;
    zarninput::Controls controls;  // as of this frame
    bool mouse_active = false;     // then nothing is given the focus
    bool controller_active = false;
    SDL_JoystickID last_controller = -1;

    void show_context(ContextId context);
    void hide_context(ContextId context);
    bool is_context_shown(ContextId context) const { return std::ranges::find(stack, context) != stack.end(); }
    const std::vector<ContextId>& shown() const { return stack; }  // the lowest first
    ContextId top() const { return stack.empty() ? ContextId{} : stack.back(); }

    // Hands the focus to a screen that has come to the top. It is done between events, whose handlers show and hide screens.
    void settle();
    void restore_focus() const;  // unless the topmost has it already
    void enter_mouse_mode();

    void change_controls(const std::function<void(zarninput::Controls&)>& change);
    const zarninput::InputProfile& menu_profile(zarninput::InputDevice device) const;

private:
    std::vector<ContextId> stack;
    ContextId settled;
    bool has_changed = false;
};

zarninput::GameInput get_menu_action_input(MenuAction action);

}
