#include "ui/menus/menu_keys.h"

#include "settings/settings.h"

namespace zarnui {

using namespace std::chrono_literals;
using namespace zarninput;

static bool is_arrow(SDL_Keycode key) { return key >= SDLK_RIGHT && key <= SDLK_UP; }

static SDL_Keycode bound_key(const InputProfile& profile, InputField field, SDL_Keycode otherwise)
{
    for (const auto& [action, key] : menu_action_keys)
        if (profile.is_bound(get_menu_action_input(action), field)) return key;
    return otherwise;
}

// A question that comes up while others race would be answered at once by whoever steers or accelerates.
bool MenuKeys::is_meant_for_game(Time now) const { return screens.top() == screens.question && now < answers_count_from; }

void MenuKeys::handle(const SDL_Event& event, float pixels_per_point, Time now)
{
    if (event.type == SDL_CONTROLLERAXISMOTION) return move_axis(event.caxis, now);
    follow_axes(now);
    switch (event.type) {
    case SDL_KEYDOWN: return press_key(event.key, now);
    case SDL_CONTROLLERBUTTONDOWN: return hold(key_of(event.cbutton), event.cbutton.which, now);
    case SDL_CONTROLLERBUTTONUP:
        if (key_of(event.cbutton) == held_menu_key) held_menu_key = SDLK_UNKNOWN;
        return;
    case axis_became_binding:
        axes[{event.caxis.which, event.caxis.axis}] = axis_value(event.caxis.value);
        pushed_axes[{event.caxis.which, event.caxis.axis}] = SDLK_UNKNOWN;
        return;
    case SDL_MOUSEMOTION:
        move_mouse(event.motion);
        if (screens.leader != Leader::Mouse && !screens.shown().empty()) return;  // or what lies under it would look chosen too
        break;
    case SDL_WINDOWEVENT:  // a controller's buttons are not always heard while another window is in front
        if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST) held_menu_key = SDLK_UNKNOWN;
        if (event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED) last_mouse.reset();
        break;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
        screens.enter_mouse_mode();
        if (event.button.clicks == 2 && screens.top_for_mouse() != clicked_on) return;
        clicked_on = screens.top_for_mouse();
        break;
    }
    if (const std::optional<InputEvent> input = to_input_event(event, pixels_per_point)) send(*input);
}

void MenuKeys::press_key(const SDL_KeyboardEvent& event, Time now)
{
    if (is_meant_for_game(now)) return;
    const SDL_Keysym& symbol = event.keysym;
    const bool edits = presenter.is_typing() && symbol.sym != SDLK_ESCAPE && symbol.sym != SDLK_RETURN;
    const bool is_fixed = edits || is_arrow(symbol.sym) || symbol.sym == SDLK_ESCAPE;
    const SDL_Keycode meant =
        is_fixed ? symbol.sym : bound_key(screens.menu_profile(InputDevice::Keyboard), key(symbol.scancode), symbol.sym);
    // What is held moves on and types, but must not answer what has come up meanwhile.
    if (event.repeat && (screens.top() != pressed_on || (!edits && !is_arrow(meant)))) return;
    if (meant == SDLK_F8 && dravik::debug_mode) presenter.toggle_debugger();

    press({meant, bool(symbol.mod & KMOD_SHIFT), bool(symbol.mod & KMOD_CTRL)},
          symbol.sym == SDLK_ESCAPE ? screens.leader : Leader::Keyboard);
}

SDL_Keycode MenuKeys::key_of(SDL_JoystickID controller, InputField field, SDL_Keycode otherwise) const
{
    return bound_key(screens.controls.profiles[screens.controls.get_controller_profile_for(controller)], field, otherwise);
}

SDL_Keycode MenuKeys::key_of(const SDL_ControllerButtonEvent& event) const
{
    constexpr SDL_Keycode arrows[] = {SDLK_UP, SDLK_DOWN, SDLK_LEFT, SDLK_RIGHT};
    const int arm = event.button - SDL_CONTROLLER_BUTTON_DPAD_UP;
    return key_of(event.which, button(event.button), arm >= 0 && arm < std::ssize(arrows) ? arrows[arm] : SDLK_UNKNOWN);
}

SDL_Keycode MenuKeys::key_of(Axis axis, bool is_positive) const
{
    constexpr SDL_Keycode arrows[][2] = {{SDLK_LEFT, SDLK_RIGHT}, {SDLK_UP, SDLK_DOWN}};
    const auto [controller, number] = axis;
    return key_of(controller, is_positive ? positive(number) : negative(number),
                  number < std::ssize(arrows) ? arrows[number][is_positive] : SDLK_UNKNOWN);
}

