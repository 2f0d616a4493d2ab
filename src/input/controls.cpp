#include "input/controls.h"

#include "input/devices.h"
#include "settings/settings.h"

#include <algorithm>
#include <cmath>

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

void Controls::change_bindings(int profile, const std::function<void(InputProfile&)>& change)
{
    const auto is_of_keyboard = [&](int index) {
        return index == sp_keyboard_profile_index || profiles.is_keyboard_mp_profile(index);
    };
    for (int index = 0; index < std::ssize(profiles.all()); ++index) {
        const bool awaits_its_player = profiles[index].mappings == Mappings{};
        if (index == profile || (is_of_keyboard(profile) && is_of_keyboard(index) && !awaits_its_player))
            change(profiles[index]);
    }
}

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

bool Controls::is_game_key(SDL_Scancode code) const
{
    const InputProfile& keys = profiles[get_keyboard_profile_for_menus()];
    return std::ranges::any_of(game_inputs, [&](const GameInputInfo& info) {
        return !is_menu_input(info.input) && keys.is_bound(info.input, key(code));
    });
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
    set_player_profile(player, sp_keyboard_profile_index, Keyboard);  // which holds only if the keyboard is left to him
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
        return has_lost_controller(player) && is_same_kind(player.identity, identity);
    };
    // Of several that slept, each goes back to its own player, whoever wakes his first.
    const auto find_loser = [&](Players& players) {
        const auto owner = std::ranges::find_if(players, [&](const PlayerAssignment& player) {
            return has_lost_it(player) && player.identity.serial == identity.serial;
        });
        return owner == players.end() ? std::ranges::find_if(players, has_lost_it) : owner;
    };
    if (const auto player = find_loser(pending); player != pending.end()) player->controller = id;
    const auto player = find_loser(current);
    if (player == current.end()) return {};
    player->controller = id;
    return int(player - current.begin());
}

constexpr Uint32 long_enough = 60'000;  // milliseconds: others wait while one player chooses something

void Controls::remove_controller(SDL_JoystickID id, Uint32 time)
{
    controllers.erase(id);
    const auto player = std::ranges::find(current, id, &PlayerAssignment::controller);
    if (player == current.end() || !player->used_at) return;
    // It fell asleep while nobody played. Then it counts as used before all others, so that its player finds his place again,
    // whoever comes back first.
    if (*player->used_at + long_enough < time) player->used_at = 0;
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

void Controls::repeat_last_assignment(SDL_JoystickID pressed)
{
    const HeldDevices wanted = profiles.last_assignment;
    // Player 1 leads through the menus. Whoever plays alone with a controller would be stuck there.
    if (wanted.empty() || (!wanted.front() && !keyboard_plays)) return;
    pending.clear();
    for (const std::optional<ControllerIdentity>& held : wanted) {
        PlayerAssignment player;
        if (held) {
            const std::optional<SDL_JoystickID> controller = find_unassigned(*held);
            if (!controller) return;
            player = {Controller, *controller, controllers[*controller]};
        }
        if (can_join(player.controller)) pending.push_back(player);
    }
    // Whoever presses is there, if perhaps with another controller than last time. Of the others only their controllers may be.
    auto player = std::ranges::find(pending, pressed, &PlayerAssignment::controller);
    if (player == pending.end()) player = std::ranges::find(pending, Controller, &PlayerAssignment::device);
    if (player != pending.end()) *player = {Controller, pressed, controllers[pressed]};
    if (wanted.front()) std::iter_swap(pending.begin(), player);
    confirm_player_assignment();
    profiles.last_assignment = wanted;  // who pressed may be a guest, whose controller is gone tomorrow
}

bool Controls::has_lost_controller(const PlayerAssignment& player) const
{
    return player.device == Controller && !controllers.contains(player.controller);
}

void Controls::give_controller(PlayerAssignment& player, SDL_JoystickID id, const ControllerIdentity& identity)
{
    player.controller = id;
    player.identity = identity;
    choose_profiles(int(&player - current.data()));
}

// Whose controller is gone, say because its battery is empty, goes on with any that lay aside while he played.
void Controls::replace_lost_controller(SDL_JoystickID id)
{
    const auto holder = std::ranges::find(current, id, &PlayerAssignment::controller);
    const auto last_use = holder == current.end() ? std::nullopt : holder->used_at;
    const auto loser = std::find_if(current.begin(), holder, [&](const PlayerAssignment& player) {
        return has_lost_controller(player) && (!last_use || *last_use + long_enough < player.used_at);
    });
    if (loser == holder) return;
    const PlayerAssignment lost = *loser;
    give_controller(*loser, id, controllers[id]);
    if (holder != current.end()) give_controller(*holder, lost.controller, lost.identity);
}

void Controls::add_waiting_controllers(SDL_JoystickID pressed)
{
    const auto add = [&](SDL_JoystickID id) {
        if (current.size() == max_players || holder_of(current, id)) return;
        current.push_back({Controller, id, controllers[id]});
        choose_profiles(int(current.size()) - 1);
    };
    add(pressed);
    for (const auto& [id, identity] : controllers) add(id);
}

void Controls::use_controller(SDL_JoystickID id, Uint32 time)
{
    if (dravik::single_player_mode) return;
    const bool is_new = !holder_of(current, id);
    if (current.empty()) repeat_last_assignment(id);
    replace_lost_controller(id);
    if (is_new) add_waiting_controllers(id);
    const auto player = std::ranges::find(current, id, &PlayerAssignment::controller);
    if (player != current.end()) player->used_at = time;
}

bool Controls::can_join(SDL_JoystickID controller) const
{
    return pending.size() < max_players && !holder_of(pending, controller);
}

bool Controls::join(const PlayerAssignment& newcomer, Uint32 time)
{
    const bool joins = can_join(newcomer.controller);
    if (joins) pending.push_back(newcomer);
    const auto player = std::ranges::find(pending, newcomer.controller, &PlayerAssignment::controller);
    if (player != pending.end()) player->used_at = time;
    return joins;
}

bool Controls::assign_player_device(const SDL_Event& event)
{
    const Uint32 time = event.common.timestamp;
    if (event.type == SDL_CONTROLLERBUTTONDOWN && controllers.contains(event.cbutton.which)) {
        const SDL_JoystickID id = event.cbutton.which;
        if (assigning) return join({Controller, id, controllers[id]}, time);
        use_controller(id, time);
    } else if (event.type == SDL_CONTROLLERAXISMOTION && controllers.contains(event.caxis.which) && !assigning) {
        const bool is_pushed = std::abs(axis_value(event.caxis.value)) > press_threshold;  // many only steer and accelerate
        if (is_pushed && holder_of(current, event.caxis.which)) use_controller(event.caxis.which, time);
    } else if (event.type == SDL_KEYDOWN && assigning && !event.key.repeat) {
        const SDL_Scancode code = event.key.keysym.scancode;
        if (code == SDL_SCANCODE_ESCAPE) stop_player_assignment();
        else if (!is_arrow(code)) return join({Keyboard}, time);  // they move among the dialog's buttons
    }
    return false;
}

}
