// The texture packs that are loaded, in their order. It knows their files, but nothing of the GPU.
#pragma once

#include "renderer/textures/replacement_paths.h"

namespace Vantor {

// Once it is shared, it never changes: editing makes another.
struct TexturePack {
    TexturePackSource source;
    bool isFolder = false;
    std::optional<u64> stamp;  // of the files that it was read from; none when it was edited since
    std::shared_ptr<const FileSystem> files;
    ReplacementDatabase database;
    ResolvedPaths resolved;
};

// A copy is cheap, and stays as it is while the original is changed.
class PackSet {
public:
    struct Match {
        const TexturePack& pack;
        const ReplacementResolvedPath& resolved;
    };

    // A later pack wins. Those that are loaded already and whose files have not changed stay as they are, so that their pictures
    // need not be read again. The result is false when one can't be opened, as while it is copied: then it also stays as it is,
    // or is left out if it is new.
    bool loadReplacementDirectories(const std::vector<TexturePackSource>& sources);
    void reload();  // what has changed since

    const std::vector<std::shared_ptr<const TexturePack>>& packs() const { return loaded; }
    std::optional<Match> findReplacement(u64 hash) const;

    // For makers of packs. What follows does nothing unless one folder is the only pack, and has our kind of hashes.
    bool isEditable() const;
    bool setReplacement(u64 hash, const std::string& path, ReplacementShift shift);
    void setReplacementShift(u64 hash, ReplacementShift shift);
    void setReplacementOperation(u64 hash, ReplacementOperation operation);
    void setDefaultShift(ReplacementShift shift);
    void setDefaultOperation(ReplacementOperation operation);
    void removeUnusedEntries();  // those without a path for which no file was found
    bool saveReplacementDatabase() const;

private:
    std::vector<std::shared_ptr<const TexturePack>> loaded;

    void edit(const std::function<void(ReplacementDatabase&)>& change);
    void editEntries(u64 hash, const std::function<void(ReplacementTexture&)>& change);
};

}
