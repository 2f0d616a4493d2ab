// A mod that was found in the folder of mods. Only the values of its options change, so any thread may keep it.
#pragma once

#include "mods/files/manifest.h"

#include <memory>

namespace zarn::mods {

// The id of the option by which a mod leaves it to the player whether its textures are used: a switch, or a choice of two.
constexpr char texture_pack_option[] = "_zarn_texture_pack_enabled";

// Whether it is that option, and has two states. With `report` the player is told when it has the id but not the states.
bool validate_texture_pack_option(const config::ConfigOption& option, bool report);

struct Mod {
    base::Path path;
    ModManifest manifest;
    bool has_code = false, has_rom_patch = false, has_texture_pack = false;
    std::string thumbnail;
    std::shared_ptr<config::Config> config;  // with the defaults, until it is loaded

    const std::string& id() const { return manifest.mod_id; }
    bool uses_texture_pack() const;
};

using ModPointer = std::shared_ptr<const Mod>;

// A folder or a package, whose name may be another than the one that it will have. Throws an OpenFailure.
Mod open_mod(const base::Path& path, const base::Path& name);

base::Path get_mods_folder();

}
