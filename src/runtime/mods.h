// The mod manager, as the rest of the program reaches it.
#pragma once

#include "base/files.h"
#include "base/version.h"
#include "settings/options.h"

#include <memory>
#include <optional>

namespace zarn::mods {

enum class KnownIssueType : std::uint32_t { None, Integrated, BadVersion, BadMod };
const char* known_issue_to_string(KnownIssueType issue);

// Mods know these numbers.
enum class DependencyStatus : std::uint32_t { Met, NotDeclared, NotFound, WrongVersion };

struct Dependency {
    std::string mod_id;
    base::Version version;  // the lowest that will do
    bool optional = false;
};

struct ModDetails {
    std::string mod_id, display_name, description, short_description;
    base::Version version;
    std::vector<std::string> authors;
    std::vector<Dependency> dependencies;
    bool runtime_toggleable = false, enabled_by_default = false, custom_gamemode = false;
};

struct ModOpenErrorDetails {
    base::Path path;
    std::string error, parameter;
};

// Answers as if there were no mods; the mod system derives the one that finds them. An index is a mod's place among those
// that are open, and an empty game means any.
class ModContext {
public:
    using Id = const std::string&;
    virtual ~ModContext() = default;

    virtual void register_game(Id) {}
    virtual std::vector<ModOpenErrorDetails> scan_mods(const base::Path& /*folder*/) { return {}; }
    virtual void load_mods_config() {}  // which are enabled, and in what order
    virtual void close_mods() {}

    virtual void enable_mod(Id, bool /*enabled*/) {}
    virtual bool is_mod_enabled(Id) { return false; }
    virtual bool is_mod_auto_enabled(Id) { return false; }  // another one needs it
    virtual void set_mod_index(Id /*game*/, Id, std::size_t /*index*/) {}
    virtual std::size_t get_mod_order_index(Id) { return std::size_t(-1); }

    virtual std::optional<ModDetails> get_mod_details(Id) { return {}; }
    virtual std::vector<ModDetails> get_all_mod_details(Id /*game*/) { return {}; }
    virtual std::size_t num_custom_gamemode_mods(Id /*game*/, bool /*count_all*/) { return 0; }
    virtual std::string get_latest_game_mode() { return {}; }
    virtual void set_latest_game_mode(Id) {}
    virtual KnownIssueType get_mod_known_issue(Id) { return KnownIssueType::None; }
    virtual bool mod_has_known_issue(Id, const base::Version&) { return false; }

    virtual std::shared_ptr<config::Config> get_mod_config(Id) { return {}; }
    virtual std::vector<std::byte> get_mod_thumbnail(Id) { return {}; }
    virtual base::Path get_mod_path_from_id(Id) { return {}; }
    virtual std::string get_mod_id_from_filename(const base::Path&) { return {}; }

    // For the code of mods.
    virtual config::ConfigValue get_mod_config_value(std::size_t /*index*/, Id /*option*/) { return {}; }
    virtual std::string get_mod_id(std::size_t) { return {}; }
    virtual std::string get_mod_display_name(std::size_t) { return {}; }
    virtual base::Version get_mod_version(std::size_t) { return {}; }
    virtual base::Path get_mod_file_path(std::size_t) { return {}; }
    virtual DependencyStatus is_dependency_met(std::size_t, Id) { return DependencyStatus::NotDeclared; }
    virtual std::pair<std::string, std::string> get_mod_import_info(std::size_t, std::size_t /*import*/) { return {}; }
};

// The one manager, for a single expression: context()->enable_mod(id, true). Meanwhile nobody else has it, so nothing that
// runs in there may ask for it again.
class LockedContext {
    const std::lock_guard<std::mutex> lock;

public:
    LockedContext();
    ModContext* operator->() const;
};
inline LockedContext context() { return {}; }
void set_context(std::unique_ptr<ModContext> context);

base::Path get_mods_folder();
void init_mod_folders();
void scan_mods();  // anew, with a line of output for each that can't be opened

}
