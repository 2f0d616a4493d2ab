// How the tables of the program's options are written.
#pragma once

#include "settings/settings.h"

namespace dravik {

using namespace zarn::config;

using Effect = std::function<void(const ConfigValue& value)>;

struct OptionRow {
    ConfigOption option;
    std::vector<Effect> effects = {};  // once the player's choice holds
};

struct Choice {
    std::string key, label;

    Choice(const char* key) : key(key), label(key) {}
    Choice(const char* key, const char* label) : key(key), label(label) {}
};

// The choices have the values 0, 1, 2 and so on.
inline EnumOptionData one_of(const std::vector<Choice>& choices, std::uint32_t default_value)
{
    EnumOptionData data{{}, default_value};
    for (const Choice& choice : choices) data.values.push_back({std::uint32_t(data.values.size()), choice.key, choice.label});
    return data;
}

inline NumberOptionData percent(double default_value) { return {.percent = true, .default_value = default_value}; }

// The variable follows the option, or has a value for each of its choices.
template <class T> Effect sets(std::atomic<T>& variable)
{
    using Held = std::conditional_t<std::is_enum_v<T>, std::uint32_t, T>;
    return [&](const ConfigValue& value) { variable = T(std::get<Held>(value)); };
}
template <class T> Effect sets(std::atomic<T>& variable, std::vector<std::type_identity_t<T>> values)
{
    return [&variable, values = std::move(values)](const ConfigValue& value) {
        variable = values[std::get<std::uint32_t>(value)];
    };
}

// Never destroyed: other threads may use it until the program is gone.
Config& make_config(std::string name, std::string id, bool requires_confirmation, std::vector<OptionRow> rows);

}
