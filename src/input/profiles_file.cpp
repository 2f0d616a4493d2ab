#include "input/profiles_file.h"

#include "base/log.h"

#include <algorithm>
#include <cmath>

#include <nlohmann/json.hpp>

namespace zarninput {

using nlohmann::json;

static constexpr int file_version = 3;

// Null where there is none. It is never copied, since a copy of deeply nested values would overflow the stack.
static const json& member(const json& object, const char* name)
{
    static const json none;
    const auto found = object.find(name);
    return found == object.end() ? none : *found;
}

static std::string text_of(const json& value) { return value.is_string() ? value.get<std::string>() : ""; }

static std::optional<std::int32_t> number_of(const json& value)
{
    if (!value.is_number()) return {};
    const double number = std::trunc(value.get<double>());
    if (number < INT32_MIN || number > INT32_MAX) return {};
    return std::int32_t(number);
}

static InputField read_binding(const json& binding)
{
    const json& id_member = member(binding, "input_id");
    const auto type = number_of(member(binding, "input_type"));
    const auto id = id_member.is_boolean() ? std::int32_t(id_member.get<bool>()) : number_of(id_member);
    return type && id ? InputField{InputType(*type), *id} : InputField{};
}

static void load_profile_mappings(const json& mappings, InputProfile& profile)
{
    for (const GameInputInfo& info : game_inputs) {
        const json& stored = member(mappings, info.enum_name);
        if (!stored.is_array()) {
            profile.reset_input_binding(info.input);
            continue;
        }
        Bindings& bindings = profile.bindings(info.input);
        for (std::size_t i = 0; i < bindings.size(); ++i)
            bindings[i] = i < stored.size() ? read_binding(stored[i]) : InputField{};
    }
}

static void read_profile(const json& element, Profiles& profiles)
{
    const json& device = member(element, "device");
    const json& custom = member(element, "custom");
    const InputProfile profile{text_of(member(element, "key")), text_of(member(element, "name")),
                               text_of(device) == "Keyboard" ? InputDevice::Keyboard : InputDevice::Controller,
                               custom.is_boolean() && custom.get<bool>()};
    if (profile.key.empty() || profile.name.empty() || device.is_null()) return;
    load_profile_mappings(member(element, "mappings"), profiles[profiles.add_input_profile(profile)]);
}

static std::optional<ControllerIdentity> read_identity(const json& guid)
{
    const json& serial = member(guid, "serial");
    const auto vendor = number_of(member(guid, "vendor")), product = number_of(member(guid, "product"));
    const auto version = number_of(member(guid, "version")), crc16 = number_of(member(guid, "crc16"));
    if (!serial.is_string() || !vendor || !product || !version || !crc16) return {};
    return ControllerIdentity{text_of(serial), *vendor, *product, *version, *crc16};
}

static void read_controller(const json& element, Profiles& profiles)
{
    const std::optional<ControllerIdentity> identity = read_identity(member(element, "guid"));
    const int profile = profiles.find_input_profile(text_of(member(element, "profile")));
    if (identity && profile != no_profile && profiles[profile].device == InputDevice::Controller)
        profiles.set_controller_profile(*identity, profile);
}

// Null stands for the keyboard. Without one of the players, the others would change their places.
static HeldDevices read_players(const json& players)
{
    HeldDevices held;
    for (const json& guid : players) {
        held.push_back(read_identity(guid));
        if (!held.back() && !guid.is_null()) return {};
    }
    return held;
}

static void keep_menus_in_reach(InputProfile& profile)
{
    const auto works = [&](const InputField& field) { return field.belongs_to(profile.device); };
    for (const GameInputInfo& info : game_inputs)
        if (!is_input_clearable(info.input) && std::ranges::none_of(profile.bindings(info.input), works))
            profile.reset_input_binding(info.input);
}

Profiles load_input_config(const base::Path& path)
{
    json document;
    const auto is_sound = [&](const std::string& text) {
        document = json::parse(text, nullptr, false);
        const bool has_profiles = document.contains("version") ? member(document, "profiles").is_array() : document.is_object();
        if (!has_profiles) base::log("[input] a damaged copy of %s is passed over", path.c_str());
        return has_profiles;
    };
    Profiles profiles;
    if (!base::read_document(path, is_sound)) return profiles;

    if (document.contains("version")) {
        for (const json& element : member(document, "profiles")) read_profile(element, profiles);
        for (const json& element : member(document, "controllers")) read_controller(element, profiles);
        profiles.last_assignment = read_players(member(document, "players"));
    } else {  // from before there were profiles
        load_profile_mappings(member(document, "keyboard"), profiles[sp_keyboard_profile_index]);
        load_profile_mappings(member(document, "controller"), profiles[sp_controller_profile_index]);
    }
    for (int index = 0; index < std::ssize(profiles.all()); ++index) {
        const bool awaits_its_player = profiles.is_keyboard_mp_profile(index) && profiles[index].mappings == Mappings{};
        if (!awaits_its_player) keep_menus_in_reach(profiles[index]);
    }
    return profiles;
}

static json to_json(const InputProfile& profile)
{
    json mappings;
    for (const GameInputInfo& info : game_inputs)
        for (const InputField& field : profile.bindings(info.input))
            mappings[info.enum_name].push_back({{"input_type", std::int32_t(field.input_type)}, {"input_id", field.input_id}});
    return {{"key", profile.key},
            {"name", profile.name},
            {"device", profile.device == InputDevice::Keyboard ? "Keyboard" : "Controller"},
            {"custom", profile.custom},
            {"mappings", mappings}};
}

static json to_json(const ControllerIdentity& identity)
{
    return {{"serial", identity.serial},
            {"vendor", identity.vendor},
            {"product", identity.product},
            {"version", identity.version},
            {"crc16", identity.crc16}};
}

base::Outcome save_input_config(const base::Path& path, const Profiles& profiles)
{
    json document = {{"version", file_version}, {"profiles", json::array()}, {"controllers", json::array()}};
    for (const InputProfile& profile : profiles.all()) document["profiles"].push_back(to_json(profile));
    for (const auto& [identity, profile] : profiles.controller_entries())
        document["controllers"].push_back({{"guid", to_json(identity)}, {"profile", profiles[profile].key}});
    for (const std::optional<ControllerIdentity>& held : profiles.last_assignment)
        document["players"].push_back(held ? to_json(*held) : json());
    // A controller's serial may be any bytes.
    return base::write_file_safely(path, document.dump(4, ' ', false, json::error_handler_t::replace));
}

}
