#include "ui/menus/screens.h"

#include "ui/elements/document.h"

namespace zarnui {

using namespace zarninput;

void Screens::show_context(ContextId context)
{
    hide_context(context);
    stack.push_back(context);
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

ContextId Screens::topmost(bool (ContextId::*captures)() const) const
{
    if (!stack.empty()) return stack.back();
    const auto found = std::find_if(of_mods.rbegin(), of_mods.rend(), std::mem_fn(captures));
    return found == of_mods.rend() ? ContextId{} : *found;
}

void Screens::settle()
{
    const ContextId wanted = top();
    if (!has_changed && settled == wanted) return;
    if (!settled.is_none()) {
        const ContextScope scope(settled, std::try_to_lock);
        if (scope) settled.get_root_element()->let_go();
    }
    settled = wanted;
    has_changed = (leader != Leader::Mouse || wanted == question) && !restore_focus();
}

bool Screens::restore_focus() const
{
    const ContextId context = top();
    if (context.is_none()) return true;
    const ContextScope scope(context, std::try_to_lock);
    if (!scope) return false;
    const Document& root = *context.get_root_element();
    for (Element* const candidate : {scope.get_focused_resource(), root.pointed_element(), root.last_focused_element.load(),
                                     root.autofocus_element.load(), root.first_tab_stop()})
        if (candidate && candidate->check_focusable() == FocusCheck::Focusable && candidate->focus()) break;
    return true;
}

void Screens::enter_mouse_mode()
{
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

GameInput get_menu_action_input(MenuAction action)
{
    using enum GameInput;
    constexpr GameInput inputs[] = {ACCEPT_MENU, APPLY_MENU, BACK_MENU, TOGGLE_MENU, TAB_LEFT_MENU, TAB_RIGHT_MENU};
    return inputs[std::size_t(action) - std::size_t(MenuAction::Accept)];
}

}
