// Named sets of bindings, which of them each kind of controller uses, and who was given which device last.
#pragma once

#include "input/controller_identity.h"
#include "input/game_inputs.h"

#include <optional>
#include <vector>

namespace zarninput {

using Mappings = std::array<Bindings, game_input_count>;

struct InputProfile {
    std::string key, name;
    InputDevice device;
    bool custom = false;  // written into the file by the player, who may choose it from a list
    Mappings mappings = {};

    bool operator==(const InputProfile&) const = default;

    Bindings& bindings(GameInput input) { return mappings.at(int(input)); }
    const Bindings& bindings(GameInput input) const { return mappings.at(int(input)); }
    bool is_bound(GameInput input, InputField field) const;

    void clear_input_binding(GameInput input) { bindings(input) = {}; }
    void reset_input_binding(GameInput input) { bindings(input) = get_default_mapping(device, input); }
    void reset_bindings();
};

struct ControllerProfileEntry {
    ControllerIdentity identity;
    int profile;
};

inline constexpr int no_profile = -1;

// What players hold, in their order: a controller, or nothing for the keyboard.
using HeldDevices = std::vector<std::optional<ControllerIdentity>>;

// Both count when the settings let all devices drive player 1, and that of the keyboard also until somebody has it for himself. They
// always exist.
inline constexpr int sp_keyboard_profile_index = 0, sp_controller_profile_index = 1;

// Profiles are only added, so an index holds for the whole run.
class Profiles {
    std::vector<InputProfile> input_profiles;
    std::vector<ControllerProfileEntry> controller_profiles;

public:
    HeldDevices last_assignment;

    Profiles();  // those two, with the default bindings

    InputProfile& operator[](int index) { return input_profiles.at(index); }
    const InputProfile& operator[](int index) const { return input_profiles.at(index); }
    const std::vector<InputProfile>& all() const { return input_profiles; }

    // A profile that has this key already stays as it is.
    int add_input_profile(InputProfile profile);
    int find_input_profile(std::string_view key) const;
    std::vector<int> get_custom_profiles(InputDevice device) const;

    // Each player has a keyboard profile of their own, at first without bindings.
    int get_keyboard_mp_profile_index(int player) const;
    int get_or_create_keyboard_mp_profile(int player);
    bool is_keyboard_mp_profile(int index) const;

    const std::vector<ControllerProfileEntry>& controller_entries() const { return controller_profiles; }
    void set_controller_profile(const ControllerIdentity& identity, int profile);
    int get_controller_profile_index(const ControllerIdentity& identity) const;

    // A new kind of controller begins with what the player has set up for a single one.
    int ensure_controller_profile(const ControllerIdentity& identity);

    // For the second, third or fourth controller of a kind. It begins as a copy.
    int get_duplicate_controller_profile(int source, int number);
};

}
