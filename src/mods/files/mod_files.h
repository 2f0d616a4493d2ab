// The files of a mod, which is a folder or a package: a zip file with one of two extensions.
#pragma once

#include "base/zip.h"
#include "guest/memory.h"

namespace zarn::mods {

constexpr char mod_extension[] = ".vxk", texture_pack_extension[] = ".vtz", library_extension[] = ".so";
constexpr char manifest_file[] = "mod.json", symbol_file[] = "mod_syms.bin", binary_file[] = "mod_binary.bin",
               rom_patch_file[] = "patch.bps";

// Kept only while it is read: a mod's author may write over the package at any time.
class ModFiles {
    base::Path folder;
    std::optional<base::ZipArchive> package;

public:
    // Both throw an OpenFailure.
    explicit ModFiles(const base::Path& path);
    explicit ModFiles(std::vector<std::byte> content);  // of a package

    bool is_package() const { return package.has_value(); }
    bool has_texture_pack() const;
    bool file_exists(const char* name) const;

    // Nothing for a file that is missing, damaged, or larger than the limit.
    std::optional<std::string> read_file(const char* name, std::size_t limit = guest::memory_size) const;
};

}
