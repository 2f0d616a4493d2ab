// The files of a texture pack, whether it is a folder or a zip archive.
#pragma once

#include "base/numbers.h"
#include "renderer/textures/pack_source.h"

#include <memory>
#include <vector>

namespace Vantor {

// Paths lead from the pack's root and have forward slashes. Any number of threads may read at once.
class FileSystem {
public:
    static constexpr std::size_t largestFile = 1 << 30;

    virtual ~FileSystem() = default;

    virtual std::vector<std::string> list() const = 0;  // each file once

    // The name under which a file is listed; nothing when the pack has no such file.
    virtual std::optional<std::string> find(const std::string& path) const = 0;

    // Nothing when the file is missing, broken or larger than the limit.
    virtual std::optional<std::vector<std::byte>> load(const std::string& path, std::size_t limit = largestFile) const = 0;

    // A number that changes when the file does. Nothing when that can't be told.
    virtual std::optional<u64> stampOf(const std::string& /*path*/) const { return {}; }
};

// Null when it can't be opened, after a line in the log.
std::shared_ptr<const FileSystem> openFileSystem(const TexturePackSource& source);

// A number that changes when a file of a pack does.
u64 stampOfFiles(const base::Path& pack);

// Packs are made on systems with either kind.
std::string withForwardSlashes(std::string path);

}
