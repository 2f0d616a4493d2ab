#include "mods/mod_context.h"

#include "base/errors.h"
#include "base/folders.h"
#include "base/log.h"
#include "mods/files/mod_files.h"
#include "mods/known_issues.h"
#include "mods/loaded_mods.h"

#include <algorithm>

namespace zarn::mods {

using base::Path;

static void init_mod_folders()
{
    for (const Path& folder : {get_mods_folder(), base::data_folder / "mod_config"}) {
        std::error_code error;
        std::filesystem::create_directories(folder, error);
        if (error) base::log("The folder %s can't be created: %s", folder.c_str(), error.message().c_str());
    }
}

ModContext::ModContext(std::set<std::string> games, TextureUser use_textures)
    : games(std::move(games)), use_textures(std::move(use_textures)), list(read_mod_list())
{
    init_mod_folders();
    ModContentType& textures = types.contents[texture_pack_content];
    textures.on_enabled = textures.on_disabled = textures.on_reordered = [this](const Mod&) { update_texture_packs(); };
}

ModContext::~ModContext() = default;

// By name, so that the same of two mods with one id wins on every PC.
static std::set<Path> find_candidates(const ModTypes& types)
{
    std::set<Path> candidates;
    std::error_code error, ignored;
    for (std::filesystem::directory_iterator entry(get_mods_folder(), error), end; !error && entry != end;
         entry.increment(error)) {
        if (entry->is_directory(ignored) || types.container_of(*entry)) candidates.insert(*entry);
        else base::log("Skipping non-mod %s", entry->path().filename().c_str());
    }
    if (error) base::log("The folder %s can't be read: %s", get_mods_folder().c_str(), error.message().c_str());
    return candidates;
}

void ModContext::check_game(const ModManifest& manifest) const
{
    const std::optional<std::string>& game = manifest.game_id;
    if (game && !games.contains(*game)) throw OpenFailure{ModOpenError::WrongGame, *game};
}

std::vector<ModPointer> ModContext::open_mods(std::string& problems) const
{
    std::vector<ModPointer> mods;
    std::set<std::string> ids;
    for (const Path& path : find_candidates(types)) {
        base::log("Opening mod %s", path.stem().c_str());
        try {
            const auto mod = std::make_shared<const Mod>(open_mod(path, path.filename(), types));
            check_game(mod->manifest);
            mods.push_back(mod);
            if (!ids.insert(mod->id()).second) throw OpenFailure{ModOpenError::DuplicateMod, mod->id()};
            mod->config->load_config();
        } catch (const OpenFailure& failure) {
            const std::string problem = path.filename().string() + ": " + to_string(failure);
            base::log("Error opening mod %s", problem.c_str());
            problems += (problems.empty() ? "" : "\n") + problem;
        }
    }
    return mods;
}

void ModContext::open_mod_from_memory(std::vector<std::byte> package)
{
    const ModFiles files(std::move(package));
    const ModManifest manifest = open_mod(files, types).manifest;
    check_game(manifest);
    if (!own_packages.try_emplace(manifest.mod_id, files).second)
        throw OpenFailure{ModOpenError::DuplicateMod, manifest.mod_id};
}

std::vector<ModPointer> ModContext::add_own_packages(std::vector<ModPointer> mods) const
{
    for (const auto& [id, files] : own_packages) {
        if (std::ranges::count(mods, id, &Mod::id)) continue;
        mods.push_back(std::make_shared<const Mod>(open_mod(files, types)));
        mods.back()->config->load_config();
    }
    return mods;
}

void ModContext::scan_mods()
{
    std::string found_problems;
    std::vector<ModPointer> in_folder = open_mods(found_problems);  // without the lock: damaged options make a message
    const std::vector<ModPointer> mods = add_own_packages(in_folder);
    const std::lock_guard lock(mutex);
    if (loaded) return;
    installed = std::move(in_folder);
    problems = std::move(found_problems);
    opened.clear();
    const std::size_t known_count = list.order.size();
    auto place = list.order.begin();  // new mods come first
    for (const ModPointer& mod : mods) {
        if (!opened.try_emplace(mod->id(), mod).second) continue;
        mod->config->applied_callback = [this, manager = std::weak_ptr(lifetime)] {
            if (manager.expired()) return;
            const std::lock_guard lock(mutex);
            update_texture_packs();
        };
        if (std::ranges::count(list.order, mod->id())) continue;
        place = list.order.insert(place, mod->id()) + 1;
        if (mod->manifest.enabled_by_default) list.enabled.insert(mod->id());
    }
    follow_list();
    if (list.order.size() > known_count) save_mod_list(list);  // or they would come in another order with the next start
}

std::string ModContext::get_problems() const
{
    const std::lock_guard lock(mutex);
    return problems;
}

ModPointer ModContext::find(Id mod) const
{
    const auto found = opened.find(mod);
    return found == opened.end() ? nullptr : found->second;
}

std::vector<ModPointer> ModContext::in_order(Id game) const
{
    std::vector<ModPointer> mods;
    for (const std::string& id : list.order)
        if (const ModPointer mod = find(id); mod && (game.empty() || mod->manifest.is_for(game))) mods.push_back(mod);
    return mods;
}

std::vector<ModPointer> ModContext::in_use() const
{
    std::vector<ModPointer> mods = in_order(running_game);
    std::erase_if(mods, [this](const ModPointer& mod) { return !is_active(*mod); });
    std::set<std::string> left_out;  // game modes that aren't chosen, and what is made for them
    const auto needs_one = [&](const Dependency& needed) { return !needed.optional && left_out.contains(needed.mod_id); };
    const auto leave_out = [&](const ModPointer& mod) {
        const bool stays = mod->id() == list.latest_game_mode ||
                           (!mod->manifest.custom_gamemode && std::ranges::none_of(mod->manifest.dependencies, needs_one));
        if (!stays) left_out.insert(mod->id());
        return !stays;
    };
    while (std::erase_if(mods, leave_out) > 0) {}
    return mods;
}

bool ModContext::is_enabled(const Mod& mod) const
{
    return list.enabled.contains(mod.id()) && !mod_has_known_issue(mod.id(), mod.manifest.version);
}

bool ModContext::is_toggleable(const Mod& mod) const
{
    const auto is_fixed = [this](ModContentTypeId content) { return !types.contents[content].allow_runtime_toggle; };
    if (std::ranges::any_of(mod.contents, is_fixed)) return false;
    return !loaded || (mod.manifest.is_for(running_game) && !loaded->is_tied_to_others(mod));
}

void ModContext::enable_dependencies(const Mod& mod)
{
    for (const Dependency& dependency : mod.manifest.dependencies) {
        const ModPointer needed = dependency.optional ? nullptr : find(dependency.mod_id);
        if (!needed || mod_has_known_issue(needed->id(), needed->manifest.version)) continue;
        if (auto_enabled.insert(needed->id()).second) enable_dependencies(*needed);
    }
}

void ModContext::follow_list()
{
    auto_enabled.clear();
    for (const auto& [id, mod] : opened)
        if (is_enabled(*mod)) enable_dependencies(*mod);
    update_used();
}

void ModContext::notify(const Mod& mod, ModContentType::Callback ModContentType::* callback) const
{
    for (const ModContentTypeId content : mod.contents)
        if (const auto& call = types.contents[content].*callback) call(mod);
}

void ModContext::update_used()
{
    if (!loaded) return;
    const std::vector<ModPointer> before = std::exchange(used, in_use());
    for (const ModPointer& mod : before)
        if (!std::ranges::count(used, mod)) notify(*mod, &ModContentType::on_disabled);
    for (const ModPointer& mod : used)
        if (!std::ranges::count(before, mod)) notify(*mod, &ModContentType::on_enabled);
}

void ModContext::update_texture_packs()
{
    if (!loaded || !use_textures) return;
    std::vector<Path> packs;
    for (const ModPointer& mod : in_use())
        if (mod->uses_texture_pack()) packs.push_back(mod->path);
    if (std::exchange(texture_packs, packs) != packs) use_textures(packs);
}

void ModContext::enable_mod(Id id, bool enabled)
{
    const std::lock_guard lock(mutex);
    const ModPointer mod = find(id);
    if (!mod || (loaded && !is_toggleable(*mod))) return;
    if (enabled) list.enabled.insert(id);
    else list.enabled.erase(id);
    follow_list();
    save_mod_list(list);
}

bool ModContext::is_mod_enabled(Id id) const
{
    const std::lock_guard lock(mutex);
    const ModPointer mod = find(id);
    return mod && is_enabled(*mod);
}

bool ModContext::is_mod_auto_enabled(Id id) const
{
    const std::lock_guard lock(mutex);
    return auto_enabled.contains(id);
}

bool ModContext::is_mod_active(Id id) const
{
    const std::lock_guard lock(mutex);
    const ModPointer mod = find(id);
    return mod && is_active(*mod);
}

void ModContext::set_mod_index(Id game, Id id, std::size_t index)
{
    const std::lock_guard lock(mutex);
    const ModPointer mod = find(id);
    if (!mod) return;
    std::vector<std::string>& order = list.order;
    std::erase(order, id);
    const std::vector<ModPointer> others = in_order(game);
    order.insert(index < others.size() ? std::ranges::find(order, others[index]->id()) : order.end(), id);
    notify(*mod, &ModContentType::on_reordered);
    save_mod_list(list);
}

ModDetails ModContext::details_of(const Mod& mod) const { return {mod.manifest, mod.path, is_toggleable(mod)}; }

std::vector<ModDetails> ModContext::get_all_mod_details(Id game) const
{
    const std::lock_guard lock(mutex);
    std::vector<ModDetails> details;
    for (const ModPointer& mod : in_order(game)) details.push_back(details_of(*mod));
    return details;
}

std::vector<ModDetails> ModContext::get_installed(Id id, const Path& filename) const
{
    const std::lock_guard lock(mutex);
    std::vector<ModDetails> details;
    for (const ModPointer& mod : installed)
        if (mod->id() == id || mod->path.filename() == filename) details.push_back(details_of(*mod));
    return details;
}

std::string ModContext::get_mod_thumbnail(Id id) const
{
    const std::lock_guard lock(mutex);
    const ModPointer mod = find(id);
    return mod ? mod->thumbnail : "";
}

std::shared_ptr<config::Config> ModContext::get_mod_config(Id id) const
{
    const std::lock_guard lock(mutex);
    const ModPointer mod = find(id);
    return mod ? mod->config : nullptr;
}

std::size_t ModContext::num_custom_gamemode_mods(Id game, bool count_all) const
{
    const std::lock_guard lock(mutex);
    const auto counts = [&](const ModPointer& mod) { return mod->manifest.custom_gamemode && (count_all || is_active(*mod)); };
    return std::size_t(std::ranges::count_if(in_order(game), counts));
}

std::string ModContext::get_latest_game_mode() const
{
    const std::lock_guard lock(mutex);
    return list.latest_game_mode;
}

static void report(const std::vector<ModLoadErrorDetails>& errors)
{
    std::string text = "Error loading mods:\n\n";
    for (const auto& [mod, error, parameter] : errors)
        text += mod->manifest.display_name + ": " + error_to_string(error) + (parameter.empty() ? "" : " (" + parameter + ")") +
                "\n";
    base::report_error(text);
}

std::optional<u32> ModContext::load_mods(Id game, Id game_mode, u32 address)
try {
    const std::lock_guard lock(mutex);
    if (loaded) return loaded->end();
    running_game = game;
    if (std::exchange(list.latest_game_mode, game_mode) != game_mode) save_mod_list(list);
    loaded = std::make_unique<LoadedMods>(in_use(), address);
    update_used();
    return loaded->end();
} catch (const std::vector<ModLoadErrorDetails>& errors) {
    report(errors);
    return {};
}

}
