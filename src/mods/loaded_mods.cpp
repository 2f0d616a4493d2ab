#include "mods/loaded_mods.h"

#include "base/log.h"
#include "mods/files/mod_files.h"
#include "mods/files/rom_patch.h"
#include "os/cartridge.h"
#include "runtime/games.h"

namespace zarn::mods {

using enum ModLoadError;

using LoadErrors = std::vector<ModLoadErrorDetails>;

static void end_phase(const LoadErrors& errors)
{
    if (!errors.empty()) throw errors;
}

static void check_versions(const std::vector<ModPointer>& mods)
{
    const base::Version own = *base::parse_version(base::program_version);
    LoadErrors errors;
    for (const ModPointer& mod : mods) {
        base::log("Loading mod %s", mod->id().c_str());
        const base::Version& needed = mod->manifest.minimum_zarn_version;
        if (is_older(own, needed)) errors.push_back({mod, MinimumZarnVersionNotMet, to_string(needed)});
    }
    end_phase(errors);
}

static std::string without_suffix(base::Version version)
{
    version.suffix.clear();
    return to_string(version);
}

void LoadedMods::check_dependencies() const
{
    LoadErrors errors;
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
    end_phase(errors);
}

static std::optional<std::string> patched_rom(const Mod& mod)
try {
    const std::string patch = mod.open_files().read_file(rom_patch_file).value_or("");
    return apply_bps_patch(base::text_of(std::as_bytes(miravon::cartridge)), patch);
} catch (const OpenFailure&) {
    return {};
}

static void patch_rom(const std::vector<ModPointer>& mods)
{
    ModPointer patcher;
    LoadErrors errors;
    for (const ModPointer& mod : mods) {
        if (!mod->has(rom_patch_content)) continue;
        if (patcher) errors.push_back({mod, RomPatchConflict, "conflicts with " + patcher->manifest.display_name});
        else patcher = mod;
    }
    end_phase(errors);
    if (!patcher) return;
    if (std::optional<std::string> image = patched_rom(*patcher)) set_rom_image(std::move(*image));
    else throw LoadErrors{{patcher, FailedToLoadPatch}};
}

static const ModPointer& mod_of(const ModPointer& mod) { return mod; }
static const ModPointer& mod_of(const CodeMod& mod) { return mod.mod; }

static void run_code_phase(auto& mods, const auto& step)
{
    LoadErrors errors;
    for (auto& mod : mods) {
        try {
            step(mod);
        } catch (const CodeFailure& failure) {
            const std::string detail = failure.parameter.empty() ? "" : ":" + failure.parameter;
            errors.push_back({mod_of(mod), FailedToLoadCode, error_to_string(failure.error) + detail});
        }
    }
    end_phase(errors);
}

LoadedMods::LoadedMods(std::vector<ModPointer> mods_in_order, u32 address)
    : mods(std::move(mods_in_order)), end_address(address)
{
    check_versions(mods);
    check_dependencies();
    patch_rom(mods);
    run_code_phase(mods, [this](const ModPointer& mod) {
        if (mod->has(code_content)) end_address = code_mods.emplace_back(mod).load_mod_sections(end_address);
    });
    run_code_phase(code_mods, [this](CodeMod& mod) {
        mod.load_mod_code(linker.events.add_events(mod.symbols.events.size()), linker.hooks_on_replaced(mod.symbols));
    });
    run_code_phase(code_mods, [this](CodeMod& mod) { linker.link_mod_code(mod); });
    run_code_phase(code_mods, [](CodeMod& mod) { mod.code->populate_reference_symbols(); });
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

bool LoadedMods::is_hooked(const ModSymbols::GameTie& routine, bool at_return) const
{
    const auto hooks_it = [&](const ModSymbols::GameTie& hook) {
        return hook.section_rom == routine.section_rom && hook.address == routine.address && hook.at_return == at_return;
    };
    return std::ranges::any_of(code_mods, [&](const CodeMod& mod) { return std::ranges::any_of(mod.symbols.hooks, hooks_it); });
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
