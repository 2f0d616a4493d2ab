// What a mod says of itself in its "mod.json".
#pragma once

#include "base/version.h"
#include "settings/options.h"

namespace zarn::mods {

struct Dependency {
    std::string mod_id;
    base::Version version;  // the lowest that will do
    bool optional = false;
};

// A library of the PC that lies beside the mod, and the functions that the mod calls in it.
struct NativeLibraryManifest {
    std::string name;
    std::vector<std::string> exports;
};

// An option is disabled or hidden while its source holds one of these values.
struct OptionDependency {
    std::string option, source;
    std::vector<config::ConfigValue> values;
};

struct ConfigSchema {
    std::vector<config::ConfigOption> options;
    std::vector<OptionDependency> disabled_from, hidden_from;
};

struct ModManifest {
    std::string mod_id, display_name, description, short_description;
    base::Version version;
    std::vector<std::string> authors;
    std::vector<Dependency> dependencies;
    bool enabled_by_default = true, custom_gamemode = false;
    std::optional<std::string> game_id;  // a texture pack without a manifest is for any
    base::Version minimum_zarn_version;
    std::vector<NativeLibraryManifest> native_libraries;
    ConfigSchema config_schema;

    bool is_for(const std::string& game) const { return !game_id || game_id == game; }
    const Dependency* find_dependency(std::string_view id) const;
};

// Throws an OpenFailure for the first thing that is wrong.
ModManifest parse_mod_manifest(std::string_view text);

// For a texture pack that has none.
ModManifest default_manifest(const base::Path& path);

}
