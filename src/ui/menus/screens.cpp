/*
 * Keeps the stack of shown contexts and moves the focus to the topmost. Showing and hiding only
 * change the stack and set a flag; settle() later lets go of the former top and gives the new one
 * its focus. Where a context has to be locked it only tries, and skips that step if another thread
 * holds it.
 */
#include "ui/menus/screens.h"

#include "ui/elements/document.h"

namespace zarnui {

using namespace zarninput;

void Screens::show_context(ContextId context)
{
    // Keeps a context from being in the stack twice, and lifts one that is already shown to the
    // top.
    hide_context(context);
    stack.push_back(context);
    // Otherwise restore_focus() would prefer the element of the last visit to the autofocus
    // element.
    context.get_root_element()->last_focused_element = nullptr;
}

void Screens::hide_context(ContextId context)
{
    std::erase(stack, context);
    has_changed = true;
}

void Screens::hide_all_contexts()
{
    stack.clear();
    has_changed = true;
}

// Any context of the program wins without being asked. Those of mods are searched from the last to
// the first for one that captures what the caller asks about; without one the result is an empty
// id.
ContextId Screens::topmost(bool (ContextId::*captures)() const) const
{
    if (!stack.empty()) return stack.back();
    const auto found = std::find_if(of_mods.rbegin(), of_mods.rend(), std::mem_fn(captures));
    return found == of_mods.rend() ? ContextId{} : *found;
}

void Screens::settle()
{
    const ContextId wanted = top();
    // The exchange stands first so that the flag is cleared in any case. It also makes a screen
    // count as new when it was hidden and shown again with the top unchanged.
    const bool is_new = std::exchange(has_changed, false) || settled != wanted;
    if (is_new && !settled.is_none()) {
        const ContextScope scope(settled, std::try_to_lock);
        if (scope) settled.get_root_element()->let_go();
    }
    settled = wanted;
    if (leader != Leader::Mouse || (is_new && wanted == question)) restore_focus();
}

void Screens::restore_focus() const
{
    const ContextId context = top();
    if (context.is_none()) return;
    const ContextScope scope(context, std::try_to_lock);
    if (!scope) return;
    const Document& root = *context.get_root_element();
    const auto takes_it = [](Element* element) { return element && element->can_have_focus() && element->focus(); };
    // Stops at the first element that accepts, so a focus that still works stays where it is.
    std::ignore = takes_it(scope.get_focused_resource()) || takes_it(root.pointed_element()) ||
                  takes_it(root.last_focused_element) || takes_it(root.autofocus_element) || takes_it(root.first_tab_stop());
}

void Screens::enter_mouse_mode()
{
    // The leader changes even if the rest is skipped. Only a mod's screen loses its focus here;
    // with one of the program's own shown, follow_mouse() takes over.
    if (std::exchange(leader, Leader::Mouse) == Leader::Mouse || !stack.empty() || top().is_none()) return;
    if (const ContextScope scope{top(), std::try_to_lock}) top().get_root_element()->blur();
}

void Screens::follow_mouse() const
{
    if (leader != Leader::Mouse || stack.empty()) return;  // a mod may rely on the focus that a click gave
    if (const ContextScope scope{top(), std::try_to_lock}) top().get_root_element()->follow_pointer(top() == question);
}

void Screens::change_controls(const std::function<void(Controls&)>& change)
{
    input.change_controls(change);
    // Copied back at once, so the rest of this frame sees the change.
    controls = input.get_controls();
}

InputDevice Screens::device_in_use() const
{
    return leader == Leader::Controller ? InputDevice::Controller : InputDevice::Keyboard;
}

const InputProfile& Screens::menu_profile(InputDevice device) const
{
    if (device == InputDevice::Controller) return controls.profiles[controls.get_controller_profile_for(last_controller)];
    return controls.profiles[controls.get_keyboard_profile_for_menus()];
}

// Takes only actions from Accept on, in the order of the table: Accept + 2 gives BACK_MENU. Others
// would index outside it.
GameInput get_menu_action_input(MenuAction action)
{
    using enum GameInput;
    constexpr GameInput inputs[] = {ACCEPT_MENU, APPLY_MENU, BACK_MENU, TOGGLE_MENU, TAB_LEFT_MENU, TAB_RIGHT_MENU};
    return inputs[std::size_t(action) - std::size_t(MenuAction::Accept)];
}

}
