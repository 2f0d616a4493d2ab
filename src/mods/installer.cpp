#include "mods/installer.h"

#include "mods/errors.h"
#include "mods/files/mod_files.h"
#include "mods/known_issues.h"
#include "mods/mod.h"

#include <algorithm>
#include <fstream>

namespace zarn::mods {

using base::Path;
namespace fs = std::filesystem;

constexpr char staged_suffix[] = ".new";

static Path staged(const Path& path) { return base::with_suffix(path, staged_suffix); }
static std::string name_of(const Path& path) { return path.filename(); }

static void remove_staged(const Path& path)
{
    std::error_code ignored;
    fs::remove(staged(path), ignored);
}

// A link counts even if it leads nowhere.
static bool is_taken(const Path& path)
{
    std::error_code ignored;
    return exists(fs::symlink_status(path, ignored));
}

// What an installation left when the program ended in the middle of it.
static void remove_stale_files(const ModTypes& types)
{
    std::error_code error;
    for (fs::directory_iterator entry(get_mods_folder(), error), end; !error && entry != end; entry.increment(error)) {
        const Path place = get_mods_folder() / entry->path().stem();
        if (staged(place) == *entry && (types.container_of(place) || place.extension() == library_extension))
            remove_staged(place);
    }
}

// Nothing for what is no mod.
static std::optional<ModManifest> examine(const Path& file, const Path& name, const ModTypes& types)
try {
    return open_mod(file, name, types).manifest;
} catch (const OpenFailure&) {
    return {};
}

namespace {

class Installer {
    const ModContext& installed;
    const Path folder = get_mods_folder();

    void refuse(std::string text) { result.errors.push_back(std::move(text)); }
    bool refuse_manifest(const ModManifest& manifest, const Path& place);
    void accept(const ModManifest& manifest, const Path& place);
    bool extract(const Path& path, const base::ZipArchive& archive, const base::ZipEntry& entry);
    bool stage_extracted_package(const Path& path, const Path& place);
    void add_libraries(const std::vector<Path>& libraries, std::optional<std::size_t> owner);

public:
    ModInstallation result;

