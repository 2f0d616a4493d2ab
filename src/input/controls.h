// Who plays with what: the profiles, the controllers that are plugged in, and the players. A plain value without a lock.
#pragma once

#include "input/profiles.h"

#include <chrono>
#include <map>
#include <optional>

namespace zarninput {

inline constexpr int max_players = 4;

struct PlayerAssignment {
    InputDevice device = InputDevice::Keyboard;
    SDL_JoystickID controller = -1;    // stays when it is unplugged,
    ControllerIdentity identity = {};  // and the next one of this kind takes its place
    int controller_profile = no_profile, keyboard_profile = no_profile;
    std::chrono::steady_clock::time_point assigned_at = {};  // while players are assigned: the last press
    int own_controller_profile = no_profile;                 // what they were given, whichever they have chosen since
};

using Players = std::vector<PlayerAssignment>;

// Places that the menus lay out: one while the settings let all devices drive player 1.
int get_num_players();

class Controls {
    std::map<SDL_JoystickID, ControllerIdentity> controllers;  // SDL numbers them in the order in which they came
    Players current, pending;
    bool assigning = false;

    void choose_profiles(int player);
    std::optional<SDL_JoystickID> find_unassigned(const ControllerIdentity& wanted) const;
    void repeat_last_assignment();
    void add_waiting_controllers(SDL_JoystickID pressed);
    bool can_join(SDL_JoystickID controller) const;
    bool join(const PlayerAssignment& newcomer);

public:
    Profiles profiles;
    bool keyboard_plays = false;  // a key has reached the game

    const Players& current_players() const { return current; }
    const Players& pending_players() const { return pending; }

    // Until there are players, and when the settings say so, all devices drive player 1.
    bool is_single_player_mode() const;

    // The profile through which that kind of device drives the player; none when it doesn't. Until there are players it is that of
    // the first controller, who will be player 1: what is set up then must hold afterwards.
    int get_player_profile_index(int player, InputDevice device) const;
    void set_player_profile(int player, int profile, InputDevice device);

    // Whether a player who holds a controller has the keyboard as well.
    bool is_player_input_ready(int player) const;

    bool drives(SDL_JoystickID controller, int player) const;

    // The profile with which a controller steers the menus, also when no player holds it.
    int get_controller_profile_for(SDL_JoystickID controller) const;
    int get_keyboard_profile_for_menus() const;

    bool toggles_menus(const SDL_Event& event) const;

    // Only the first player at the keyboard gets the default keys: others would press the same ones.
    void reset_profile_bindings(int profile);

    // While an assignment runs, each device that is pressed becomes the next pending player. Confirmed, they replace all players.
    void start_player_assignment();
    void stop_player_assignment() { assigning = false; }
    void confirm_player_assignment();
    bool is_assigning_players() const { return assigning; }
    bool is_awaiting_players() const { return assigning && pending.empty(); }
    bool would_join(SDL_JoystickID controller) const { return assigning && can_join(controller); }  // -1 is the keyboard

    // Gives the player whose lost controller it replaces.
    std::optional<int> add_controller(SDL_JoystickID id, const ControllerIdentity& identity);
    void remove_controller(SDL_JoystickID id) { controllers.erase(id); }

    // Gives new kinds of controllers their profiles, unless the settings leave no use for them.
    void register_pending_controller_kinds();

    // Outside an assignment, a press on a controller that nobody holds makes players of all such controllers. The first one
    // brings back the last assignment, if all its controllers are there.
    // True when the event made a pending player.
    bool assign_player_device(const SDL_Event& event);
};

}
