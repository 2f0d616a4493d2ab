#include "renderer/textures/pack_set.h"

#include "base/byte_reader.h"
#include "base/log.h"
#include "rhi/image_files.h"

namespace Vantor {

static bool hasOurHashes(const ReplacementDatabase& database)
{
    return database.config.hashVersion == ReplacementConfiguration::currentHashVersion;
}

static ReplacementDatabase readDatabase(const FileSystem& files)
{
    constexpr std::size_t largest_manifest = 128 << 20;
    const auto manifest = files.load(packDatabaseName, largest_manifest);
    if (manifest && !manifest->empty()) return ReplacementDatabase::load(base::text_of(*manifest));
    ReplacementDatabase empty;
    empty.isComplete = manifest || !files.find(packDatabaseName);
    return empty;
}

static std::shared_ptr<const TexturePack> openPack(const TexturePackSource& source, u64 stamp)
{
    const std::shared_ptr<const FileSystem> files = openFileSystem(source);
    if (!files) return nullptr;
    std::error_code ignored;
    const auto pack =
        std::make_shared<TexturePack>(source, is_directory(source.path, ignored), stamp, files, readDatabase(*files));
    if (hasOurHashes(pack->database)) pack->resolved = resolvePaths(pack->database, *files);
    else
        base::log_once("The texture pack " + source.path.string() + " replaces nothing: its hashes are of version " +
                       std::to_string(pack->database.config.hashVersion) + ".");
    return pack;
}

bool PackSet::loadReplacementDirectories(const std::vector<TexturePackSource>& sources)
{
    const auto known = std::exchange(loaded, {});
    bool areAllOpen = true;
    for (const TexturePackSource& source : sources) {
        const u64 stamp = stampOfFiles(source.path);
        const auto found = std::ranges::find(known, source, [](const auto& pack) { return pack->source; });
        const auto before = found == known.end() ? nullptr : *found;
        const auto now = before && before->stamp == stamp ? before : openPack(source, stamp);
        areAllOpen &= now != nullptr;
        if (!now) base::log_once("The texture pack " + source.path.string() + " can't be opened.");
        if (const auto& pack = now ? now : before) loaded.push_back(pack);
    }
    return areAllOpen;
}

void PackSet::reload()
{
    std::vector<TexturePackSource> sources;
    for (const auto& pack : loaded) sources.push_back(pack->source);
    loadReplacementDirectories(sources);
}

std::optional<PackSet::Match> PackSet::findReplacement(u64 hash) const
{
    for (auto pack = loaded.rbegin(); pack != loaded.rend(); ++pack)
        if (const auto found = (*pack)->resolved.find(hash); found != (*pack)->resolved.end())
            return Match{**pack, found->second};
    return {};
}

bool PackSet::isEditable() const { return loaded.size() == 1 && loaded[0]->isFolder && hasOurHashes(loaded[0]->database); }

void PackSet::edit(const std::function<void(ReplacementDatabase&)>& change)
{
    if (!isEditable()) return;
    const auto pack = std::make_shared<TexturePack>(*loaded[0]);
    change(pack->database);
    pack->resolved = resolvePaths(pack->database, *pack->files);
    pack->stamp.reset();
    loaded[0] = pack;
}

void PackSet::editEntries(u64 hash, const std::function<void(ReplacementTexture&)>& change)
{
    edit([&](ReplacementDatabase& database) {
        for (ReplacementTexture& entry : database.textures)
            if (entry.hash() == hash) change(entry);
    });
}

bool PackSet::setReplacement(u64 hash, const std::string& path, ReplacementShift shift)
{
    const std::string name = withForwardSlashes(path);
    const auto file = isEditable() && removeKnownExtension(name) != name ? loaded[0]->files->load(name) : std::nullopt;
    if (!file || !rhi::readImage(*file)) return false;
    edit([&](ReplacementDatabase& database) {
        database.addReplacement({name, {hashToString(hash), ""}, ReplacementOperation::Auto, shift});
    });
    return loaded[0]->resolved.contains(hash);
}

void PackSet::setReplacementShift(u64 hash, ReplacementShift shift)
{
    editEntries(hash, [&](ReplacementTexture& entry) { entry.shift = shift; });
}

void PackSet::setReplacementOperation(u64 hash, ReplacementOperation operation)
{
    editEntries(hash, [&](ReplacementTexture& entry) { entry.operation = operation; });
}

void PackSet::setDefaultShift(ReplacementShift shift)
{
    edit([&](ReplacementDatabase& database) { database.config.defaultShift = shift; });
}

void PackSet::setDefaultOperation(ReplacementOperation operation)
{
    edit([&](ReplacementDatabase& database) { database.config.defaultOperation = operation; });
}

void PackSet::removeUnusedEntries()
{
    const auto isUnused = [&](const ReplacementTexture& entry) { return entry.path.empty() && !findReplacement(entry.hash()); };
    edit([&](ReplacementDatabase& database) { std::erase_if(database.textures, isUnused); });
}

bool PackSet::saveReplacementDatabase() const
{
    if (!isEditable() || !loaded[0]->database.isComplete) return false;
    const std::optional<std::string> manifest = loaded[0]->database.save();
    if (!manifest) return false;
    const base::Outcome written = base::write_file_safely(loaded[0]->source.path / packDatabaseName, *manifest);
    if (!written) base::log("%s", written.error.message().c_str());
    return bool(written);
}

}
