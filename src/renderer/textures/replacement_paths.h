// Ties the entries of a manifest to the files that a pack really has.
#pragma once

#include "renderer/textures/file_system.h"
#include "renderer/textures/replacement_database.h"

#include <unordered_map>

namespace Vantor {

// Filters and defaults have been applied.
struct ReplacementResolvedPath {
    std::string path;
    ReplacementOperation operation;
    ReplacementShift shift;
};

// By the hash of the game's texture.
using ResolvedPaths = std::unordered_map<u64, ReplacementResolvedPath>;

// Of the entries for one texture, the first that has a file counts.
ResolvedPaths resolvePaths(const ReplacementDatabase& database, const FileSystem& files);

// "*" stands for any bytes, slashes too, and "?" for one.
bool matchesWildcard(std::string_view wildcard, std::string_view path);

std::string removeKnownExtension(const std::string& path);

}
