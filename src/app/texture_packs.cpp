#include "app/texture_packs.h"

#include <utility>

namespace dravik {

void TexturePacks::open()
{
    std::vector<Vantor::TexturePackSource> sources;
    for (const base::Path& path : own) sources.push_back({path});
    for (const base::Path& path : of_mods) sources.push_back({path});
    const auto before = opened.packs();
    opened.loadReplacementDirectories(sources);
    if (opened.packs() != before) changes.push(opened);
}

void TexturePacks::change(std::vector<base::Path>& packs, std::vector<base::Path> wanted)
{
    const std::lock_guard lock(mutex);
    packs = std::move(wanted);
    open();
}

void TexturePacks::set_mod_packs(std::vector<base::Path> packs) { change(of_mods, std::move(packs)); }
void TexturePacks::trigger_texture_pack_update(std::vector<base::Path> own_packs) { change(own, std::move(own_packs)); }

std::optional<Vantor::PackSet> TexturePacks::take_change()
{
    std::optional<Vantor::PackSet> last;
    while (auto next = changes.try_pop()) last = std::move(next);
    return last;
}

}
