// The mods of one game, as all of their screens see them. It belongs to the thread that draws.
#pragma once

#include "mods/mod_context.h"
#include "runtime/games.h"
#include "ui/elements/image.h"
#include "ui/layout/painting/images.h"

namespace zarnui {

using zarn::mods::ModDetails;

class ModLibrary {
public:
    ModLibrary(zarn::mods::ModContext& manager, std::string game_mod_id, Images& images)
        : manager(manager), game_mod_id(std::move(game_mod_id)), images(images)
    {}

    zarn::mods::ModContext& manager;
    const std::string game_mod_id;

    std::vector<ModDetails> in_order() const { return manager.get_all_mod_details(game_mod_id); }

    // The source for an `Image`, which stays clear for a mod without a thumbnail. It lasts until the next scan.
    std::string get_mod_thumbnail_source(const ModDetails& mod);
    std::string get_game_thumbnail_source(const zarn::GameEntry& game);

    void rescan();
    int scan_count() const { return scans; }

private:
    Images& images;
    std::set<std::string> thumbnail_sources;
    int scans = 0;

    std::string show_file(const std::string& source, const auto& read_file);
};

Image* add_thumbnail(Element* parent, float size);

}
