// Options that the player sets, in groups. Each group has a file of its own.
#pragma once

#include "base/files.h"

#include <cstdint>
#include <functional>
#include <limits>
#include <mutex>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include <nlohmann/json_fwd.hpp>

namespace zarn::config {

// A kind's number is the place of its value and of its data in their variants.
enum class ConfigOptionType : std::uint32_t { None, Enum, Number, String, Bool };
using ConfigValue = std::variant<std::monostate, std::uint32_t, double, std::string, bool>;

struct EnumOptionValue {
    std::uint32_t value;
    std::string key;  // what the file holds
    std::string label;
};

bool is_same_key(std::string_view a, std::string_view b);  // in capitals or not

struct EnumOptionData {
    std::vector<EnumOptionValue> values;
    std::uint32_t default_value = 0;
    bool stored_as_number = false;  // the file holds the value, not its key
};

struct NumberOptionData {
    double min = 0, max = 100, step = 1;
    int precision = 0;  // digits behind the point; without any the file holds a whole number
    bool percent = false;
    double default_value = 0;
    bool is_open = false;  // the file may hold a number outside the range, which is only the slider's

    static constexpr int most_digits = std::numeric_limits<double>::digits10;

    double step_size() const { return step > 0 ? step : (max - min) / 100; }
    int needed_digits(double rounding_error) const;  // behind the point, for all that the slider can reach
};

struct StringOptionData {
    std::string default_value;
};

struct BoolOptionData {
    bool default_value = false;
};

struct ConfigOption {
    std::string id, name, description;
    std::variant<std::monostate, EnumOptionData, NumberOptionData, StringOptionData, BoolOptionData> data;
    bool hidden = false;  // one that is declared so is never shown

    // How the menu shows it now.
    bool disabled = false;
    std::string disabled_reason = {};
    std::set<std::uint32_t> disabled_values = {};

    ConfigOptionType type() const { return ConfigOptionType(data.index()); }
    ConfigValue default_value() const;
};

enum class OptionChangeContext : std::uint32_t {
    Load,       // from the file or the declaration
    Temporary,  // still pending
    Permanent,
};
using OptionChangeCallback = std::function<void(const ConfigValue& value, const ConfigValue& old, OptionChangeContext context)>;

enum class ConfigOptionUpdateType : std::uint32_t { Disabled, Hidden, DisabledReason, EnumValueDisabled, Value, Description };
using ConfigOptionUpdates = std::set<std::pair<std::size_t, ConfigOptionUpdateType>>;  // by the option's index

// A group of options. If it asks for confirmation, what the player chooses stays pending until it is saved.
// Any thread may use it. It gives copies, and its callbacks run on the thread that changes something, without its lock.
class Config {
public:
    const std::string name, id;
    const bool requires_confirmation = false;
    std::function<void()> applied_callback;  // when applied values may have changed; set before other threads come

    Config(std::string name, std::string id, bool requires_confirmation);
    Config(std::string mod_id, std::string mod_version);

    // Before the file is read. A callback at once gets the value that the option has.
    void add_option(ConfigOption option);
    void add_option_change_callback(std::string_view id, OptionChangeCallback callback);

    // How the option stands in the file, in place of what its kind does there.
    void set_option_serializer(std::string_view id, std::function<nlohmann::json(const ConfigValue&)> serializer);
    void set_option_deserializer(std::string_view id, std::function<ConfigValue(const nlohmann::json&)> deserializer);

    // The option is disabled or hidden while another, its source, holds one of these values.
    void add_option_disable_dependency(std::string_view id, std::string_view source, std::vector<ConfigValue> values);
    void add_option_hide_dependency(std::string_view id, std::string_view source, std::vector<ConfigValue> values);

    bool has_option(std::string_view id) const;

    // Asking for an option that is not there throws std::out_of_range.
    std::vector<ConfigOption> get_options() const;
    ConfigOption get_option(std::string_view id) const;

    // An unknown option has no value and takes none.
    ConfigValue get_option_value(std::string_view id) const;
    ConfigValue get_temp_option_value(std::string_view id) const;  // the pending one
    void set_option_value(std::string_view id, ConfigValue value);

    bool has_unapplied_changes() const;
    void apply_option(std::string_view id);          // without saving
    base::Outcome save_option(std::string_view id);  // applies it, and leaves what else is pending
    void revert_temp_config();
    base::Outcome save_config();  // applies all that is pending, also when the file can't be written
    bool load_config();           // false when the file is another mod's, or the id is no name for a file

    void set_option_disabled(std::string_view id, bool disabled);
    void set_option_disabled_reason(std::string_view id, std::string reason);
    void set_option_description(std::string_view id, std::string description);
    void set_enum_option_value_disabled(std::string_view id, std::uint32_t value, bool disabled);
    ConfigOptionUpdates take_option_updates();  // what the menu has to show anew

private:
    struct Option : ConfigOption {
        ConfigValue applied, pending;  // the same in a group without confirmation
        std::vector<OptionChangeCallback> callbacks;
        std::function<nlohmann::json(const ConfigValue&)> serializer;
        std::function<ConfigValue(const nlohmann::json&)> deserializer;
    };
    struct Dependency {
        std::size_t dependent, source;
        std::vector<ConfigValue> values;
        bool ConfigOption::* state;
        ConfigOptionUpdateType update;
    };

    // What is left to do once the lock is free.
    class Changes {
        std::vector<std::function<void()>> calls;

    public:
        void add(const Option& option, const ConfigValue& old, OptionChangeContext context);
        void report() const;
    };

    const bool is_mod_config = false;
    const std::string mod_version;

    mutable std::mutex file_mutex;  // held while the file is written; taken before the other
    mutable std::mutex mutex;
    std::vector<Option> options;
    std::vector<Dependency> dependencies;
    ConfigOptionUpdates updates;

    // With the lock held.
    const Option* find(std::string_view id) const;
    Option* find(std::string_view id) { return const_cast<Option*>(std::as_const(*this).find(id)); }
    std::size_t index_of(const Option& option) const { return std::size_t(&option - options.data()); }
    void update_dependents(std::size_t source);
    void take_values(const nlohmann::json& values, Changes& changes);
    nlohmann::json values_to_json() const;

    void add_dependency(std::string_view id, std::string_view source, std::vector<ConfigValue> values,
                        bool ConfigOption::* state, ConfigOptionUpdateType update);
    template <class Change> void show(std::string_view id, ConfigOptionUpdateType update, const Change& change);
    base::Outcome write_file() const;
    void report_applied() const;
};

}
