#include "runtime/discovery.h"

#include "base/errors.h"
#include "base/folders.h"
#include "base/log.h"
#include "runtime/archives.h"
#include "runtime/image.h"

#include <algorithm>
#include <fstream>

namespace zarn {

using base::Path;

namespace {

struct Folder {
    Path path;
    int depth;  // of the folders inside that are searched too
};

struct Candidates {
    std::vector<Path> images, archives;
};

}

static std::vector<Folder> likely_folders()
{
    std::vector<Folder> folders;
    const auto add = [&](const Path& path, int depth) {
        std::error_code error;
        const auto is_same = [&](const Folder& folder) { return std::filesystem::equivalent(folder.path, path, error); };
        if (std::ranges::none_of(folders, is_same)) folders.push_back({path, depth});
    };
    for (const Path& folder : {std::filesystem::current_path(), base::program_folder()}) {
        if (folder.empty()) continue;
        add(folder, 0);
        add(folder / "roms", 0);
    }
    for (const char* kind : {"DOWNLOAD", "DESKTOP", "DOCUMENTS"})
        if (const auto folder = base::user_folder(kind)) add(*folder, 1);
    return folders;
}

static bool has_header_of(const GameEntry& game, const Path& path)
{
    std::string header(64, 0);
    std::ifstream file(path, std::ios::binary);
    if (!file.read(header.data(), s64(header.size())) || !is_image(header)) return false;
    make_big_endian(header);
    return internal_name(header).starts_with(game.internal_name) && !is_demonstration(header);
}

static void sort_in(const GameEntry& game, const std::filesystem::directory_entry& file, Candidates& candidates)
{
    std::error_code error;
    const std::size_t size = file.file_size(error);
    if (error) return;
    std::string extension = file.path().extension();
    std::ranges::transform(extension, extension.begin(), [](u8 letter) { return char(std::tolower(letter)); });
    const auto is_one_of = [&](std::initializer_list<const char*> all) { return std::ranges::count(all, extension) > 0; };

    constexpr std::size_t smallest = 1 << 20;
    if (is_one_of({".7z", ".gz", ".xz", ".zip", ".tgz", ".txz", ".tar"})) {
        if (size <= largest_archive) candidates.archives.push_back(file.path());
    } else if (is_one_of({".z64", ".n64", ".v64"})) {
        if (size >= smallest && size <= largest_image && has_header_of(game, file.path()))
            candidates.images.push_back(file.path());
    }
}

static void scan_folder(const GameEntry& game, const Folder& folder, Candidates& candidates)
{
    std::error_code error;
    constexpr auto options = std::filesystem::directory_options::skip_permission_denied;
    for (std::filesystem::directory_iterator entry(folder.path, options, error), end; !error && entry != end;
         entry.increment(error)) {
        const auto type = entry->symlink_status(error).type();
        if (type == std::filesystem::file_type::regular) sort_in(game, *entry, candidates);
        if (type == std::filesystem::file_type::directory && folder.depth > 0)
            scan_folder(game, {entry->path(), folder.depth - 1}, candidates);
    }
}

bool find_rom(const GameEntry& game)
{
    Candidates candidates;
    for (const Folder& folder : likely_folders()) scan_folder(game, folder, candidates);
    std::vector<Path>& all = candidates.images;
    all.insert(all.end(), candidates.archives.begin(), candidates.archives.end());

    for (const Path& path : all) {
        const RomAnswer answer = select_rom(path, game.game_id);
        if (answer.error == RomValidationError::UnknownError) {
            base::report_error(describe(answer));  // the image is right, and no other could be stored either
            return false;
        }
        if (answer.error == RomValidationError::Valid) {
            base::log("[rom] found the ROM at %s", path.c_str());
            return true;
        }
        base::log("[rom] %s is not and doesn't hold the USA ROM (error %d)", path.c_str(), int(answer.error));
    }
    base::log("[rom] no ROM found in %zu candidate(s); waiting for Load ROM", all.size());
    return false;
}

}
