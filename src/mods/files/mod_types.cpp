#include "mods/files/mod_types.h"

namespace zarn::mods {

static bool has_code(const ModFiles& files) { return files.file_exists(symbol_file) || files.file_exists(binary_file); }
static bool has_rom_patch(const ModFiles& files) { return files.file_exists(rom_patch_file); }

ModTypes::ModTypes()
    : contents{{has_code}, {has_rom_patch}, {&ModFiles::has_texture_pack, true}},
      containers{{mod_extension, {}}, {texture_pack_extension, {{texture_pack_content}, false}}}
{}

ModContentTypeId ModTypes::register_content_type(ModContentType type)
{
    contents.push_back(std::move(type));
    return contents.size() - 1;
}

bool ModTypes::register_container_type(const std::string& extension, ModContainerType type)
{
    const auto is_unknown = [this](ModContentTypeId content) { return content >= contents.size(); };
    if (std::ranges::any_of(type.supported_content_types, is_unknown) || extension.find('.') != extension.npos) return false;
    return containers.try_emplace('.' + extension, std::move(type)).second;
}

const ModContainerType* ModTypes::container_of(const base::Path& file) const
{
    const auto found = containers.find(file.extension());
    return found == containers.end() ? nullptr : &found->second;
}

}
