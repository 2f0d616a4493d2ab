#include "settings/options.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

namespace zarn::config {

ConfigValue ConfigOption::default_value() const
{
    return std::visit(
        [](const auto& kind) -> ConfigValue {
            if constexpr (requires { kind.default_value; }) return kind.default_value;
            else return {};
        },
        data);
}

// Behind the point, as somebody would write the number.
static int count_digits(double number, double rounding_error)
{
    const auto is_whole = [&](double value) { return std::abs(std::round(value) - value) <= rounding_error * std::abs(value); };
    int digits = 0;
    for (double scale = 1; digits < NumberOptionData::most_digits && !is_whole(number * scale); scale *= 10) ++digits;
    return digits;
}

int NumberOptionData::needed_digits(double rounding_error) const
{
    int digits = 0;
    for (const double reached : {step_size(), min, max, default_value})
        digits = std::max(digits, count_digits(reached, rounding_error));
    return digits;
}

Config::Config(std::string name, std::string id, bool requires_confirmation)
    : name(std::move(name)), id(std::move(id)), requires_confirmation(requires_confirmation)
{}

Config::Config(std::string mod_id, std::string mod_version)
    : name("Mod Config"), id(std::move(mod_id)), is_mod_config(true), mod_version(std::move(mod_version))
{}

void Config::Changes::add(const Option& option, const ConfigValue& old, OptionChangeContext context)
{
    if (context != OptionChangeContext::Load && option.pending == old) return;
    for (const OptionChangeCallback& callback : option.callbacks)
        calls.push_back([callback, value = option.pending, old, context] { callback(value, old, context); });
}

void Config::Changes::report() const
{
    for (const auto& call : calls) call();
}

void Config::report_applied() const
{
    if (applied_callback) applied_callback();
}

const Config::Option* Config::find(std::string_view id) const
{
    const auto found = std::ranges::find(options, id, &Option::id);
    return found == options.end() ? nullptr : &*found;
}

void Config::add_option(ConfigOption option)
{
    const std::lock_guard lock(mutex);
    const ConfigValue value = option.default_value();
    options.push_back({std::move(option), value, value, {}, {}, {}});
}

void Config::add_option_change_callback(std::string_view id, OptionChangeCallback callback)
{
    ConfigValue value;
    {
        const std::lock_guard lock(mutex);
        Option* const option = find(id);
        if (!option) return;
        option->callbacks.push_back(callback);
        value = option->pending;
    }
    callback(value, value, OptionChangeContext::Load);
}

void Config::add_option_disable_dependency(std::string_view id, std::string_view source, std::vector<ConfigValue> values)
{
    add_dependency(id, source, std::move(values), &ConfigOption::disabled, ConfigOptionUpdateType::Disabled);
}

void Config::add_option_hide_dependency(std::string_view id, std::string_view source, std::vector<ConfigValue> values)
{
    add_dependency(id, source, std::move(values), &ConfigOption::hidden, ConfigOptionUpdateType::Hidden);
}

void Config::add_dependency(std::string_view id, std::string_view source, std::vector<ConfigValue> values,
                            bool ConfigOption::* state, ConfigOptionUpdateType update)
{
    const std::lock_guard lock(mutex);
    const Option* const dependent = find(id);
    const Option* const other = find(source);
    const bool is_always_hidden = update == ConfigOptionUpdateType::Hidden && dependent && dependent->hidden;
    if (!dependent || !other || is_always_hidden) return;
    dependencies.push_back({index_of(*dependent), index_of(*other), std::move(values), state, update});
}

// An option with several sources is disabled while any of them says so.
void Config::update_dependents(std::size_t source)
{
    for (const Dependency& changed : dependencies) {
        if (changed.source != source) continue;
        const bool state = std::ranges::any_of(dependencies, [&](const Dependency& other) {
            return other.dependent == changed.dependent && other.update == changed.update &&
                   std::ranges::count(other.values, options[other.source].pending) > 0;
        });
        if (std::exchange(options[changed.dependent].*changed.state, state) != state)
            updates.insert({changed.dependent, changed.update});
    }
}

bool Config::has_option(std::string_view id) const
{
    const std::lock_guard lock(mutex);
    return find(id) != nullptr;
}

std::vector<ConfigOption> Config::get_options() const
{
    const std::lock_guard lock(mutex);
    return {options.begin(), options.end()};
}

ConfigOption Config::get_option(std::string_view id) const
{
    const std::lock_guard lock(mutex);
    if (const Option* const option = find(id)) return *option;
    throw std::out_of_range("Option ID not found: " + std::string(id));
}

ConfigValue Config::get_option_value(std::string_view id) const
{
    const std::lock_guard lock(mutex);
    const Option* const option = find(id);
    return option ? option->applied : ConfigValue();
}

ConfigValue Config::get_temp_option_value(std::string_view id) const
{
    const std::lock_guard lock(mutex);
    const Option* const option = find(id);
    return option ? option->pending : ConfigValue();
}

void Config::set_option_value(std::string_view id, ConfigValue value)
{
    Changes changes;
    {
        const std::lock_guard lock(mutex);
        Option* const option = find(id);
        if (!option || value.index() != option->data.index()) return;
        const ConfigValue old = std::exchange(option->pending, std::move(value));
        if (!requires_confirmation) option->applied = option->pending;
        changes.add(*option, old, requires_confirmation ? OptionChangeContext::Temporary : OptionChangeContext::Permanent);
        update_dependents(index_of(*option));
    }
    changes.report();
    if (!requires_confirmation) report_applied();
}

bool Config::has_unapplied_changes() const
{
    const std::lock_guard lock(mutex);
    return std::ranges::any_of(options, [](const Option& option) { return option.pending != option.applied; });
}

void Config::apply_option(std::string_view id)
{
    Changes changes;
    {
        const std::lock_guard lock(mutex);
        Option* const option = find(id);
        if (!option) return;
        changes.add(*option, std::exchange(option->applied, option->pending), OptionChangeContext::Permanent);
        updates.insert({index_of(*option), ConfigOptionUpdateType::Value});
    }
    changes.report();
    report_applied();
}

base::Outcome Config::save_option(std::string_view id)
{
    apply_option(id);
    return write_file();
}

void Config::revert_temp_config()
{
    Changes changes;
    {
        const std::lock_guard lock(mutex);
        for (Option& option : options) {
            changes.add(option, std::exchange(option.pending, option.applied), OptionChangeContext::Temporary);
            updates.insert({index_of(option), ConfigOptionUpdateType::Value});
        }
        for (std::size_t i = 0; i < options.size(); ++i) update_dependents(i);
    }
    changes.report();
}

base::Outcome Config::save_config()
{
    Changes changes;
    {
        const std::lock_guard lock(mutex);
        for (Option& option : options)
            changes.add(option, std::exchange(option.applied, option.pending), OptionChangeContext::Permanent);
    }
    changes.report();
    report_applied();
    return write_file();
}

template <class Change> void Config::show(std::string_view id, ConfigOptionUpdateType update, const Change& change)
{
    const std::lock_guard lock(mutex);
    Option* const option = find(id);
    if (!option) return;
    change(*option);
    updates.insert({index_of(*option), update});
}

void Config::set_option_disabled(std::string_view id, bool disabled)
{
    show(id, ConfigOptionUpdateType::Disabled, [&](Option& option) { option.disabled = disabled; });
}

void Config::set_option_disabled_reason(std::string_view id, std::string reason)
{
    show(id, ConfigOptionUpdateType::DisabledReason, [&](Option& option) { option.disabled_reason = std::move(reason); });
}

void Config::set_option_description(std::string_view id, std::string description)
{
    show(id, ConfigOptionUpdateType::Description, [&](Option& option) { option.description = std::move(description); });
}

void Config::set_enum_option_value_disabled(std::string_view id, std::uint32_t value, bool disabled)
{
    show(id, ConfigOptionUpdateType::EnumValueDisabled, [&](Option& option) {
        if (disabled) option.disabled_values.insert(value);
        else option.disabled_values.erase(value);
    });
}

ConfigOptionUpdates Config::take_option_updates()
{
    const std::lock_guard lock(mutex);
    return std::exchange(updates, {});
}

}
