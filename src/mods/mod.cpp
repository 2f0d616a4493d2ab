#include "mods/mod.h"

#include "base/errors.h"
#include "base/folders.h"
#include "mods/errors.h"
#include "mods/files/mod_files.h"

#include <algorithm>

namespace zarn::mods {

// Every start reads these of every mod, and a small package can unpack to much.
constexpr std::size_t largest_manifest = 1 << 20, largest_thumbnail = 16 << 20;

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
    if (const std::optional<std::string> text = files.read_file(manifest_file, largest_manifest))
        mod.manifest = parse_mod_manifest(*text);
    else if (files.file_exists(manifest_file)) throw OpenFailure{ModOpenError::FileError, manifest_file};
    else if (is_only_textures && mod.has_texture_pack) mod.manifest = default_manifest(name);
    else throw OpenFailure{ModOpenError::NoManifest};

    mod.has_code = !is_only_textures && (files.file_exists(symbol_file) || files.file_exists(binary_file));
    mod.has_rom_patch = !is_only_textures && files.file_exists(rom_patch_file);
    mod.thumbnail = files.read_file(files.file_exists("thumb.dds") ? "thumb.dds" : "thumb.png", largest_thumbnail).value_or("");
    mod.config = make_config(mod.manifest);
    return mod;
}

bool validate_texture_pack_option(const config::ConfigOption& option, bool report)
{
    if (option.id != texture_pack_option) return false;
    const auto* const choice = std::get_if<config::EnumOptionData>(&option.data);
    if (choice ? choice->values.size() == 2 : option.type() == config::ConfigOptionType::Bool) return true;
    if (report)
        base::report_error("Mod has the special config option id for enabling an HD texture pack (\"" + option.id +
                           "\"), but the config option " + (choice ? "doesn't have exactly 2 values." : "is not an enum."));
    return false;
}

bool Mod::uses_texture_pack() const
{
    const auto is_switch = [](const config::ConfigOption& option) { return validate_texture_pack_option(option, false); };
    if (!has_texture_pack || std::ranges::none_of(manifest.config_schema.options, is_switch)) return has_texture_pack;
    const config::ConfigValue value = config->get_option_value(texture_pack_option);
    return value != config::ConfigValue(false) && value != config::ConfigValue(0u);
}

base::Path get_mods_folder() { return base::data_folder / "mods"; }

}
