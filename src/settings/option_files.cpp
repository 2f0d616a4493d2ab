// How a group of options stands in its file.

#include "settings/options.h"

#include "base/errors.h"
#include "base/folders.h"

#include <algorithm>
#include <cmath>

#include <nlohmann/json.hpp>

namespace zarn::config {

using nlohmann::json;

static json to_json(const ConfigOption& option, const ConfigValue& value)
{
    if (const auto* const choices = std::get_if<EnumOptionData>(&option.data)) {
        const std::uint32_t chosen = std::get<std::uint32_t>(value);
        if (choices->stored_as_number) return chosen;
        const auto choice = std::ranges::find(choices->values, chosen, &EnumOptionValue::value);
        return choice == choices->values.end() ? json() : json(choice->key);
    }
    if (const auto* const number = std::get_if<NumberOptionData>(&option.data)) {
        const double exact = std::get<double>(value);
        return number->precision == 0 ? json(std::int32_t(std::clamp(exact, -0x1p31, 0x1p31 - 1))) : json(exact);
    }
    if (const auto* const text = std::get_if<std::string>(&value)) return *text;
    if (const auto* const flag = std::get_if<bool>(&value)) return *flag;
    return {};
}

static bool same_key(std::string_view a, std::string_view b)
{
    const auto capital = [](char letter) { return letter >= 'a' && letter <= 'z' ? char(letter - 'a' + 'A') : letter; };
    return std::ranges::equal(a, b, {}, capital, capital);
}

// Players edit these files, and other versions of the program write them: what an option can't have becomes its default.
static ConfigValue from_json(const ConfigOption& option, const json& member)
{
    if (const auto* const choices = std::get_if<EnumOptionData>(&option.data)) {
        const auto is_chosen = [&](const EnumOptionValue& choice) {
            if (choices->stored_as_number) return member == choice.value;
            return member.is_string() && same_key(member.get_ref<const std::string&>(), choice.key);
        };
        const auto choice = std::ranges::find_if(choices->values, is_chosen);
        if (choice != choices->values.end()) return choice->value;
    }
    if (const auto* const number = std::get_if<NumberOptionData>(&option.data); number && member.is_number())
        return std::clamp(member.get<double>(), number->min, number->max);
    if (option.type() == ConfigOptionType::String && member.is_string()) return member.get<std::string>();
    if (option.type() == ConfigOptionType::Bool && member.is_boolean()) return member.get<bool>();
    return option.default_value();
}

static base::Path file_of(const Config& config, bool is_mod_config)
{
    return (is_mod_config ? base::data_folder / "mod_config" : base::data_folder) / (config.id + ".json");
}

json Config::values_to_json() const
{
    json values = json::object();
    for (const Option& option : options)
        if (json member = to_json(option, option.applied); !member.is_null()) values[option.id] = std::move(member);
    if (!is_mod_config) return values;
    return {{"mod_id", id}, {"mod_version", mod_version}, {"zarn_version", program_version}, {"storage", values}};
}

bool Config::write_file() const
{
    std::string text;
    {
        const std::lock_guard lock(mutex);
        text = values_to_json().dump(4, ' ', false, json::error_handler_t::replace);
    }
    return bool(base::write_file_safely(file_of(*this, is_mod_config), text));
}

void Config::take_values(const json& values, Changes& changes)
{
    const std::lock_guard lock(mutex);
    for (Option& option : options) {
        const auto member = values.find(option.id);
        option.applied = option.pending = from_json(option, member == values.end() ? json() : *member);
        changes.add(option, option.pending, OptionChangeContext::Load);
    }
    for (std::size_t i = 0; i < options.size(); ++i) update_dependents(i);
    updates.clear();
}

bool Config::load_config()
{
    json document;
    bool is_damaged = false;
    const auto is_sound = [&](const std::string& text) {
        document = json::parse(text, nullptr, false);
        is_damaged |= !document.is_object();
        return document.is_object();
    };
    const base::Path path = file_of(*this, is_mod_config);
    const bool is_found = base::read_document(path, is_sound).has_value();
    if (is_damaged)
        base::report_error(path.string() + " is damaged. " +
                           (is_found ? "The settings saved before are used." : "The default settings are used."));
    if (!is_found) document = json::object();

    if (is_mod_config && is_found) {
        const json storage = document.value("storage", json());
        if (document.value("mod_id", json()) != id || !storage.is_object()) return false;
        document = storage;
    }
    Changes changes;
    take_values(document, changes);
    changes.report();
    report_applied();
    if (!is_found && !is_mod_config) std::ignore = write_file();  // nothing is lost if that fails
    return true;
}

}
