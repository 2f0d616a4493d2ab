#include "mods/files/config_schema.h"

#include "mods/files/json_fields.h"

namespace zarn::mods {

using namespace config;
using enum ModOpenError;

static const EnumOptionValue* find_value(const EnumOptionData& data, std::string_view key)
{
    const auto found = std::ranges::find_if(data.values, [&](const auto& value) { return is_same_key(value.key, key); });
    return found == data.values.end() ? nullptr : &*found;
}

static EnumOptionData parse_enum(const JsonFields& fields)
{
    EnumOptionData data;
    for (const std::string& key : fields.optional<Texts>("options")) {
        if (find_value(data, key)) throw OpenFailure{DuplicateEnumStrings, "options"};
        data.values.push_back({std::uint32_t(data.values.size()), key, key});
    }
    if (!fields.object.contains("default")) return data;
    const EnumOptionValue* const chosen = find_value(data, fields.required<std::string>("default"));
    if (!chosen) throw OpenFailure{InvalidConfigSchemaDefault, "default"};
    data.default_value = chosen->value;
    return data;
}

static NumberOptionData parse_number(const JsonFields& fields)
{
    NumberOptionData data;
    data.min = fields.optional<double>("min");
    data.max = std::max(data.min, fields.optional<double>("max"));
    data.is_open = data.min == data.max || !fields.object.contains("max");
    data.default_value = fields.optional("default", std::clamp(0.0, data.min, data.max));
    data.min = std::min(data.min, data.default_value);  // else the next start would change the value
    data.max = std::max(data.max, data.default_value);
    data.step = fields.optional<double>("step");
    constexpr double rounding_error = 1e-9;
    const double digits = fields.optional<double>("precision", data.needed_digits(rounding_error));
    data.precision = int(std::clamp<double>(digits, 0, data.most_digits));
    data.percent = fields.optional<bool>("percent");
    return data;
}

static ConfigOption parse_option(const json& object)
{
    const JsonFields fields{object, MissingConfigSchemaField, IncorrectConfigSchemaType};
    ConfigOption option;
    option.id = fields.required<std::string>("id");
    option.name = fields.required<std::string>("name");
    option.description = fields.optional<std::string>("description");
    const std::string type = fields.required<std::string>("type");
    if (type == "Enum") option.data = parse_enum(fields);
    else if (type == "Number") option.data = parse_number(fields);
    else if (type == "String") option.data = StringOptionData{fields.optional<std::string>("default")};
    else if (type == "Bool") option.data = BoolOptionData{fields.optional<bool>("default")};
    else throw OpenFailure{IncorrectConfigSchemaType, "type"};
    return option;
}

// The list of an enumeration ends at the first key that it doesn't have.
static std::vector<ConfigValue> matching_values(const ConfigOption& source, const json& matches)
{
    if (source.type() == ConfigOptionType::Bool && matches.is_boolean()) return {matches.get<bool>()};
    std::vector<ConfigValue> values;
    if (source.type() != ConfigOptionType::Enum || !holds<Texts>(matches)) return values;
    for (const std::string& key : matches.get<Texts>()) {
        const EnumOptionValue* const value = find_value(std::get<EnumOptionData>(source.data), key);
        if (!value) break;
        values.emplace_back(value->value);
    }
    return values;
}

static OptionDependency parse_dependency(const json& object, const char* key, const ConfigSchema& schema, ModOpenError error)
{
    const json* const id = find_member(object[key], "id");
    const json* const matches = find_member(object[key], "matches");
    if (!id || !id->is_string() || !matches) throw OpenFailure{error, key};
    const auto source = std::ranges::find(schema.options, id->get<std::string>(), &ConfigOption::id);
    if (source == schema.options.end()) throw OpenFailure{error, key};
    OptionDependency dependency{object["id"], source->id, matching_values(*source, *matches)};
    if (dependency.values.empty()) throw OpenFailure{error, key};
    return dependency;
}

ConfigSchema parse_config_schema(const json& options)
{
    ConfigSchema schema;
    for (const json& object : options) {
        // An id has one value, so a second option under it would be handed one of the first one's type.
        ConfigOption option = parse_option(object);
        if (!std::ranges::count(schema.options, option.id, &ConfigOption::id)) schema.options.push_back(std::move(option));
    }
    for (const json& object : options) {
        if (object.contains("disabled_from"))
            schema.disabled_from.push_back(parse_dependency(object, "disabled_from", schema, InvalidDisableOptionDependency));
        if (object.contains("hidden_from"))
            schema.hidden_from.push_back(parse_dependency(object, "hidden_from", schema, InvalidHiddenOptionDependency));
    }
    return schema;
}

}