    explicit Installer(const ModContext& installed) : installed(installed) {}
    void stage_mod_file(const Path& path);
    void stage_mods_from_zip(const Path& path, const base::ZipArchive& archive);
};

}

bool Installer::refuse_manifest(const ModManifest& manifest, const Path& place)
try {
    const KnownIssueType issue = get_mod_known_issue(manifest.mod_id, manifest.version);
    if (issue != KnownIssueType::None) {
        refuse("Ignoring " + name_of(place) + " for installation. " + known_issue_to_string(issue));
        return true;
    }
    installed.check_game(manifest);
    if (std::ranges::count(result.entries, manifest.mod_id, &ModInstallEntry::mod_id))
        throw OpenFailure{ModOpenError::DuplicateMod, manifest.mod_id};
    for (const ModDetails& old : installed.get_installed(manifest.mod_id, place.filename())) {
        if (old.path == place || !is_directory(old.path)) continue;
        refuse("Remove the folder " + name_of(old.path) + " first, which has the same mod as " + name_of(place) + ".");
        return true;  // it is somebody's work, which is not to be lost
    }
    return false;
} catch (const OpenFailure& failure) {
    refuse(name_of(place) + ": " + to_string(failure));
    return true;
}

void Installer::accept(const ModManifest& manifest, const Path& place)
{
    std::vector<ModDetails> replaced = installed.get_installed(manifest.mod_id, place.filename());
    const bool needs_overwrite = is_taken(place) || !replaced.empty();
    result.entries.push_back(
        {manifest.mod_id, manifest.display_name, manifest.version, place, {}, std::move(replaced), needs_overwrite});
}

void Installer::stage_mod_file(const Path& path)
{
    const Path place = folder / path.filename();
    const std::optional<ModManifest> manifest = examine(path, path.filename(), installed.types);
    if (!manifest) return refuse(path.string() + " is not a mod.");
    if (refuse_manifest(*manifest, place)) return;

    if (!is_taken(staged(place))) {  // or it was given twice
        std::ofstream copy(staged(place), std::ios::binary);
        copy << std::ifstream(path, std::ios::binary).rdbuf();  // fs::copy_file needs a drive that takes permissions
        copy.close();
        if (copy) return accept(*manifest, place);
        remove_staged(place);
    }
    refuse("Unable to install " + name_of(path) + " to mod directory.");
}

// The scan looks into no folder for packages, so an entry that lies in one has no place.
bool Installer::extract(const Path& path, const base::ZipArchive& archive, const base::ZipEntry& entry)
{
    const Path place = folder / entry.name;
    const std::string failure = "Failed to install " + name_of(path) + " to mod directory.";
    std::ofstream file;
    if (base::is_plain_name(entry.name) && !is_taken(staged(place))) file.open(staged(place), std::ios::binary);
    if (!file.is_open()) {
        refuse(installed.types.container_of(place) ? "Unable to write to mod directory." : failure);
        return false;
    }
    std::error_code ignored;
    const bool is_whole = entry.size <= fs::space(folder, ignored).available &&
                          archive.read_in_pieces(entry, [&](base::Bytes piece) { return bool(file << base::text_of(piece)); });
    file.close();
    if (is_whole && file) return true;
    remove_staged(place);
    refuse(failure);
    return false;
}

bool Installer::stage_extracted_package(const Path& path, const Path& place)
{
    const std::optional<ModManifest> manifest = examine(staged(place), place.filename(), installed.types);
    if (manifest && !refuse_manifest(*manifest, place)) {
        accept(*manifest, place);
        return true;
    }
    if (!manifest) refuse("Invalid mod (" + name_of(place) + ") in " + name_of(path) + ".");
    remove_staged(place);
    return false;
}

void Installer::add_libraries(const std::vector<Path>& libraries, std::optional<std::size_t> owner)
{
    if (!owner) return void(std::ranges::for_each(libraries, remove_staged));
    ModInstallEntry& entry = result.entries[*owner];
    entry.additional_files = libraries;
    entry.needs_overwrite |= std::ranges::any_of(libraries, is_taken);
}

void Installer::stage_mods_from_zip(const Path& path, const base::ZipArchive& archive)
{
    bool has_package = false;
    std::optional<std::size_t> main_mod;
    std::vector<Path> libraries;
    for (const base::ZipEntry& entry : archive.entries()) {
        const Path name = entry.name, place = folder / name;
        if (name.is_absolute() || std::count(name.begin(), name.end(), "..")) continue;
        if (name.filename().native().starts_with("._")) continue;  // a Mac's notes about the file of that name
        if (name.extension() == library_extension && extract(path, archive, entry)) libraries.push_back(place);
        if (!installed.types.container_of(name)) continue;
        has_package = true;
        if (!extract(path, archive, entry) || !stage_extracted_package(path, place)) continue;
        if (!main_mod && name.extension() == mod_extension) main_mod = result.entries.size() - 1;
    }
    add_libraries(libraries, main_mod);
    if (!has_package) refuse("No mods found in " + name_of(path) + ".");
}

ModInstallation install_mods(const ModContext& installed, const std::vector<Path>& paths)
{
    const auto is_library = [](const Path& path) {
        return path.extension() == library_extension || path.extension() == ".dll";
    };
    if (std::ranges::any_of(paths, is_library))
        return {{"The provided mod(s) must be installed without extracting the ZIP file(s). "
                 "Please install the mod ZIP file(s) directly."},
                {}};
    remove_stale_files(installed.types);
    Installer installer(installed);
    for (const Path& path : paths) {
        const std::optional<base::ZipArchive> archive = base::ZipArchive::from_file(path);
        if (!archive) installer.result.errors.push_back(name_of(path) + " is not a valid zip or mod.");
        else if (installed.types.container_of(path)) installer.stage_mod_file(path);
        else installer.stage_mods_from_zip(path, *archive);
    }
    return installer.result;
}

static std::vector<Path> places_of(const ModInstallEntry& entry)
{
    std::vector<Path> places = entry.additional_files;
    places.insert(places.begin(), entry.mod_path);
    return places;
}

// Renaming replaces the old file as a whole, or leaves it as it is.
static std::error_code put_in_place(const Path& place)
{
    std::error_code error;
    fs::rename(staged(place), place, error);
    if (error) remove_staged(place);
    return error;
}

std::vector<std::string> commit_staged_installation(const ModInstallation& installation)
{
    std::vector<std::string> errors;
    for (const ModInstallEntry& entry : installation.entries) {
        const std::size_t errors_before = errors.size();
        for (const Path& place : places_of(entry))
            if (put_in_place(place)) errors.push_back("Unable to rename " + name_of(place) + ".");
        if (errors.size() > errors_before) continue;
        for (const ModDetails& old : entry.replaced) {
            std::error_code error;
            const auto took_its_place = [&](const ModInstallEntry& other) {  // also where capitals make no difference to names
                std::error_code missing;
                return fs::equivalent(other.mod_path, old.path, missing);
            };
            if (std::ranges::none_of(installation.entries, took_its_place)) fs::remove(old.path, error);
            if (error) errors.push_back("Unable to remove " + name_of(old.path) + ".");
        }
    }
    return errors;
}

void discard_staged_installation(const ModInstallation& installation)
{
    for (const ModInstallEntry& entry : installation.entries) std::ranges::for_each(places_of(entry), remove_staged);
}

}
