// The one door by which mods and the port say which texture packs the game is drawn with.
#pragma once

#include "renderer/textures/pack_source.h"
#include "settings/options.h"

namespace dravik {

// The option of a mod that switches its texture pack while the mod stays enabled.
constexpr std::string_view texture_pack_option_id = "_zarn_texture_pack_enabled";

// Whether it is that option, and has two states. With `report` the player is told when it has the id but not the states.
bool validate_texture_pack_option(const zarn::config::ConfigOption& option, bool report);

// Any thread may call it, also before the renderer exists. A change is seen from the next display list on.
class TexturePacks {
public:
    struct ModPack {
        std::string mod_id;
        base::Path path;  // of the mod: a folder or a zip archive
    };

    // All enabled mods that hold a "vantor.json", in load order: a later one wins. Packs whose file or manifest has changed
    // since they were loaded are read anew.
    void set_mod_packs(std::vector<ModPack> packs);

    // For a mod's own option. A pack is on until it is switched off, and stays off when it leaves the list and comes back.
    void secondary_enable_texture_pack(const std::string& mod_id);
    void secondary_disable_texture_pack(const std::string& mod_id);

    // The port's own packs, which those of mods win over. Call it again when their manifests were written anew.
    void trigger_texture_pack_update(std::vector<base::Path> own_packs);

    // For the renderer: all packs, the strongest last, if anything was called since it last asked.
    std::optional<std::vector<Vantor::TexturePackSource>> take_change();

private:
    std::mutex mutex;
    std::vector<base::Path> own;
    std::vector<ModPack> of_mods;
    std::set<std::string> switched_off;
    bool has_changed = false;

    void change(const std::function<void()>& edit);
};

}
