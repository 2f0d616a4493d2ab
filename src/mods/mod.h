// A mod that was found in the folder of mods. Only the values of its options change, so any thread may keep it.
#pragma once

#include "mods/files/manifest.h"
#include "mods/files/mod_types.h"

#include <algorithm>
#include <memory>

namespace zarn::mods {

// The id of the option by which a mod leaves it to the player whether its textures are used: a switch, or a choice of two.
constexpr char texture_pack_option[] = "_zarn_texture_pack_enabled";

// Whether it is that option, and has two states. With `report` the player is told when it has the id but not the states.
bool validate_texture_pack_option(const config::ConfigOption& option, bool report);

struct Mod {
    base::Path path = {};  // none for one that came from memory
    std::optional<ModFiles> in_memory = {};
    ModManifest manifest = {};
    std::vector<ModContentTypeId> contents = {};
    std::string thumbnail = {};
    std::shared_ptr<config::Config> config = {};  // with the defaults, until it is loaded

    const std::string& id() const { return manifest.mod_id; }
    bool has(ModContentTypeId content) const { return std::ranges::count(contents, content) > 0; }
    ModFiles open_files() const { return in_memory ? *in_memory : ModFiles(path); }
    bool uses_texture_pack() const;
};

using ModPointer = std::shared_ptr<const Mod>;

// Both throw an OpenFailure. The first takes a folder or a package, whose name may be another than the one that it will have.
Mod open_mod(const base::Path& path, const base::Path& name, const ModTypes& types);
Mod open_mod(const ModFiles& in_memory, const ModTypes& types);

base::Path get_mods_folder();

}
