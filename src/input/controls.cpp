#include "input/controls.h"

#include "settings/settings.h"

#include <algorithm>

namespace zarninput {

using enum InputDevice;

// The count of players when there is none.
static int first_keyboard_player(const Players& players)
{
    return int(std::ranges::find(players, Keyboard, &PlayerAssignment::device) - players.begin());
}

static const PlayerAssignment* holder_of(const Players& players, SDL_JoystickID controller)
{
    const auto player = std::ranges::find(players, controller, &PlayerAssignment::controller);
    return player == players.end() ? nullptr : &*player;
}

int get_num_players() { return dravik::single_player_mode ? 1 : max_players; }

bool Controls::is_single_player_mode() const { return current.empty() || dravik::single_player_mode; }

int Controls::get_player_profile_index(int player, InputDevice device) const
{
    if (is_single_player_mode()) {
        if (device == Keyboard) return sp_keyboard_profile_index;
        return get_controller_profile_for(controllers.empty() ? -1 : controllers.begin()->first);
    }
    if (player < 0 || player >= std::ssize(current)) return no_profile;
    return device == Keyboard ? current[player].keyboard_profile : current[player].controller_profile;
}

void Controls::set_player_profile(int player, int profile, InputDevice device)
{
    if (player < 0 || player >= std::ssize(current)) return;
    PlayerAssignment& assignment = current[player];
    if (device == Controller) {
        if (assignment.device == Controller) assignment.controller_profile = profile;
        return;
    }
    const int typist = first_keyboard_player(current);
    const bool has_keyboard = assignment.device == Keyboard || (player == 0 && typist == std::ssize(current));
    if (!has_keyboard) return;
    assignment.keyboard_profile = profile;

    const bool is_own = profile != no_profile && profile == profiles.get_keyboard_mp_profile_index(player);
    if (is_own && player == typist && profiles[profile].mappings == Mappings{})
        profiles[profile].mappings = profiles[sp_keyboard_profile_index].mappings;
}

bool Controls::is_player_input_ready(int player) const
{
    return !is_single_player_mode() && get_player_profile_index(player, Keyboard) != no_profile &&
           current.at(player).device == Controller;
}

bool Controls::drives(SDL_JoystickID controller, int player) const
{
    return is_single_player_mode() || (player < std::ssize(current) && current[player].controller == controller);
}

int Controls::get_controller_profile_for(SDL_JoystickID controller) const
{
    if (dravik::single_player_mode) return sp_controller_profile_index;
    if (const PlayerAssignment* const player = holder_of(current, controller)) return player->controller_profile;
    const auto known = controllers.find(controller);
    const int own = known == controllers.end() ? no_profile : profiles.get_controller_profile_index(known->second);
    return own == no_profile ? sp_controller_profile_index : own;
}

int Controls::get_keyboard_profile_for_menus() const
{
    for (int player = 0; player < max_players; ++player)
        if (const int profile = get_player_profile_index(player, InputDevice::Keyboard); profile != no_profile) return profile;
    return sp_keyboard_profile_index;
}

bool Controls::toggles_menus(const SDL_Event& event) const
{
    const auto is_toggle = [&](int profile, InputField field) {
        return profiles[profile].is_bound(GameInput::TOGGLE_MENU, field);
    };
    if (event.type == SDL_CONTROLLERBUTTONDOWN)
        return is_toggle(get_controller_profile_for(event.cbutton.which), button(event.cbutton.button));
    if (event.type != SDL_KEYDOWN || event.key.repeat) return false;
    const SDL_Keysym& symbol = event.key.keysym;
    return symbol.sym == SDLK_ESCAPE || is_toggle(get_keyboard_profile_for_menus(), key(symbol.scancode));
}

void Controls::reset_profile_bindings(int profile)
{
    profiles[profile].reset_bindings();
    for (int player = 0; player < std::ssize(current); ++player)
        if (profile == profiles.get_keyboard_mp_profile_index(player) && player != first_keyboard_player(current))
            profiles[profile].mappings = {};
}

void Controls::choose_profiles(int player)
{
    const PlayerAssignment& assignment = current[player];
    if (assignment.device == Keyboard) {
        set_player_profile(player, profiles.get_or_create_keyboard_mp_profile(player), Keyboard);
        return;
    }
    const auto has_twin = [&](const PlayerAssignment& other) {
        return other.device == Controller && is_same_kind(other.identity, assignment.identity);
    };
    const int number = 1 + int(std::count_if(current.begin(), current.begin() + player, has_twin));
    const int own = profiles.ensure_controller_profile(assignment.identity);
    set_player_profile(player, number == 1 ? own : profiles.get_duplicate_controller_profile(own, number), Controller);
    current[player].own_controller_profile = assignment.controller_profile;
    set_player_profile(player, sp_keyboard_profile_index, Keyboard);  // which holds only if the keyboard is left to this one
}

void Controls::start_player_assignment()
{
    assigning = true;
    pending.clear();
}

void Controls::confirm_player_assignment()
{
    assigning = false;
    current = pending;
    profiles.last_assignment.clear();
    for (int player = 0; player < std::ssize(current); ++player) {
        choose_profiles(player);
        const PlayerAssignment& assignment = current[player];
        profiles.last_assignment.push_back(assignment.device == Controller ? std::optional(assignment.identity) : std::nullopt);
    }
}

std::optional<int> Controls::add_controller(SDL_JoystickID id, const ControllerIdentity& identity)
{
    controllers[id] = identity;
    register_pending_controller_kinds();

    const auto has_lost_it = [&](const PlayerAssignment& player) {
        return player.device == Controller && !controllers.contains(player.controller) &&
               is_same_kind(player.identity, identity);
    };
    if (const auto player = std::ranges::find_if(pending, has_lost_it); player != pending.end()) player->controller = id;
    const auto player = std::ranges::find_if(current, has_lost_it);
    if (player == current.end()) return {};
    player->controller = id;
    return int(player - current.begin());
}

void Controls::register_pending_controller_kinds()
{
    if (dravik::single_player_mode) return;
    for (const auto& [id, identity] : controllers) profiles.ensure_controller_profile(identity);
}

// Of several controllers of a kind, the very one that is wanted, or else the first.
std::optional<SDL_JoystickID> Controls::find_unassigned(const ControllerIdentity& wanted) const
{
    std::optional<SDL_JoystickID> found;
    for (const auto& [id, identity] : controllers) {
        if (!is_same_kind(identity, wanted) || holder_of(pending, id)) continue;
        if (!wanted.serial.empty() && identity.serial == wanted.serial) return id;
        if (!found) found = id;
    }
    return found;
}

void Controls::repeat_last_assignment()
{
    const HeldDevices& wanted = profiles.last_assignment;
    // Player 1 leads through the menus. Whoever plays alone with a controller would be stuck there.
    if (wanted.empty() || (!wanted.front() && !keyboard_plays)) return;
    pending.clear();
    for (const std::optional<ControllerIdentity>& held : wanted) {
        const std::optional<SDL_JoystickID> controller = held ? find_unassigned(*held) : std::nullopt;
        if (held && !controller) return;
        join(held ? PlayerAssignment{Controller, *controller, controllers[*controller]} : PlayerAssignment{Keyboard});
    }
    confirm_player_assignment();
}

void Controls::add_waiting_controllers(SDL_JoystickID pressed)
{
    if (dravik::single_player_mode || holder_of(current, pressed)) return;
    if (current.empty()) repeat_last_assignment();
    for (const auto& [id, identity] : controllers) {
        if (current.size() == max_players || holder_of(current, id)) continue;
        current.push_back({Controller, id, identity});
        choose_profiles(int(current.size()) - 1);
    }
}

bool Controls::can_join(SDL_JoystickID controller) const
{
    return pending.size() < max_players && !holder_of(pending, controller);
}

bool Controls::join(const PlayerAssignment& newcomer)
{
    const bool joins = can_join(newcomer.controller);
    if (joins) pending.push_back(newcomer);
    const auto player = std::ranges::find(pending, newcomer.controller, &PlayerAssignment::controller);
    if (player != pending.end()) player->assigned_at = std::chrono::steady_clock::now();
    return joins;
}

bool Controls::assign_player_device(const SDL_Event& event)
{
    if (event.type == SDL_CONTROLLERBUTTONDOWN && controllers.contains(event.cbutton.which)) {
        const SDL_JoystickID id = event.cbutton.which;
        if (assigning) return join({Controller, id, controllers[id]});
        add_waiting_controllers(id);
    } else if (event.type == SDL_KEYDOWN && assigning && !event.key.repeat) {
        const SDL_Scancode code = event.key.keysym.scancode;
        const bool is_arrow = code >= SDL_SCANCODE_RIGHT && code <= SDL_SCANCODE_UP;  // they move among the dialog's buttons
        if (code == SDL_SCANCODE_ESCAPE) stop_player_assignment();
        else if (!is_arrow) return join({Keyboard});
    }
    return false;
}

}
