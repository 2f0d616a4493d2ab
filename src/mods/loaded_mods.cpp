#include "mods/loaded_mods.h"

#include "base/log.h"
#include "mods/files/mod_files.h"
#include "mods/files/rom_patch.h"
#include "os/cartridge.h"
#include "runtime/games.h"

namespace zarn::mods {

using enum ModLoadError;

LoadedMods::LoadedMods(std::vector<ModPointer> mods_in_order, u32 address)
    : mods(std::move(mods_in_order)), end_address(address)
{
    check_versions();
    check_dependencies();
    patch_rom();
    place_sections();
    run_code_phase([this](CodeMod& mod) { mod.load_mod_code(linker.events.add_events(mod.symbols.events.size())); });
    run_code_phase([this](CodeMod& mod) { linker.link_mod_code(mod); });
    run_code_phase([](CodeMod& mod) { mod.code->populate_reference_symbols(); });
}

void LoadedMods::end_phase()
{
    if (!errors.empty()) throw errors;
}

void LoadedMods::check_versions()
{
    const base::Version own = *base::parse_version(base::program_version);
    for (const ModPointer& mod : mods) {
        base::log("Loading mod %s", mod->id().c_str());
        const base::Version& needed = mod->manifest.minimum_zarn_version;
        if (is_older(own, needed)) errors.push_back({mod, MinimumZarnVersionNotMet, to_string(needed)});
    }
    end_phase();
}

static std::string without_suffix(base::Version version)
{
    version.suffix.clear();
    return to_string(version);
}

void LoadedMods::check_dependencies()
{
    for (const ModPointer& mod : mods)
        for (const auto& [id, version, is_optional] : mod->manifest.dependencies) {
            if (is_optional) continue;
            const Mod* const other = find(id);
            if (!other) errors.push_back({mod, MissingDependency, id});
            else if (is_older(other->manifest.version, version))
                errors.push_back({mod, WrongDependencyVersion,
                                  "requires mod \"" + id + "\" " + without_suffix(version) + ", got " +
                                      without_suffix(other->manifest.version)});
        }
    end_phase();
}

static std::optional<std::string> patched_rom(const Mod& mod)
try {
    const std::string patch = ModFiles(mod.path).read_file(rom_patch_file).value_or("");
    return apply_bps_patch(base::text_of(std::as_bytes(miravon::cartridge)), patch);
} catch (const OpenFailure&) {
    return {};
}

void LoadedMods::patch_rom()
{
    ModPointer patcher;
    for (const ModPointer& mod : mods) {
        if (!mod->has_rom_patch) continue;
        if (patcher) errors.push_back({mod, RomPatchConflict, "conflicts with " + patcher->manifest.display_name});
        else patcher = mod;
    }
    end_phase();
    if (!patcher) return;
    if (std::optional<std::string> image = patched_rom(*patcher)) set_rom_image(std::move(*image));
    else errors.push_back({patcher, FailedToLoadPatch});
    end_phase();
}

void LoadedMods::try_code_step(const ModPointer& mod, const std::function<void()>& step)
try {
    step();
} catch (const CodeFailure& failure) {
    const std::string detail = failure.parameter.empty() ? "" : ":" + failure.parameter;
    errors.push_back({mod, FailedToLoadCode, error_to_string(failure.error) + detail});
}

void LoadedMods::place_sections()
{
    for (const ModPointer& mod : mods)
        if (mod->has_code)
            try_code_step(mod, [&] { end_address = code_mods.emplace_back(mod).load_mod_sections(end_address); });
    end_phase();
}

void LoadedMods::run_code_phase(const std::function<void(CodeMod& mod)>& step)
{
    for (CodeMod& mod : code_mods) try_code_step(mod.mod, [&] { step(mod); });
    end_phase();
}

const Mod* LoadedMods::find(std::string_view id) const
{
    const auto found = std::ranges::find(mods, id, &Mod::id);
    return found == mods.end() ? nullptr : found->get();
}

const CodeMod* LoadedMods::find_code(std::string_view id) const
{
    const auto found = std::ranges::find_if(code_mods, [&](const CodeMod& code) { return code.mod->id() == id; });
    return found == code_mods.end() ? nullptr : &*found;
}

bool LoadedMods::is_tied_to_others(const Mod& mod) const
{
    const auto needs_it = [&](const ModPointer& other) {
        const Dependency* const dependency = other->manifest.find_dependency(mod.id());
        return dependency && !dependency->optional;
    };
    return !mod.manifest.dependencies.empty() || std::ranges::any_of(mods, needs_it);
}

DependencyStatus LoadedMods::is_dependency_met(const Mod& mod, std::string_view id) const
{
    const Dependency* const dependency = mod.manifest.find_dependency(id);
    if (!dependency) return DependencyStatus::InvalidDependency;
    const Mod* const other = find(id);
    if (!other) return DependencyStatus::NotFound;
    return is_older(other->manifest.version, dependency->version) ? DependencyStatus::WrongVersion : DependencyStatus::Met;
}

}
