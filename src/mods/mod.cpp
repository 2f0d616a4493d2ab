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

static Mod read_mod(Mod mod, const base::Path& name, const ModTypes& types)
{
    const ModFiles files = mod.open_files();
    const ModContainerType* const package = files.is_package() ? types.container_of(name) : nullptr;
    const ModContainerType& container = package ? *package : ModContainerType();
    for (ModContentTypeId content = 0; content < types.contents.size(); ++content)
        if (container.supports(content) && types.contents[content].is_in(files)) mod.contents.push_back(content);

    if (const std::optional<std::string> text = files.read_file(manifest_file, largest_manifest))
        mod.manifest = parse_mod_manifest(*text);
    else if (files.file_exists(manifest_file)) throw OpenFailure{ModOpenError::FileError, manifest_file};
    else if (!container.requires_manifest && !mod.contents.empty()) mod.manifest = default_manifest(name);
    else throw OpenFailure{ModOpenError::NoManifest};

    mod.thumbnail = files.read_file(files.file_exists("thumb.dds") ? "thumb.dds" : "thumb.png", largest_thumbnail).value_or("");
    mod.config = make_config(mod.manifest);
    return mod;
}

Mod open_mod(const base::Path& path, const base::Path& name, const ModTypes& types)
{
    return read_mod({.path = path}, name, types);
}

Mod open_mod(const ModFiles& in_memory, const ModTypes& types) { return read_mod({.in_memory = in_memory}, {}, types); }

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
    const bool has_textures = has(texture_pack_content) && !in_memory;  // the renderer reads them from the disk
    if (!has_textures || std::ranges::none_of(manifest.config_schema.options, is_switch)) return has_textures;
    const config::ConfigValue value = config->get_option_value(texture_pack_option);
    return value != config::ConfigValue(false) && value != config::ConfigValue(0u);
}

base::Path get_mods_folder() { return base::data_folder / "mods"; }

}
