#include "mods/files/manifest.h"

#include "mods/files/config_schema.h"
#include "mods/files/json_fields.h"

namespace zarn::mods {

using enum ModOpenError;

static const base::Version any_version{0, 0, 0, {}};

const Dependency* ModManifest::find_dependency(std::string_view id) const
{
    const auto found = std::ranges::find(dependencies, id, &Dependency::mod_id);
    return found == dependencies.end() ? nullptr : &*found;
}

static base::Version parse_version(const std::string& text, ModOpenError error)
{
    if (const auto version = base::parse_version(text)) return *version;
    throw OpenFailure{error, text};
}

static bool is_dependency_id(std::string_view id)
{
    const auto is_digit = [](char letter) { return letter >= '0' && letter <= '9'; };
    const auto is_allowed = [&](char letter) {
        return (letter >= 'a' && letter <= 'z') || (letter >= 'A' && letter <= 'Z') || letter == '_' || is_digit(letter);
    };
    return id == "*" || id == "." || (!id.empty() && !is_digit(id[0]) && std::ranges::all_of(id, is_allowed));
}

// "id" or "id:1.2.0".
static Dependency parse_dependency(const std::string& text, bool optional)
{
    const std::size_t colon = text.find(':');
    const std::string id = text.substr(0, colon);
    const auto version = colon == text.npos ? any_version : base::parse_version(text.substr(colon + 1));
    if (!version || !is_dependency_id(id)) throw OpenFailure{InvalidDependencyString, text};
    return {id, *version, optional};
}

static std::vector<NativeLibraryManifest> parse_libraries(const json& object)
{
    std::vector<NativeLibraryManifest> libraries;
    for (const auto& [name, exports] : object.items()) {
        if (!holds<Texts>(exports)) throw OpenFailure{IncorrectManifestFieldType, "native_libraries"};
        libraries.push_back({name, exports.get<Texts>()});
    }
    return libraries;
}

static const json& options_of(const json& schema)
{
    const JsonFields fields{schema, MissingConfigSchemaField, IncorrectManifestFieldType};
    if (const json* const options = fields.part("options", json::value_t::array)) return *options;
    throw OpenFailure{MissingConfigSchemaField, "options"};
}

ModManifest parse_mod_manifest(std::string_view text)
{
    const json document = json::parse(text, nullptr, false);
    if (document.is_discarded()) throw OpenFailure{FailedToParseManifest};
    if (!document.is_object()) throw OpenFailure{InvalidManifestSchema};

    const JsonFields fields{document, MissingManifestField, IncorrectManifestFieldType};
    ModManifest manifest;
    manifest.game_id = fields.required<std::string>("game_id");
    manifest.mod_id = fields.required<std::string>("id");
    // It names the file of the mod's options and the folder of its saves.
    if (!base::is_plain_name(manifest.mod_id)) throw OpenFailure{IncorrectManifestFieldType, "id"};
    manifest.display_name = fields.required<std::string>("display_name");
    manifest.description = fields.optional<std::string>("description");
    manifest.short_description = fields.optional<std::string>("short_description");
    manifest.version = parse_version(fields.required<std::string>("version"), InvalidVersionString);
    manifest.authors = fields.required<Texts>("authors");
    manifest.minimum_zarn_version =
        parse_version(fields.required<std::string>("minimum_zarn_version"), InvalidMinimumZarnVersionString);
    manifest.enabled_by_default = fields.optional("enabled_by_default", true);
    manifest.custom_gamemode = fields.optional("custom_gamemode", false);
    for (const std::string& dependency : fields.optional<Texts>("dependencies"))
        manifest.dependencies.push_back(parse_dependency(dependency, false));
    for (const std::string& dependency : fields.optional<Texts>("optional_dependencies"))
        manifest.dependencies.push_back(parse_dependency(dependency, true));
    if (const json* const libraries = fields.part("native_libraries", json::value_t::object))
        manifest.native_libraries = parse_libraries(*libraries);
    if (const json* const schema = fields.part("config_schema", json::value_t::object))
        manifest.config_schema = parse_config_schema(options_of(*schema));
    return manifest;
}

ModManifest default_manifest(const base::Path& path)
{
    ModManifest manifest;
    manifest.mod_id = manifest.display_name = path.stem();
    manifest.authors = {"Unknown"};
    manifest.version = manifest.minimum_zarn_version = any_version;
    return manifest;
}

}
