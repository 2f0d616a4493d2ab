#include "input/input.h"

#include "base/folders.h"
#include "base/log.h"
#include "input/profiles_file.h"
#include "settings/settings.h"

#include <cmath>

namespace zarninput {

static const char* or_empty(const char* text) { return text ? text : ""; }

void Input::open_controller(int device_index)
{
    // SDL announces a controller again when it gets another mapping.
    const SDL_JoystickID id = SDL_JoystickGetDeviceInstanceID(device_index);
    if (open_controllers.contains(id)) return;
    SDL_GameController* const controller = SDL_GameControllerOpen(device_index);
    base::log("Controller added: %d", device_index);
    if (!controller) return;
    open_controllers[id] = {controller};
    base::log("  Instance ID: %d\n  Name: %s\n  Path: %s", id, or_empty(SDL_GameControllerName(controller)),
              or_empty(SDL_JoystickPath(SDL_GameControllerGetJoystick(controller))));
    const ControllerIdentity identity = get_controller_identity_guid(controller);

    std::unique_lock lock(mutex);
    const bool is_known = controls.profiles.get_controller_profile_index(identity) != no_profile;
    const std::optional<int> player = controls.add_controller(id, identity);
    lock.unlock();

    if (player) base::log("  Back as player %d's controller", *player + 1);
    base::log("  ID: vendor %04x product %04x version %04x crc16 %04x, %s", identity.vendor, identity.product, identity.version,
              identity.crc16, is_known ? "known" : "new");
}

void Input::close_controller(const SDL_ControllerDeviceEvent& event)
{
    const SDL_JoystickID id = event.which;
    base::log("Controller removed: %d", id);
    if (const auto gone = open_controllers.extract(id)) SDL_GameControllerClose(gone.mapped().controller);
    const std::lock_guard lock(mutex);
    controls.remove_controller(id, event.timestamp);
}

std::optional<SDL_Event> Input::handle_event(const SDL_Event& event)
{
    if (event.type == SDL_CONTROLLERDEVICEADDED) open_controller(event.cdevice.which);
    if (event.type == SDL_CONTROLLERDEVICEREMOVED) close_controller(event.cdevice);

    const std::lock_guard lock(mutex);
    const Taker taker = find_taker(event);
    if (event.type == SDL_KEYDOWN && !event.key.repeat) last_key_taker = taker;
    devices.handle_event(event, taker == Taker::Game);
    controls.keyboard_plays |=
        event.type == SDL_KEYDOWN && taker == Taker::Game && controls.is_game_key(event.key.keysym.scancode);

    // Or a button would repeat in the menus for ever, and the next push of a stick count for nothing.
    const bool is_at_rest = event.type == SDL_CONTROLLERAXISMOTION && std::abs(axis_value(event.caxis.value)) < press_threshold;
    if (is_at_rest || event.type == SDL_CONTROLLERBUTTONUP) return event;
    if (taker == Taker::Scan) return continue_scan(event);
    const bool passes = taker == Taker::Menus || taker == Taker::Game;  // which may also open the menus
    return passes ? std::optional(event) : std::nullopt;
}

// Offers an event to one after the other. Whoever takes a press has it until it is let go: the one that closes a menu never
// reaches the game, however long it lasts.
Input::Taker Input::find_taker(const SDL_Event& event)
{
    switch (event.type) {
    case SDL_KEYDOWN:
        if (event.key.repeat && (!game_input_blocked || last_key_taker == Taker::Scan)) return Taker::Nobody;
        if (is_alt_enter(event.key.keysym)) return Taker::Nobody;
        break;
    case SDL_CONTROLLERDEVICEADDED:
    case SDL_CONTROLLERDEVICEREMOVED:
    case SDL_CONTROLLERSENSORUPDATE: return Taker::Nobody;
    case SDL_KEYMAPCHANGED: return Taker::Menus;  // whatever else waits for keys
    }
    if (scan || scan_just_ended) return Taker::Scan;

    const bool is_of_mouse = event.type >= SDL_MOUSEMOTION && event.type <= SDL_MOUSEWHEEL;  // which can't join, but can cancel
    const bool is_awaited = controls.is_awaiting_players() && !is_of_mouse;
    if (controls.assign_player_device(event) || is_awaited) return Taker::Assignment;
    return game_input_blocked ? Taker::Menus : Taker::Game;
}

std::optional<SDL_Event> Input::continue_scan(const SDL_Event& event)
{
    if (!scan) return {};
    const bool is_cancelled = scan->is_cancelled_by(event, controls);
    const std::optional<InputField> field = is_cancelled ? std::nullopt : scan->binding_from(event, controls);
    if (field) scan->store(*field, controls.get_player_profile_index(scan->player, scan->device), controls);

    // Once the controller is a player, which this press may make it, its own profile counts, and must not lack the binding.
    controls.assign_player_device(event);
    if (field && scan->device == InputDevice::Controller) {
        const bool is_axis = event.type == SDL_CONTROLLERAXISMOTION;
        const SDL_JoystickID id = is_axis ? event.caxis.which : event.cbutton.which;
        scan->store(*field, controls.get_controller_profile_for(id), controls);
    }

    if (is_cancelled || field) {
        scan.reset();
        scan_just_ended = true;
    }
    if (!field || event.type != SDL_CONTROLLERAXISMOTION) return {};
    SDL_Event axis_is_held = event;
    axis_is_held.type = axis_became_binding;
    return axis_is_held;
}

std::uint16_t Input::rumble_of(SDL_JoystickID id) const
{
    const std::lock_guard lock(mutex);
    for (int player = 0; player < max_players; ++player)
        if (controls.drives(id, player)) return motors[player].intensity();
    return 0;
}

void Input::finish_events()
{
    constexpr Uint32 until_the_next_round = 1'000'000;  // milliseconds
    for (auto& [id, open] : open_controllers)
        if (!open.rumble_unsupported)
            open.rumble_unsupported = SDL_GameControllerRumble(open.controller, 0, rumble_of(id), until_the_next_round) != 0;

    const bool background = dravik::background_input;
    if (bool(SDL_GetHintBoolean(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, SDL_FALSE)) != background)
        SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, background ? "1" : "0");

