// The mod manager: which mods there are, which of them the player has enabled, and in what order.
#pragma once

#include "mods/mod.h"
#include "mods/mod_list.h"

#include <map>

namespace zarn::mods {

class LoadedMods;

// What the player is shown.
struct ModDetails {
    ModManifest manifest;
    base::Path path;
    bool runtime_toggleable;  // it can be switched while a game runs

    const std::string& id() const { return manifest.mod_id; }
};

// Any thread may use it. What it gives stays valid after the next scan. An unknown id gets an empty answer and changes nothing.
// A game is named by its id for mods; an empty one means any. Every change of the player's is saved in the background.
class ModContext {
public:
    using Id = const std::string&;

    // Creates the folders of mods and of their options, and reads the player's list.
    // From a game's start on, `use_textures` is given the texture packs that count, in their order, whenever these change.
    using TextureUser = std::function<void(const std::vector<base::Path>& packs)>;
    explicit ModContext(std::set<std::string> games, TextureUser use_textures = {});
    ~ModContext();

    // Before the first scan. Such a package is the program's own, and found by each scan whose folder has no mod with its id. Throws
    // an OpenFailure.
    ModTypes types;
    void open_mod_from_memory(std::vector<std::byte> package);

    // Anew. Does nothing once a game runs.
    void scan_mods();
    std::string get_problems() const;  // a line for the player for each mod that the scan couldn't take

    // Throws an OpenFailure for a mod of another game.
    void check_game(const ModManifest& manifest) const;

    // While a game runs, only mods that are runtime_toggleable change.
    void enable_mod(Id mod, bool enabled);
    bool is_mod_enabled(Id mod) const;
    bool is_mod_auto_enabled(Id mod) const;  // an enabled one needs it
    bool is_mod_active(Id mod) const;        // one or the other

    void set_mod_index(Id game, Id mod, std::size_t index);  // its place among the mods of that game

    std::vector<ModDetails> get_all_mod_details(Id game) const;                       // in their order
    std::vector<ModDetails> get_installed(Id mod, const base::Path& filename) const;  // all with that id or that file's name
    std::string get_mod_thumbnail(Id mod) const;                                      // the bytes of a DDS or PNG file
    std::shared_ptr<config::Config> get_mod_config(Id mod) const;                     // whoever changes it saves it

    // A game mode is a mod that is only loaded when the player starts the game with it; the game itself has an empty id.
    std::size_t num_custom_gamemode_mods(Id game, bool count_all = false) const;  // else of those that are enabled or needed
    std::string get_latest_game_mode() const;

    // Once the game's first code is in the memory and before it runs: puts the mods there from an address on, and gives the
    // address behind them. After a failure the player has been told, and the game is as it was but for its ROM image.
    std::optional<std::uint32_t> load_mods(Id game, Id game_mode, std::uint32_t address);

private:
    const std::set<std::string> games;
    const TextureUser use_textures;
    const std::shared_ptr<bool> lifetime = std::make_shared<bool>();  // a Config that it gave may outlast it

    mutable std::mutex mutex;  // taken before that of any Config
    ModList list;
    std::map<std::string, ModFiles> own_packages;  // by id
    std::vector<ModPointer> installed;             // all that the folder has
    std::map<std::string, ModPointer> opened;      // by id, of which only the first counts
    std::string problems;
    std::set<std::string> auto_enabled;
    std::unique_ptr<const LoadedMods> loaded;  // while a game runs
    std::string running_game;
    std::vector<ModPointer> used;  // by it
    std::vector<base::Path> texture_packs;

    std::vector<ModPointer> open_mods(std::string& problems) const;
    std::vector<ModPointer> add_own_packages(std::vector<ModPointer> mods) const;
    void notify(const Mod& mod, ModContentType::Callback ModContentType::* callback) const;

    // With the lock held.
    ModPointer find(Id mod) const;
    std::vector<ModPointer> in_order(Id game) const;
    std::vector<ModPointer> in_use() const;
    bool is_enabled(const Mod& mod) const;
    bool is_active(const Mod& mod) const { return is_enabled(mod) || auto_enabled.contains(mod.id()); }
    bool is_toggleable(const Mod& mod) const;
    ModDetails details_of(const Mod& mod) const;
    void enable_dependencies(const Mod& mod);
    void follow_list();
    void update_used();
    void update_texture_packs();
};

}
