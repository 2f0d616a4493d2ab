#include "mods/mod.h"

#include "base/folders.h"
#include "mods/errors.h"
#include "mods/mod_files.h"

namespace zarn::mods {

static std::shared_ptr<config::Config> make_config(const ModManifest& manifest)
{
    const auto made = std::make_shared<config::Config>(manifest.mod_id, to_string(manifest.version));
    const ConfigSchema& schema = manifest.config_schema;
    for (const config::ConfigOption& option : schema.options) made->add_option(option);
    for (const auto& [option, source, values] : schema.disabled_from)
        made->add_option_disable_dependency(option, source, values);
    for (const auto& [option, source, values] : schema.hidden_from) made->add_option_hide_dependency(option, source, values);
    return made;
}

Mod open_mod(const base::Path& path, const base::Path& name)
{
    const ModFiles files(path);
    const bool is_only_textures = files.is_package() && name.extension() == texture_pack_extension;
    Mod mod;
    mod.path = path;
    mod.has_texture_pack = files.has_texture_pack();
    if (const std::optional<std::string> text = files.read_file(manifest_file)) mod.manifest = parse_mod_manifest(*text);
    else if (files.file_exists(manifest_file)) throw OpenFailure{ModOpenError::FileError, manifest_file};
    else if (is_only_textures && mod.has_texture_pack) mod.manifest = default_manifest(name);
    else throw OpenFailure{ModOpenError::NoManifest};

    mod.has_code = !is_only_textures && (files.file_exists(symbol_file) || files.file_exists(binary_file));
    mod.has_rom_patch = !is_only_textures && files.file_exists(rom_patch_file);
    mod.thumbnail = files.read_file(files.file_exists("thumb.dds") ? "thumb.dds" : "thumb.png").value_or("");
    mod.config = make_config(mod.manifest);
    return mod;
}

bool Mod::uses_texture_pack() const
{
    const config::ConfigValue value = config->get_option_value(texture_pack_option);
    return has_texture_pack && value != config::ConfigValue(false) && value != config::ConfigValue(0u);
}

base::Path get_mods_folder() { return base::data_folder / "mods"; }

}
