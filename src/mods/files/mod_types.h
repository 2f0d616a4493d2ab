// What can be in a mod, and which files are mods.
#pragma once

#include "mods/files/mod_files.h"

#include <algorithm>
#include <map>

namespace zarn::mods {

struct Mod;

struct ModContentType {
    std::function<bool(const ModFiles& files)> is_in;
    bool allow_runtime_toggle = false;  // such a mod can be switched while a game runs

    // A game begins with the mod or the player adds it, he takes it away, or it has another place in the order. The mod manager
    // is locked meanwhile.
    using Callback = std::function<void(const Mod&)>;
    Callback on_enabled = {}, on_disabled = {}, on_reordered = {};
};

using ModContentTypeId = std::size_t;  // its place
constexpr ModContentTypeId code_content = 0, rom_patch_content = 1, texture_pack_content = 2;

struct ModContainerType {
    std::vector<ModContentTypeId> supported_content_types = {};  // what else it holds doesn't count; none means all
    bool requires_manifest = true;

    bool supports(ModContentTypeId content) const
    {
        return supported_content_types.empty() || std::ranges::count(supported_content_types, content);
    }
};

// Complete before the mods are searched.
class ModTypes {
public:
    std::vector<ModContentType> contents;

    ModTypes();  // with all that this program knows
    ModContentTypeId register_content_type(ModContentType type);

    // For packages with an extension, which is given without its dot. False for one that is taken or has a dot, and for unknown
    // contents.
    bool register_container_type(const std::string& extension, ModContainerType type);

    const ModContainerType* container_of(const base::Path& file) const;  // null for one that is no package

private:
    std::map<std::string, ModContainerType> containers;  // by extension, with its dot
};

}
