// Where a texture pack lies, and the names that every pack uses.
#pragma once

#include "base/files.h"

namespace Vantor {

constexpr const char* packDatabaseName = "vantor.json";
constexpr const char* lowMipCacheName = "vantor-low-mip-cache.bin";

struct TexturePackSource {
    base::Path path;                 // a folder, or a zip archive of any extension
    std::string archiveFolder = {};  // the pack's root within an archive

    bool operator==(const TexturePackSource&) const = default;
};

}
