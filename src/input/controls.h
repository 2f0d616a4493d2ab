// Who plays with what: the profiles, the controllers that are plugged in, and the players. A plain value without a lock.
#pragma once

#include "input/profiles.h"

#include <functional>
#include <map>
#include <optional>

namespace zarninput {

inline constexpr int max_players = 4;

struct PlayerAssignment {
    InputDevice device = InputDevice::Keyboard;
    SDL_JoystickID controller = -1;    // stays when it is unplugged,
    ControllerIdentity identity = {};  // and the next one of this kind takes its place
    int controller_profile = no_profile, keyboard_profile = no_profile;
    std::optional<Uint32> used_at = {};       // as SDL dates events; never, while a controller only lies there
    int own_controller_profile = no_profile;  // what they were given, whichever they have chosen since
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
    void repeat_last_assignment(SDL_JoystickID pressed);
    bool has_lost_controller(const PlayerAssignment& player) const;
    void give_controller(PlayerAssignment& player, SDL_JoystickID id, const ControllerIdentity& identity);
    void replace_lost_controller(SDL_JoystickID id);
    void add_waiting_controllers(SDL_JoystickID pressed);
    void use_controller(SDL_JoystickID id, Uint32 time);
    bool can_join(SDL_JoystickID controller) const;
    bool join(const PlayerAssignment& newcomer, Uint32 time);

public:
    Profiles profiles;
    bool keyboard_plays = false;  // one of the game's keys has reached it

    const Players& current_players() const { return current; }
    const Players& pending_players() const { return pending; }

    // Until there are players, and when the settings say so, all devices drive player 1.
    bool is_single_player_mode() const;

    // The profile through which that kind of device drives the player; none when it doesn't. Until there are players it is that of
    // the first controller, mostly player 1's: what is set up then must hold afterwards.
    int get_player_profile_index(int player, InputDevice device) const;
    void set_player_profile(int player, int profile, InputDevice device);

    // Whoever has the keyboard plays with the same keys alone and in each place, so a change of one of its profiles is one of all.
    void change_bindings(int profile, const std::function<void(InputProfile&)>& change);

    // Whether a player who holds a controller has the keyboard as well.
    bool is_player_input_ready(int player) const;

    bool drives(SDL_JoystickID controller, int player) const;

    // The profile with which a controller steers the menus, also when no player holds it.
    int get_controller_profile_for(SDL_JoystickID controller) const;
    int get_keyboard_profile_for_menus() const;

    bool toggles_menus(const SDL_Event& event) const;
    bool is_game_key(SDL_Scancode code) const;  // others change the volume, or the window

    // While an assignment runs, each device that is pressed becomes the next pending player. Confirmed, they replace all players.
    void start_player_assignment();
    void stop_player_assignment() { assigning = false; }
    void confirm_player_assignment();
    bool is_assigning_players() const { return assigning; }
    bool is_awaiting_players() const { return assigning && pending.empty(); }
    bool would_join(SDL_JoystickID controller) const { return assigning && can_join(controller); }  // -1 is the keyboard

    // Gives the player whose lost controller it replaces.
    std::optional<int> add_controller(SDL_JoystickID id, const ControllerIdentity& identity);
    void remove_controller(SDL_JoystickID id, Uint32 time);

    // Gives new kinds of controllers their profiles, unless the settings leave no use for them.
    void register_pending_controller_kinds();

    // Outside an assignment, who presses first on a controller is player 1, and all others that are plugged in follow. If those of
    // the last assignment are there, everybody else is back in his place. Who presses on a further one goes on in the first place
    // whose controller is gone, or else gets the next.
    // True when the event made a pending player.
    bool assign_player_device(const SDL_Event& event);
};

}
