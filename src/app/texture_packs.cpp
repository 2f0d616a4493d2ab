#include "app/texture_packs.h"

#include <utility>

namespace dravik {

void TexturePacks::change(const std::function<void()>& edit)
{
    const std::lock_guard lock(mutex);
    edit();
    has_changed = true;
}

void TexturePacks::set_mod_packs(std::vector<base::Path> packs)
{
    change([&] { of_mods = std::move(packs); });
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
    for (const base::Path& path : of_mods) sources.push_back({path});
    return sources;
}

}