// A stick's way down is told after its way across, which says little alone.
void MenuKeys::move_axis(const SDL_ControllerAxisEvent& event, Time now)
{
    const bool is_half_told = event.axis == SDL_CONTROLLER_AXIS_LEFTX;
    if (is_half_told) follow_axes(now);
    axes[{event.which, event.axis}] = axis_value(event.value);
    if (!is_half_told) follow_axes(now);
}

void MenuKeys::follow_axes(Time now)
{
    constexpr float released = 0.25f;  // worn sticks don't come back to the middle
    for (const auto& [axis, position] : axes) {
        const float distance = std::abs(position);
        if (distance < released) {
            if (const auto push = pushed_axes.extract(axis); push && push.mapped() == held_menu_key)
                held_menu_key = SDLK_UNKNOWN;
        } else if (distance > press_threshold && !pushed_axes.contains(axis) && leads_its_stick(axis)) {
            const SDL_Keycode key = key_of(axis, position > 0);
            pushed_axes.erase({axis.first, 1 - axis.second});  // from which it has been rolled here
            pushed_axes.emplace(axis, key);
            if (key != SDLK_UNKNOWN) hold(key, axis.first, now);
        }
    }
}

// Nobody pushes a stick quite straight, so only the longer way counts. A pushed one leads elsewhere once it is clearly rolled
// there, unless the push was for a binding.
bool MenuKeys::leads_its_stick(Axis axis) const
{
    const auto [controller, number] = axis;
    const auto across = axes.find({controller, 1 - number});  // only the left stick has one
    if (across == axes.end()) return true;
    const float way = std::abs(axes.at(axis)), way_across = std::abs(across->second);
    const auto push = pushed_axes.find(across->first);
    if (push == pushed_axes.end()) return way_across <= way;
    return push->second != SDLK_UNKNOWN && 2 * way_across <= way;
}

// Somebody may only have knocked against the table, unless nothing else has been used yet.
void MenuKeys::move_mouse(const SDL_MouseMotionEvent& event)
{
    constexpr float any_motion = 1, jitter = 100;
    const Point position{float(event.x), float(event.y)};
    if (!last_mouse) last_mouse = position;  // a window that opens or grows under the pointer hears of it as a motion
    const float distance = std::hypot(position.x - last_mouse->x, position.y - last_mouse->y);
    const bool is_first = screens.leader == Leader::Nobody && screens.top() != screens.question;
    const bool holds_button = event.state != 0, leads = screens.leader == Leader::Mouse || holds_button;
    if (!leads && distance < (is_first ? any_motion : jitter)) return;
    last_mouse = position;
    if (leads || screens.leader != Leader::Controller) screens.enter_mouse_mode();
}

void MenuKeys::hold(SDL_Keycode key, SDL_JoystickID controller, Time now)
{
    if (is_meant_for_game(now)) return;
    held_menu_key = is_arrow(key) ? key : SDLK_UNKNOWN;
    next_repeat_time = now + 500ms;
    screens.last_controller = controller;
    press({key}, Leader::Controller);
}

void MenuKeys::repeat(Time now)
{
    follow_axes(now);
    give_mouse();
    if (screens.top().is_none()) answers_count_from = now + 1s;
    if (screens.top() != pressed_on || screens.input.is_capturing_input()) held_menu_key = SDLK_UNKNOWN;
    if (held_menu_key == SDLK_UNKNOWN || now < next_repeat_time) return;
    next_repeat_time += 50ms;
    send(KeyPressed{held_menu_key});
}

void MenuKeys::press(const KeyPressed& key, Leader leader)
{
    const Leader before = std::exchange(screens.leader, leader);
    pressed_on = screens.top();
    if (screens.shown().empty() && key.key == SDLK_ESCAPE) open_settings();
    else send(key);
    screens.settle();
    if (leader != Leader::Mouse && before == Leader::Mouse && !screens.shown().empty()) send(PointerLeft{});
}

// Whatever it was on before would stay lit, and the cursor a hand, wherever it goes.
ContextId MenuKeys::give_mouse()
{
    const ContextId receiver = screens.top_for_mouse(), before = std::exchange(pointed_on, receiver);
    if (before != receiver && !before.is_none()) presenter.send(before, PointerLeft{true});
    return receiver;
}

void MenuKeys::send(const InputEvent& event)
{
    const bool is_typed = std::holds_alternative<KeyPressed>(event) || std::holds_alternative<TextTyped>(event);
    if (const ContextId receiver = is_typed ? screens.top() : give_mouse(); !receiver.is_none())
        presenter.send(receiver, event);
    screens.settle();
}

}
