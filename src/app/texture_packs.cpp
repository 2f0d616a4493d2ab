#include "app/texture_packs.h"

#include "base/errors.h"

namespace dravik {

bool validate_texture_pack_option(const zarn::config::ConfigOption& option, bool report)
{
    if (option.id != texture_pack_option_id) return false;
    const auto* const choice = std::get_if<zarn::config::EnumOptionData>(&option.data);
    if (choice ? choice->values.size() == 2 : option.type() == zarn::config::ConfigOptionType::Bool) return true;
    if (report)
        base::report_error("Mod has the special config option id for enabling an HD texture pack (\"" + option.id +
                           "\"), but the config option " + (choice ? "doesn't have exactly 2 values." : "is not an enum."));
    return false;
}

void TexturePacks::change(const std::function<void()>& edit)
{
    const std::lock_guard lock(mutex);
    edit();
    has_changed = true;
}

void TexturePacks::set_mod_packs(std::vector<ModPack> packs)
{
    change([&] { of_mods = std::move(packs); });
}

void TexturePacks::secondary_enable_texture_pack(const std::string& mod_id)
{
    change([&] { switched_off.erase(mod_id); });
}

void TexturePacks::secondary_disable_texture_pack(const std::string& mod_id)
{
    change([&] { switched_off.insert(mod_id); });
}

void TexturePacks::trigger_texture_pack_update(std::vector<base::Path> own_packs)
{
    change([&] { own = std::move(own_packs); });
}

std::optional<std::vector<Vantor::TexturePackSource>> TexturePacks::take_change()
{
    const std::lock_guard lock(mutex);
    if (!std::exchange(has_changed, false)) return {};
    std::vector<Vantor::TexturePackSource> sources;
    for (const base::Path& path : own) sources.push_back({path});
    for (const ModPack& pack : of_mods)
        if (!switched_off.contains(pack.mod_id)) sources.push_back({pack.path});
    return sources;
}

}
