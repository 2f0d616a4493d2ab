// How a group of options stands in its file.

#include "base/version.h"
#include "settings/options.h"

#include "base/errors.h"
#include "base/folders.h"

#include <algorithm>
#include <cmath>
#include <sstream>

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

bool is_same_key(std::string_view a, std::string_view b)
{
    const auto capital = [](char letter) { return letter >= 'a' && letter <= 'z' ? char(letter - 'a' + 'A') : letter; };
    return std::ranges::equal(a, b, {}, capital, capital);
}

// Players edit these files, and other versions of the program write them: what an option can't have becomes its default.
static ConfigValue value_from(const ConfigOption& option, const json& member)
{
    if (const auto* const choices = std::get_if<EnumOptionData>(&option.data)) {
        const auto is_chosen = [&](const EnumOptionValue& choice) {
            if (choices->stored_as_number) return member == choice.value;
            return member.is_string() && is_same_key(member.get_ref<const std::string&>(), choice.key);
        };
        const auto choice = std::ranges::find_if(choices->values, is_chosen);
        if (choice != choices->values.end()) return choice->value;
    }
    if (const auto* const number = std::get_if<NumberOptionData>(&option.data); number && member.is_number()) {
        const double value = member.get<double>();
        return number->is_open ? value : std::clamp(value, number->min, number->max);
    }
    if (option.type() == ConfigOptionType::String && member.is_string()) return member.get<std::string>();
    if (option.type() == ConfigOptionType::Bool && member.is_boolean()) return member.get<bool>();
    return option.default_value();
}

// An older file may lack what the option's own deserializer looks for.
static ConfigValue value_in_own_form(const auto& option, const json& member)
try {
    return option.deserializer(member);
} catch (const std::exception&) {
    return option.default_value();
}

// Never a copy: that recurses as deep as the file nests.
static const json& member_of(const json& object, const std::string& name)
{
    static const json missing;
    const auto member = object.find(name);
    return member == object.end() ? missing : *member;
}

// Only the first value counts: who edits the file may leave something behind it.
static json parse_document(const std::string& text)
try {
    json document;
    std::istringstream(text) >> document;
    return document;
} catch (const json::exception&) {
    return {};
}

static base::Path file_of(const Config& config, bool is_mod_config)
{
    return (is_mod_config ? base::data_folder / "mod_config" : base::data_folder) / (config.id + ".json");
}

void Config::set_option_serializer(std::string_view id, std::function<json(const ConfigValue&)> serializer)
{
    const std::lock_guard lock(mutex);
    if (Option* const option = find(id)) option->serializer = std::move(serializer);
}

void Config::set_option_deserializer(std::string_view id, std::function<ConfigValue(const json&)> deserializer)
{
    const std::lock_guard lock(mutex);
    if (Option* const option = find(id)) option->deserializer = std::move(deserializer);
}

json Config::values_to_json() const
{
    json values = json::object();
    for (const Option& option : options)
        if (json member = option.serializer ? option.serializer(option.applied) : to_json(option, option.applied);
            !member.is_null())
            values[option.id] = std::move(member);
    if (!is_mod_config) return values;
    return {{"mod_id", id}, {"mod_version", mod_version}, {"zarn_version", base::program_version}, {"storage", values}};
}

base::Outcome Config::write_file() const
{
    if (!base::is_plain_name(id)) return {std::make_error_code(std::errc::invalid_argument)};
    const std::lock_guard file_lock(file_mutex);
    std::string text;
    {
        const std::lock_guard lock(mutex);
        text = values_to_json().dump(4, ' ', false, json::error_handler_t::replace);
    }
    return base::write_file_safely(file_of(*this, is_mod_config), text);
}

void Config::take_values(const json& values, Changes& changes)
{
    const std::lock_guard lock(mutex);
    for (Option& option : options) {
        const json& member = member_of(values, option.id);
        option.applied = option.pending = option.deserializer ? value_in_own_form(option, member) : value_from(option, member);
        changes.add(option, option.pending, OptionChangeContext::Load);
    }
    for (std::size_t i = 0; i < options.size(); ++i) update_dependents(i);
    updates.clear();
}

bool Config::load_config()
{
    if (!base::is_plain_name(id)) return false;
    json document;
    bool is_damaged = false;
    const auto is_sound = [&](const std::string& text) {
        document = parse_document(text);
        is_damaged |= !document.is_object();
        return document.is_object();
    };
    const base::Path path = file_of(*this, is_mod_config);
    const bool is_found = base::read_document(path, is_sound).has_value();
    if (is_damaged)
        base::report_error(path.string() + " is damaged. " +
                           (is_found ? "The settings saved before are used." : "The default settings are used."));
    if (!is_found) document = json::object();

    const json& values = is_mod_config && is_found ? member_of(document, "storage") : document;
    if (is_mod_config && is_found && (member_of(document, "mod_id") != id || !values.is_object())) return false;
    Changes changes;
    take_values(values, changes);
    changes.report();
    report_applied();

    if (is_damaged && is_found) base::put_aside(path);                            // else it would replace the good backup
    if (is_damaged || (!is_found && !is_mod_config)) std::ignore = write_file();  // nothing is lost if that fails
    return true;
}

}
