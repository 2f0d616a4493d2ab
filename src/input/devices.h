// What the game's players hold on the keyboard and the controllers, as SDL's events tell it, and what that comes to for each.
#pragma once

#include "input/controls.h"

#include <bitset>

namespace zarninput {

inline constexpr float press_threshold = 0.5f;  // of an axis that stands for a button
constexpr float axis_value(Sint16 reading) { return float(reading) / 32768; }

constexpr bool is_arrow(SDL_Scancode code) { return code >= SDL_SCANCODE_RIGHT && code <= SDL_SCANCODE_UP; }

// It switches the full screen, and nothing else sees it.
bool is_alt_enter(const SDL_Keysym& key);

struct PortState {
    std::uint16_t buttons = 0;  // as the console numbers them
    float x = 0, y = 0;         // from -1 to 1, to the right and up
    std::bitset<game_input_count> pressed;
};

class Devices {
    // What is pressed and let go between two reads counts for the second one.
    template <std::size_t count> struct Switches {
        std::bitset<count> held, tapped;
        std::bitset<count> withheld;  // somebody else has taken the press

        void press(std::size_t number, bool counts);
        void give_back(std::size_t number);
        void release(std::size_t number);
        bool is_down(std::size_t number) const { return held[number] || tapped[number]; }
    };
    struct ControllerState {
        Switches<SDL_CONTROLLER_BUTTON_MAX> buttons;
        std::array<Sint16, SDL_CONTROLLER_AXIS_MAX> axes = {};
    };

    Switches<SDL_NUM_SCANCODES> keys;
    std::map<SDL_JoystickID, ControllerState> controllers;

    float value_of(InputField field, int player, const Controls& controls) const;
    PortState read_profile(int player, InputDevice device, const Controls& controls) const;

public:
    void handle_event(const SDL_Event& event, bool takes_press);
    void give_back(const SDL_Event& press);  // whoever had taken it had no use for it; if it lasts, it counts from now on
    void forget_taps();

    PortState read(int player, const Controls& controls) const;
};

}
