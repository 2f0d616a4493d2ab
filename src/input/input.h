// The keyboard and the controllers, for the three who share them: the main thread, the game and the menus.
#pragma once

#include "base/files.h"
#include "input/devices.h"
#include "input/motor.h"
#include "input/scan.h"

#include <atomic>
#include <functional>
#include <mutex>

namespace zarninput {

// The type with which the menus get an SDL_CONTROLLERAXISMOTION that has become a binding. Its `caxis` stays: until that axis has
// come back, they must not take it for pushed.
inline constexpr Uint32 axis_became_binding = SDL_USEREVENT;

class Input {
    enum class Taker { Nobody, Scan, Assignment, Menus, Game };

    struct OpenController {
        SDL_GameController* controller;
        bool rumble_unsupported = false;
    };
    std::map<SDL_JoystickID, OpenController> open_controllers;  // the main thread's alone

    // Guards what follows. It is never held over a call of SDL or the disk, so that no read of the game waits for them.
    mutable std::mutex mutex;
    Controls controls;
    Devices devices;
    std::optional<Scan> scan;
    bool scan_just_ended = false;
    Taker last_key_taker = Taker::Nobody;
    std::array<PortState, max_players> ports;
    std::array<Motor, max_players> motors;

    void open_controller(int device_index);
    void close_controller(const SDL_ControllerDeviceEvent& event);
    Taker find_taker(const SDL_Event& event);
    std::optional<SDL_Event> continue_scan(const SDL_Event& event);
    std::uint16_t rumble_of(SDL_JoystickID id) const;

public:
    // For the main thread, which alone calls SDL.

    // Gives what the menus shall see of the event.
    std::optional<SDL_Event> handle_event(const SDL_Event& event);
    void finish_events();  // after each round of them, also an empty one

    // For the game.

    void poll_input();  // all ports are read as they are now
    PortState get_n64_input(int player) const;
    bool is_game_input_pressed(int player, GameInput input) const;
    bool has_player(int port) const;  // port 0 always has
    void set_rumble(int port, bool on);
    void update_rumble();  // at each retrace

    // For the menus.

    std::atomic<bool> game_input_blocked = false;  // they set it while they take all input

    bool toggles_menus(const SDL_Event& event) const;
    void give_back(const SDL_Event& press);  // to the game: they had closed before it

    // They look at a copy, for as long as they like. A change must be brief, and must not call this object.
    Controls get_controls() const;
    void change_controls(const std::function<void(Controls&)>& change);

    // "controls.json" in the data folder. It is loaded before the first event.
    void load();
    base::Outcome save() const;

    void start_scanning(const Scan& wanted);
    void cancel_scanning();
    bool is_scanning() const;
    bool is_capturing_input() const;  // for a binding or the first pending player; the menus get no keys meanwhile
};

}
