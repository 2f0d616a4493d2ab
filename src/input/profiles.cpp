#include "input/profiles.h"

#include <algorithm>

namespace zarninput {

bool InputProfile::is_bound(GameInput input, InputField field) const { return std::ranges::count(bindings(input), field) > 0; }

void InputProfile::reset_bindings()
{
    for (const GameInputInfo& info : game_inputs) reset_input_binding(info.input);
}

Profiles::Profiles()
    : input_profiles{{"keyboard_sp", "Keyboard (SP)", InputDevice::Keyboard},
                     {"controller_sp", "Controller (SP)", InputDevice::Controller}}
{
    for (InputProfile& profile : input_profiles) profile.reset_bindings();
}

int Profiles::add_input_profile(InputProfile profile)
{
    if (const int index = find_input_profile(profile.key); index != no_profile) return index;
    input_profiles.push_back(std::move(profile));
    return int(input_profiles.size()) - 1;
}

int Profiles::find_input_profile(std::string_view key) const
{
    const auto profile = std::ranges::find(input_profiles, key, &InputProfile::key);
    return profile == input_profiles.end() ? no_profile : int(profile - input_profiles.begin());
}

std::vector<int> Profiles::get_custom_profiles(InputDevice device) const
{
    std::vector<int> indices;
    for (int index = 0; index < std::ssize(input_profiles); ++index)
        if (input_profiles[index].custom && input_profiles[index].device == device) indices.push_back(index);
    return indices;
}

static constexpr char keyboard_mp_prefix[] = "keyboard_mp_player_";

static std::string make_keyboard_mp_profile_key(int player) { return keyboard_mp_prefix + std::to_string(player); }

int Profiles::get_keyboard_mp_profile_index(int player) const
{
    return find_input_profile(make_keyboard_mp_profile_key(player));
}

int Profiles::get_or_create_keyboard_mp_profile(int player)
{
    const std::string name = "Keyboard (Player " + std::to_string(player + 1) + ")";
    return add_input_profile({make_keyboard_mp_profile_key(player), name, InputDevice::Keyboard});
}

bool Profiles::is_keyboard_mp_profile(int index) const { return (*this)[index].key.starts_with(keyboard_mp_prefix); }

void Profiles::set_controller_profile(const ControllerIdentity& identity, int profile)
{
    for (ControllerProfileEntry& entry : controller_profiles) {
        if (!is_same_kind(entry.identity, identity)) continue;
        entry.profile = profile;
        return;
    }
    controller_profiles.push_back({identity, profile});
}

int Profiles::get_controller_profile_index(const ControllerIdentity& identity) const
{
    for (const ControllerProfileEntry& entry : controller_profiles)
        if (is_same_kind(entry.identity, identity)) return entry.profile;
    return no_profile;
}

int Profiles::ensure_controller_profile(const ControllerIdentity& identity)
{
    if (const int known = get_controller_profile_index(identity); known != no_profile) return known;
    const int index = add_input_profile({make_controller_profile_id(identity), "Controller", InputDevice::Controller, false,
                                         input_profiles[sp_controller_profile_index].mappings});
    set_controller_profile(identity, index);
    return index;
}

int Profiles::get_duplicate_controller_profile(int source, int number)
{
    const InputProfile& first = (*this)[source];
    const std::string digits = std::to_string(number);
    return add_input_profile(
        {first.key + "_" + digits, first.name + " " + digits, InputDevice::Controller, false, first.mappings});
}

}
