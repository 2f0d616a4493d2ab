// Turns what the player does with keyboard, controllers and mouse into input for the topmost screen.
#pragma once

#include "ui/elements/presenter.h"
#include "ui/menus/screens.h"

namespace zarnui {

class MenuKeys {
public:
    using Time = std::chrono::steady_clock::time_point;

    MenuKeys(Screens& screens, Presenter& presenter, std::function<void()> open_settings)
        : screens(screens), presenter(presenter), open_settings(std::move(open_settings))
    {}

    void handle(const SDL_Event& event, float pixels_per_point, Time now);
    void repeat(Time now);  // once a frame

private:
    using Axis = std::pair<SDL_JoystickID, int>;

    bool is_meant_for_game(Time now) const;
    void press_key(const SDL_KeyboardEvent& event, Time now);
    void move_axis(const SDL_ControllerAxisEvent& event, Time now);
    void follow_axes(Time now);
    bool leads_its_stick(Axis axis) const;
    void move_mouse(const SDL_MouseMotionEvent& event);
    SDL_Keycode key_of(SDL_JoystickID controller, zarninput::InputField field, SDL_Keycode otherwise) const;
    SDL_Keycode key_of(const SDL_ControllerButtonEvent& event) const;
    SDL_Keycode key_of(Axis axis, bool is_positive) const;
    void hold(SDL_Keycode key, SDL_JoystickID controller, Time now);
    void press(const KeyPressed& key, Leader leader);
    ContextId give_mouse();
    void send(const InputEvent& event);

    Screens& screens;
    Presenter& presenter;
    const std::function<void()> open_settings;

    ContextId pointed_on;  // the screen that has the mouse
    ContextId pressed_on;  // the screen that had the last press; what is held repeats only there
    ContextId clicked_on;  // and the last click; the second half of a double click isn't meant for what the first has opened
    SDL_Keycode held_menu_key = SDLK_UNKNOWN;
    Time next_repeat_time;
    Time answers_count_from;  // to a question that comes up over the game
    std::map<Axis, float> axes;
    std::map<Axis, SDL_Keycode> pushed_axes;  // until they have come back
    std::optional<Point> last_mouse;
};

}
