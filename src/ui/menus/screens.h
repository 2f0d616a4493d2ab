// Which screens are shown, and what they all look at. It belongs to the thread that draws.
#pragma once

#include "input/input.h"
#include "ui/elements/events.h"

namespace zarnui {

// Who was used last, and moves the choice now.
enum class Leader { Nobody, Keyboard, Controller, Mouse };

class Screens {
public:
    explicit Screens(zarninput::Input& input) : input(input) {}

    zarninput::Input& input;
    zarninput::Controls controls;    // as of this frame
    Leader leader = Leader::Nobody;  // while it is the mouse, nothing is given the focus
    SDL_JoystickID last_controller = -1;

    // Its keys are named below it and must do what they say, so it shows the focus from the start, also to the mouse.
    ContextId question;

    void show_context(ContextId context);
    void hide_context(ContextId context);
    void hide_all_contexts();
    bool is_context_shown(ContextId context) const { return std::ranges::find(stack, context) != stack.end(); }
    const std::vector<ContextId>& shown() const { return stack; }  // the lowest first

    // Those of mods lie beneath the program's own, and take only the input that they ask for. A game's thread may have one open
    // for as long as it likes, so nobody waits for them.
    std::vector<ContextId> of_mods;
    ContextId top() const { return topmost(&ContextId::captures_input); }
    ContextId top_for_mouse() const { return topmost(&ContextId::captures_mouse); }

    // Gives keys and controllers a focus on the topmost screen, wherever they have lost it. It is done between events, whose
    // handlers show and hide screens, and in each frame, since mods turn pages at any time.
    void settle();
    void enter_mouse_mode();
    void follow_mouse() const;  // once a frame

    void change_controls(const std::function<void(zarninput::Controls&)>& change);
    zarninput::InputDevice device_in_use() const;  // whose keys are shown
    const zarninput::InputProfile& menu_profile(zarninput::InputDevice device) const;

private:
    void restore_focus() const;
    ContextId topmost(bool (ContextId::*captures)() const) const;

    std::vector<ContextId> stack;
    ContextId settled;
    bool has_changed = false;
};

zarninput::GameInput get_menu_action_input(MenuAction action);

}
