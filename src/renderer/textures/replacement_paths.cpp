#include "renderer/textures/replacement_paths.h"

#include <algorithm>

namespace Vantor {

// A DDS file is preferred: it needs no decoding, and may have mipmaps.
constexpr std::string_view image_extensions[] = {".dds", ".png"};

using PathsByKey = std::unordered_map<std::string, std::string>;

static std::string lowered(std::string text)
{
    for (char& letter : text)
        if (letter >= 'A' && letter <= 'Z') letter += 'a' - 'A';
    return text;
}

std::string removeKnownExtension(const std::string& path)
{
    const std::string lower = lowered(path);
    for (const std::string_view extension : image_extensions)
        if (lower.ends_with(extension)) return path.substr(0, path.size() - extension.size());
    return path;
}

// Only the last star is ever tried with more bytes, so no wildcard takes long.
bool matchesWildcard(std::string_view wildcard, std::string_view path)
{
    std::size_t next = 0, behindStar = 0, starEnd = 0;
    for (std::size_t place = 0; place < path.size();) {
        const bool hasNext = next < wildcard.size();
        if (hasNext && wildcard[next] == '*') {
            behindStar = ++next;
            starEnd = place;
        } else if (hasNext && (wildcard[next] == '?' || wildcard[next] == path[place])) {
            ++next;
            ++place;
        } else if (behindStar) {
            next = behindStar;
            place = ++starEnd;
        } else {
            return false;
        }
    }
    return wildcard.find_first_not_of('*', next) == wildcard.npos;
}

// The last filter that matches decides.
template <class Choice>
static Choice resolve(Choice own, const std::vector<ReplacementFilter<Choice>>& filters, Choice usual, std::string_view path)
{
    if (own != Choice::Auto) return own;
    for (auto filter = filters.rbegin(); filter != filters.rend(); ++filter)
        if (matchesWildcard(filter->wildcard, path)) return filter->choice;
    return usual;
}

// Files are called "key.anything.png", or "game#key_anything.png".
static std::optional<std::string> keyOf(const std::string& path, ReplacementAutoPath scheme)
{
    const std::string name = lowered(path.substr(path.rfind('/') + 1)), stem = removeKnownExtension(name);
    if (stem.empty() || stem == name || name.starts_with("._")) return {};  // a Mac adds such files
    if (scheme == ReplacementAutoPath::Vantor) return name.substr(0, name.find('.'));
    const std::size_t start = name.find('#'), end = name.rfind('_');
    if (end == name.npos || start > end) return {};
    return name.substr(start + 1, end - start - 1);
}

static PathsByKey indexFiles(const FileSystem& files, ReplacementAutoPath scheme)
{
    PathsByKey index;
    for (std::string& path : files.list())
        if (const std::optional<std::string> key = keyOf(path, scheme)) index[*key] = std::move(path);
    return index;
}

static std::optional<std::string> findByPath(const FileSystem& files, const std::string& path)
{
    const std::string written = withForwardSlashes(path), stem = removeKnownExtension(written);
    for (const std::string_view extension : image_extensions)
        if (std::optional<std::string> found = files.find(stem + std::string(extension))) return found;
    return stem == written ? std::nullopt : files.find(written);  // its extension may have capitals
}

static std::optional<std::string> findByKey(const PathsByKey& index, const ReplacementHashes& hashes,
                                            ReplacementAutoPath scheme)
{
    const auto found = index.find(scheme == ReplacementAutoPath::Vantor ? hashes.vantor : hashes.rice);
    return found == index.end() ? std::nullopt : std::optional(found->second);
}

ResolvedPaths resolvePaths(const ReplacementDatabase& database, const FileSystem& files)
{
    const ReplacementConfiguration& config = database.config;
    const bool needsIndex = std::ranges::any_of(database.textures, &std::string::empty, &ReplacementTexture::path);
    const PathsByKey index = needsIndex ? indexFiles(files, config.autoPath) : PathsByKey();

    ResolvedPaths resolved;
    for (const ReplacementTexture& entry : database.textures) {
        const auto path = entry.path.empty() ? findByKey(index, entry.hashes, config.autoPath) : findByPath(files, entry.path);
        if (!path) continue;
        resolved.try_emplace(entry.hash(), *path,
                             resolve(entry.operation, database.operationFilters, config.defaultOperation, *path),
                             resolve(entry.shift, database.shiftFilters, config.defaultShift, *path));
    }
    return resolved;
}

}
