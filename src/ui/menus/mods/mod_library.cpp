#include "ui/menus/mods/mod_library.h"

#include "runtime/start.h"
#include "ui/widgets/boxes.h"

namespace zarnui {

std::string ModLibrary::show_file(const std::string& source, const auto& read_file)
{
    if (!thumbnail_sources.insert(source).second) return source;
    const auto file = read_file();
    images.queue_image_from_bytes(source, {reinterpret_cast<const uint8_t*>(file.data()), file.size()});
    return source;
}

std::string ModLibrary::get_mod_thumbnail_source(const ModDetails& mod)
{
    return show_file("?/mods/" + mod.id() + "/thumb", [&] { return manager.get_mod_thumbnail(mod.id()); });
}

std::string ModLibrary::get_game_thumbnail_source(const zarn::GameEntry& game)
{
    return show_file("?/game/" + game.game_id + "/thumb", [&] { return game.thumbnail; });
}

void ModLibrary::rescan()
{
    if (zarn::is_game_started()) return;
    for (const std::string& source : std::exchange(thumbnail_sources, {})) images.release_image(source);
    manager.scan_mods();
    ++scans;
}

Image* add_thumbnail(Element* parent, float size)
{
    Image* const thumbnail = parent->create_child<Image>("");
    fix_size(thumbnail, size, size);
    thumbnail->set_background_color(ThemeColor::BGOverlay);
    return thumbnail;
}

}