    const std::lock_guard lock(mutex);
    controls.register_pending_controller_kinds();  // the settings may have changed
    scan_just_ended = false;
}

void Input::poll_input()
{
    const std::lock_guard lock(mutex);
    for (int player = 0; player < max_players; ++player)
        ports[player] = game_input_blocked ? PortState{} : devices.read(player, controls);
    devices.forget_taps();
}

static bool is_port(int port) { return port >= 0 && port < max_players; }

PortState Input::get_n64_input(int player) const
{
    const std::lock_guard lock(mutex);
    return is_port(player) ? ports[player] : PortState{};
}

bool Input::is_game_input_pressed(int player, GameInput input) const { return get_n64_input(player).pressed.test(int(input)); }

bool Input::has_player(int port) const
{
    const std::lock_guard lock(mutex);
    return port == 0 || (!controls.is_single_player_mode() && port < std::ssize(controls.current_players()));
}

void Input::set_rumble(int port, bool on)
{
    const std::lock_guard lock(mutex);
    if (is_port(port)) motors[port].is_on = on;
}

void Input::update_rumble()
{
    const std::lock_guard lock(mutex);
    for (Motor& motor : motors) motor.advance();
}

Controls Input::get_controls() const
{
    const std::lock_guard lock(mutex);
    return controls;
}

bool Input::toggles_menus(const SDL_Event& event) const
{
    const std::lock_guard lock(mutex);
    return controls.toggles_menus(event);
}

void Input::give_back(const SDL_Event& press)
{
    const std::lock_guard lock(mutex);
    devices.give_back(press);
}

void Input::change_controls(const std::function<void(Controls&)>& change)
{
    const std::lock_guard lock(mutex);
    change(controls);
}

static base::Path profiles_path() { return base::data_folder / "controls.json"; }

void Input::load()
{
    Profiles profiles = load_input_config(profiles_path());
    const std::lock_guard lock(mutex);
    controls.profiles = std::move(profiles);
}

base::Outcome Input::save() const { return save_input_config(profiles_path(), get_controls().profiles); }

void Input::start_scanning(const Scan& wanted)
{
    const std::lock_guard lock(mutex);
    scan = wanted;
    scan_just_ended = false;
}

void Input::cancel_scanning()
{
    const std::lock_guard lock(mutex);
    scan_just_ended |= scan.has_value();
    scan.reset();
}

bool Input::is_scanning() const
{
    const std::lock_guard lock(mutex);
    return scan.has_value();
}

bool Input::is_capturing_input() const
{
    const std::lock_guard lock(mutex);
    return scan || controls.is_awaiting_players();
}

}
